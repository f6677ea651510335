import { createContext, type HTMLAttributes } from 'preact';
import { useContext } from 'preact/hooks';

/** Whether dialogs and menus are hidden, because another page covers the one that they belong to. */
export const IsCovered = createContext(false);

/** A page, panel, dialog or menu. Keeps the focus while it is on top, see `manageFocus`. */
export const Scope = (props: HTMLAttributes<HTMLDivElement>) => (
  <div data-scope tabIndex={-1} hidden={useContext(IsCovered)} {...props} />
);
