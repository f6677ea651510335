import { computed, signal } from '@preact/signals';
import { clock } from './clock';

export const DeviceClass = { phone: 0, pad: 1, tv: 2 } as const;
export type DeviceClass = (typeof DeviceClass)[keyof typeof DeviceClass];

/** The class of the device. The host app reports it at each start. */
export const deviceClass = signal<DeviceClass>(DeviceClass.phone);
export const isTv = computed(() => deviceClass.value === DeviceClass.tv);
/** Whether the device is a phone, which locks its orientation on most pages. For the layout, use `isPad` instead. */
export const isPhone = computed(() => deviceClass.value === DeviceClass.phone);

const windowSize = signal({ width: 375, height: 812 });
/** The device class for the layout. In split screen, a pad's window can be as narrow as a phone. */
const layoutClass = computed(() =>
  deviceClass.value === DeviceClass.pad && windowSize.value.width < 600
    ? DeviceClass.phone
    : deviceClass.value,
);
/** Whether pages have the layout of a pad or a TV. */
export const isPad = computed(() => layoutClass.value !== DeviceClass.phone);
/** Whether the on-screen keyboard covers a part of the window. */
export const isKeyboardOpen = signal(false);
export const isLandscape = computed(() => windowSize.value.width > windowSize.value.height);

/** The window size for which the pages were designed, by device class and orientation. */
export const designSize = computed(() => {
  const [long, short] = { 0: [812, 375], 1: [1112, 834], 2: [1080, 720] }[layoutClass.value] as [
    number,
    number,
  ];
  return isLandscape.value || isTv.value ? { width: long, height: short } : { width: short, height: long };
});

/**
 * The highest ratio between `dw` and `dh`. The height of a row follows `dh`, and its texts and avatars follow `dw`, so
 * that rows would overlap in a window of unusual proportions, such as half a phone's screen or an unfolded phone.
 */
const MAX_UNIT_RATIO = 1.25;

/**
 * The CSS units of the design size in pixels: `dw` for widths and fonts, `dh` for heights, `di` for the shorter side.
 */
export const units = computed(() => {
  const { width, height } = windowSize.value;
  const scaleY = height / designSize.value.height;
  const dw = Math.min(width / designSize.value.width, Math.max(1, scaleY * MAX_UNIT_RATIO));
  const dh = Math.max(scaleY, dw / MAX_UNIT_RATIO);
  return { dw, dh, di: isLandscape.value ? dh : dw };
});

/** Whether the on-screen keyboard may be open. An `iframe` counts, because it may contain a text field. */
const mayHaveKeyboard = () =>
  document.activeElement?.matches('input, textarea, [contenteditable], iframe') &&
  (isTv.value || matchMedia('(pointer: coarse)').matches);

/**
 * Returns the height that the window would have without an on-screen keyboard. The keyboard doesn't change the width,
 * unless the user has turned the device meanwhile. Any other new width is a new window size.
 */
function fullHeight(width: number, height: number): number {
  if (!mayHaveKeyboard()) return height;
  const before = windowSize.value;
  if (width === before.width) return Math.max(height, before.height);
  const isTurned = Math.abs(width - before.height) < before.height * 0.15;
  return isTurned ? Math.max(height, before.width) : height;
}

/** Returns the factor by which the web view enlarges all fonts, because of the system's font size. */
function fontScale(root: HTMLElement): number {
  root.style.fontSize = '100px';
  const scale = Number.parseFloat(getComputedStyle(root).fontSize) / 100;
  root.style.fontSize = '';
  return scale || 1;
}

/**
 * Updates the layout when the window is resized, and calls `onResize` then. The on-screen keyboard doesn't count as a
 * resize.
 */
export function watchScreen(onResize = () => {}) {
  const root = document.documentElement;
  const measure = () => {
    const { innerWidth: width, innerHeight } = window;
    if (!width || !innerHeight) return;
    const before = windowSize.value;
    const height = fullHeight(width, innerHeight);
    isKeyboardOpen.value = innerHeight < height;
    if (width === before.width && height === before.height) return;
    windowSize.value = { width, height };
    onResize();
  };
  window.addEventListener('resize', measure);
  document.addEventListener('focusout', () => clock.after(300, measure));
  measure();
  units.subscribe((values) => {
    for (const [unit, pixels] of Object.entries(values)) root.style.setProperty(`--${unit}`, `${pixels}px`);
    root.style.setProperty('--screen-height', `${windowSize.peek().height}px`);
    const font = 1 / fontScale(root);
    root.style.setProperty('--font', String(font));
    root.style.setProperty('--zoom', String(values.dw * font));
    root.style.setProperty('--pixel-ratio', String(window.devicePixelRatio));
  });
  layoutClass.subscribe((device) => {
    root.dataset.device = ['phone', 'pad', 'tv'][device];
  });
}
