import { clock } from '../../core/clock';
import { type CreateMeetModel, JoinBeforeHost, type Settings } from './meeting';

/** How long before its start a planned meeting may be entered. */
export const MINUTES_AHEAD = 30;

/** Whether a meeting with this start, in milliseconds since 1970, may be entered. */
export const isNear = (start: number) => start - clock.now() <= MINUTES_AHEAD * 60_000;

type Rules = Pick<Settings, 'is_allow_join_before_host'>;

/** Whether nobody but its creator may enter a meeting without its host. */
export const needsHost = (settings?: Rules) => settings?.is_allow_join_before_host === JoinBeforeHost.refused;

/** Whether somebody who may not enter yet waits for the time, and not for the host. */
export const waitsForTime = (settings?: Rules) =>
  settings?.is_allow_join_before_host === JoinBeforeHost.allowed;

/** Whether those who are in a meeting without its host are told to wait for them. */
export const announcesHost = (settings: Rules) =>
  settings.is_allow_join_before_host !== JoinBeforeHost.allowedQuietly;

/** Whether the service would let somebody in who has the meeting's number. */
export const mayJoin = ({ status, settings, start_time = Number.POSITIVE_INFINITY }: CreateMeetModel) =>
  !needsHost(settings) && (status === 1 || isNear(start_time * 1000));
