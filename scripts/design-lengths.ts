import type { Plugin } from 'postcss';

/**
 * Lengths on the design size of the device: `12dw` grows with the screen's width, `12dh` with its height,
 * `12di` with the shorter of both directions. `src/core/screen.ts` sets what one of each is worth, and what
 * fonts have to be multiplied by.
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
