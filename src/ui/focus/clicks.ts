import { clock } from '../../core/clock';
import { keepFocus } from './scopes';

const DOUBLE_CLICK_MS = 350;
/** A worn key or a trembling finger presses a second time within this time. Later, the user means to turn the switch back. */
const BOUNCE_MS = 150;
/** In pixels. */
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

/** Returns the page, the dialog, or the card upon a page that receives a click. */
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

/** The browser counts the clicks of a mouse in `detail`. On a phone, each tap has 1. A click by a key has 0. */
function isSecondOfDouble(event: PointerEvent, before: PointerEvent): boolean {
  if (event.detail !== 1 || event.pointerType === 'mouse') return event.detail > 1;
  const distance = Math.hypot(event.clientX - before.clientX, event.clientY - before.clientY);
  return distance < DOUBLE_TAP_DISTANCE && isWithin(DOUBLE_CLICK_MS, event, before);
}

/** Whether the first of two clicks has opened or closed a layer, or has just turned the switch that both hit. */
function isUnintended({ event, layer, control, state }: Click, before: Click): boolean {
  if (layer !== before.layer) return isSecondOfDouble(event, before.event);
  const isTurned = control !== null && control === before.control && state !== before.state;
  return isTurned && isWithin(BOUNCE_MS, event, before.event);
}

/**
 * Ignores a click on a layer that appeared under the finger, and a quick second click if the first one changed what a
 * click does here. A third click counts again. Enter and the space bar also cause clicks. `reactionTime.ts` ignores
 * these keys on a new layer.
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
