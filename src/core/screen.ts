import { computed, signal } from '@preact/signals';
import { clock } from './clock';

export const DeviceClass = { phone: 0, pad: 1, tv: 2 } as const;
export type DeviceClass = (typeof DeviceClass)[keyof typeof DeviceClass];

/** The device's class; the host says it on every start. */
export const deviceClass = signal<DeviceClass>(DeviceClass.phone);
/** Pad or TV box. */
export const isPad = computed(() => deviceClass.value !== DeviceClass.phone);
export const isTv = computed(() => deviceClass.value === DeviceClass.tv);

const size = signal({ width: 375, height: 812 });
/** The on-screen keyboard takes a part of the window. */
export const isKeyboardOpen = signal(false);
export const isLandscape = computed(() => size.value.width > size.value.height);

/** The size that every page was drawn for, by device and orientation. */
export const designSize = computed(() => {
  const [long, short] = { 0: [812, 375], 1: [1112, 834], 2: [1080, 720] }[deviceClass.value] as [
    number,
    number,
  ];
  return isLandscape.value || isTv.value ? { width: long, height: short } : { width: short, height: long };
});

/** What one unit of the design size is worth in pixels: across, down, and along the shorter way. */
export const units = computed(() => {
  const across = size.value.width / designSize.value.width;
  const down = size.value.height / designSize.value.height;
  return { dw: across, dh: down, di: isLandscape.value ? down : across };
});

/** Whether the on-screen keyboard may hide a part of the window now; people may also write in an embedded page. */
const isTyping = () =>
  document.activeElement?.matches('input, textarea, [contenteditable], iframe') &&
  (isTv.value || matchMedia('(pointer: coarse)').matches);

/** The height without a keyboard, of a window that is `width` wide; the device may have been turned meanwhile. */
function fullHeight(width: number, height: number): number {
  if (!isTyping()) return height;
  const before = size.value;
  return Math.max(height, width === before.width ? before.height : before.width);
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
  deviceClass.subscribe((device) => {
    root.dataset.device = ['phone', 'pad', 'tv'][device];
  });
}
