import { clock } from '../../core/clock';
import { activeScope } from './controls';
import { keepFocus } from './scopes';

const DOUBLE_CLICK_MS = 350;
/**
 * A worn key or a trembling finger may press twice within this time. A later press turns the switch back on purpose.
 */
const BOUNCE_MS = 150;
/** The taps of a double tap are closer together than this, in pixels. */
const DOUBLE_TAP_DISTANCE = 50;

/** The attributes that say what the next click on a switch does. `data-switch` replaces the others. */
const SWITCH_ATTRIBUTES = ['aria-pressed', 'aria-checked', 'aria-expanded'];
export const switchAttributesOf = (control: Element) =>
  control.matches('[data-switch]') ? ['data-switch'] : SWITCH_ATTRIBUTES;

const switchStateOf = (control: Element | null) =>
  control &&
  switchAttributesOf(control)
    .map((name) => control.getAttribute(name))
    .join();

/** Returns the layer that receives a click: a page, a dialog, or a card on a page. */
const layerOf = ({ target }: Event) =>
  (target as Element).closest('[data-ignores-taps], [data-passing] > *, [data-scope]');

/** The layer under the finger at the last `pointerdown`, until its click arrives. */
let layerAtPointerDown: Element | null | undefined;

export function onPointerDown(event: PointerEvent) {
  layerAtPointerDown = layerOf(event);
  keepFocus();
}

interface Click {
  event: PointerEvent;
  layer: Element | null;
  control: Element | null;
  /** The state of `control` before the click changed it. */
  state: string | null;
}
let lastClick: Click | undefined;

const isWithin = (ms: number, event: PointerEvent, before: PointerEvent) =>
  event.timeStamp - before.timeStamp < clock.pause(ms);

/** `detail` is the number of quick mouse clicks in a row. It is always 1 for a tap, and 0 for a key. */
function isDoubleClick(event: PointerEvent, before: PointerEvent): boolean {
  if (event.detail !== 1 || event.pointerType === 'mouse') return event.detail > 1;
  const distance = Math.hypot(event.clientX - before.clientX, event.clientY - before.clientY);
  return distance < DOUBLE_TAP_DISTANCE && isWithin(DOUBLE_CLICK_MS, event, before);
}

/** Whether a newer panel covers the clicked page. While the panel slides in, the page is still under the finger. */
const isCovered = ({ target }: Event) =>
  (target as Element).closest('[data-scope]')?.contains(activeScope()) === false;

/**
 * Whether the second of two quick clicks was an accident, because the first one has opened or closed a layer, or has
 * just turned the same switch.
 */
function isUnintended({ event, layer, control, state }: Click, before: Click): boolean {
  if (layer !== before.layer || isCovered(event)) return isDoubleClick(event, before.event);
  const isTurned = control !== null && control === before.control && state !== before.state;
  return isTurned && isWithin(BOUNCE_MS, event, before.event);
}

/**
 * Ignores a click on a layer that has appeared since `pointerdown`, and an accidental second click. A third click
 * counts again. Enter and the space bar also cause clicks, but `reactionTime.ts` ignores these keys on a new layer.
 */
export function onClick(event: PointerEvent) {
  const control = (event.target as Element).closest('button');
  const click = { event, layer: layerOf(event), control, state: switchStateOf(control) };
  const hasLayerAppeared = layerAtPointerDown !== undefined && click.layer !== layerAtPointerDown;
  if (hasLayerAppeared || (lastClick && isUnintended(click, lastClick))) {
    event.stopImmediatePropagation();
    event.preventDefault();
  }
  layerAtPointerDown = undefined;
  lastClick = click;
}
