import type { Plugin } from 'postcss';

/**
 * A PostCSS plugin for the CSS units `dw`, `dh` and `di`. They scale with the width, the height and the shorter side of
 * the window, relative to the design size of the device. `src/core/screen.ts` sets their values, and the factor for
 * font sizes.
 */
export const designLengths = (): Plugin => ({
  postcssPlugin: 'design-lengths',
  Declaration(declaration) {
    const factor = /^font(-size)?$/.test(declaration.prop) ? ' * var(--font)' : '';
    const value = declaration.value.replace(
      /(?<![\w#.-])(-?\d*\.?\d+)(dw|dh|di)\b/g,
      (_, number, unit) => `calc(${number} * var(--${unit})${factor})`,
    );
    if (value !== declaration.value) declaration.value = value;
  },
});
