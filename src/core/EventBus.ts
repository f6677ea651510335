import { Events } from './Events';

/** The events of the whole application. Other modules add theirs to this interface with `declare module`. */
export interface AppEvents {
  /** The application has returned to the foreground. */
  resumed: undefined;
  /** The lists of running and scheduled meetings have to be loaded again. */
  reload_meeting_data: undefined;
  /** A script could not be loaded. There is no network, or the server has a newer build. */
  codeMissing: undefined;
}

export const EventBus = new Events<AppEvents>();
