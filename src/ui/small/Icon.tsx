import type { IconNode } from 'lucide';
import { h } from 'preact';

export type { IconNode };

interface Props {
  /** Imported by its name from `lucide`, so that only used ones are loaded. */
  icon: IconNode;
  /** In `dw`. */
  size?: number;
  class?: string;
}

/** A picture in the colour of the text around it; who shows it gives it a name if it needs one. */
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
