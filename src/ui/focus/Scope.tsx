import type { HTMLAttributes } from 'preact';

/** A page, panel, dialog or menu. Keeps the focus while it is on top, see `manageFocus`. */
export const Scope = (props: HTMLAttributes<HTMLDivElement>) => <div data-scope tabIndex={-1} {...props} />;
