import { useState } from 'preact/hooks';
import { clock } from '../../core/clock';
import { REACTION_MS } from './reactionTime';

/**
 * Covers a page or panel that has appeared without the user pressing anything, and ignores taps until the user can have
 * seen it. Earlier taps were meant for the page below. A new `key` starts the time again.
 */
export function IgnoreEarlyTaps() {
  const [isOver, setOver] = useState(false);
  if (isOver) return null;
  const animationDuration = `${clock.pause(REACTION_MS)}ms`;
  return <div data-ignores-taps style={{ animationDuration }} onAnimationEnd={() => setOver(true)} />;
}
