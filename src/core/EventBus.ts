import { Events } from './Events';

/** Moments that concern the whole application. Features add theirs by declaring them in this interface. */
export interface AppEvents {
  /** The application is in front again. */
  resumed: undefined;
  /** The home lists are out of date. */
  reload_meeting_data: undefined;
  /** Code could not be loaded: there is no network, or a newer build is in its place. */
  codeMissing: undefined;
  /** A newer invitation was pushed. */
  new_invite: undefined;
}

export const EventBus = new Events<AppEvents>();
