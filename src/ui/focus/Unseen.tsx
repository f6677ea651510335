import { useState } from 'preact/hooks';
import { clock } from '../../core/clock';
import { MIN_VIEW_MS } from './sight';

/** Lies over what has come by itself until people can have seen it: a tap before that was meant for what lay there. */
export function Unseen() {
  const [isSeen, setSeen] = useState(false);
  if (isSeen) return null;
  const animationDuration = `${clock.pause(MIN_VIEW_MS)}ms`;
  return <div data-unseen style={{ animationDuration }} onAnimationEnd={() => setSeen(true)} />;
}
