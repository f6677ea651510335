import type { HTMLAttributes } from 'preact';

/** Keeps the focus while it is on top, see `steerFocus`. */
export const Scope = (props: HTMLAttributes<HTMLDivElement>) => <div data-scope tabIndex={-1} {...props} />;
