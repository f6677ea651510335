import { computed, signal } from '@preact/signals';
import { clock } from './clock';

export const DeviceClass = { phone: 0, pad: 1, tv: 2 } as const;
export type DeviceClass = (typeof DeviceClass)[keyof typeof DeviceClass];

/** The device's class; the host says it on every start. */
export const deviceClass = signal<DeviceClass>(DeviceClass.phone);
export const isTv = computed(() => deviceClass.value === DeviceClass.tv);
/** Phones stay upright except on the pages that allow landscape. */
export const isPhone = computed(() => deviceClass.value === DeviceClass.phone);

const size = signal({ width: 375, height: 812 });
/** The class for which pages are laid out. Beside another application, a pad's window can be as narrow as a phone. */
const layout = computed(() =>
  deviceClass.value === DeviceClass.pad && size.value.width < 600 ? DeviceClass.phone : deviceClass.value,
);
/** Pages are laid out for a pad or a TV. */
export const isPad = computed(() => layout.value !== DeviceClass.phone);
/** The on-screen keyboard takes a part of the window. */
export const isKeyboardOpen = signal(false);
export const isLandscape = computed(() => size.value.width > size.value.height);

/** The size that every page was drawn for, by device and orientation. */
export const designSize = computed(() => {
  const [long, short] = { 0: [812, 375], 1: [1112, 834], 2: [1080, 720] }[layout.value] as [number, number];
  return isLandscape.value || isTv.value ? { width: long, height: short } : { width: short, height: long };
});

/**
 * The highest ratio between `dw` and `dh`. The height of a row follows `dh`, and its texts and avatars follow `dw`, so that
 * rows would overlap in a window of unusual proportions, such as half a phone's screen or an unfolded phone.
 */
const MAX_UNIT_RATIO = 1.25;

/** What one unit of the design size is worth in pixels: across, down, and along the shorter way. */
export const units = computed(() => {
  const { width, height } = size.value;
  const down = height / designSize.value.height;
  const across = Math.min(width / designSize.value.width, Math.max(1, down * MAX_UNIT_RATIO));
  const dh = Math.max(down, across / MAX_UNIT_RATIO);
  return { dw: across, dh, di: isLandscape.value ? dh : across };
});

/** Whether the on-screen keyboard may hide a part of the window now; people may also write in an embedded page. */
const isTyping = () =>
  document.activeElement?.matches('input, textarea, [contenteditable], iframe') &&
  (isTv.value || matchMedia('(pointer: coarse)').matches);

/**
 * Returns the height that the window would have without an on-screen keyboard. The keyboard doesn't change the width,
 * unless the user has turned the device meanwhile. Any other new width is a new window size.
 */
function fullHeight(width: number, height: number): number {
  if (!isTyping()) return height;
  const before = size.value;
  if (width === before.width) return Math.max(height, before.height);
  const isTurned = Math.abs(width - before.height) < before.height * 0.15;
  return isTurned ? Math.max(height, before.width) : height;
}

/** By how much the web view enlarges all fonts because the system's settings ask for it. */
function fontScale(root: HTMLElement): number {
  root.style.fontSize = '100px';
  const scale = Number.parseFloat(getComputedStyle(root).fontSize) / 100;
  root.style.fontSize = '';
  return scale || 1;
}

/** Follows the window and tells of every change; that the on-screen keyboard opens is none. */
export function watchScreen(changed = () => {}) {
  const root = document.documentElement;
  const measure = () => {
    const { innerWidth: width, innerHeight } = window;
    if (!width || !innerHeight) return;
    const before = size.value;
    const height = fullHeight(width, innerHeight);
    isKeyboardOpen.value = innerHeight < height;
    if (width === before.width && height === before.height) return;
    size.value = { width, height };
    changed();
  };
  window.addEventListener('resize', measure);
  document.addEventListener('focusout', () => clock.after(300, measure));
  measure();
  units.subscribe((worth) => {
    for (const [unit, pixels] of Object.entries(worth)) root.style.setProperty(`--${unit}`, `${pixels}px`);
    root.style.setProperty('--screen-height', `${size.peek().height}px`);
    const font = 1 / fontScale(root);
    root.style.setProperty('--font', String(font));
    root.style.setProperty('--zoom', String(worth.dw * font));
    root.style.setProperty('--pixel-ratio', String(window.devicePixelRatio));
  });
  layout.subscribe((device) => {
    root.dataset.device = ['phone', 'pad', 'tv'][device];
  });
}
