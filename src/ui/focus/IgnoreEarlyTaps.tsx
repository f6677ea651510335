import { useState } from 'preact/hooks';
import { clock } from '../../core/clock';
import { REACTION_MS } from './reactionTime';

/**
 * Ignores taps on a page or panel that has appeared without a press, until the user has had time to see it. Earlier
 * taps were meant for the page behind it. A new `key` restarts the time.
 */
export function IgnoreEarlyTaps() {
  const [isOver, setOver] = useState(false);
  if (isOver) return null;
  const animationDuration = `${clock.pause(REACTION_MS)}ms`;
  return <div data-ignores-taps style={{ animationDuration }} onAnimationEnd={() => setOver(true)} />;
}
