import type { IconNode } from 'lucide';
import { h } from 'preact';

export type { IconNode };

interface Props {
  /** Import icons by name from `lucide`, so that the build contains only these. */
  icon: IconNode;
  /** In `dw`. */
  size?: number;
  class?: string;
}

/** An icon in the text colour. It has no accessible name, so a button needs an `aria-label`. */
export const Icon = ({ icon, size = 20, class: className }: Props) => (
  <svg
    class={className}
    style={{ width: `calc(${size} * var(--dw))`, height: `calc(${size} * var(--dw))`, flex: 'none' }}
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    stroke-width="1.75"
    stroke-linecap="round"
    stroke-linejoin="round"
    aria-hidden="true"
  >
    {icon.map(([tag, shape]) => h(tag, shape))}
  </svg>
);
