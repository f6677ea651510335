import { clock } from '../../core/clock';
import { type CreateMeetModel, JoinBeforeHost, type Settings } from './meeting';

/** Members can join a scheduled meeting this many minutes before its start. */
export const EARLY_JOIN_MINUTES = 30;

/** Whether the time has come at which members can join. `start` is in milliseconds since 1970. */
export const isJoinTime = (start: number) => start - clock.now() <= EARLY_JOIN_MINUTES * 60_000;

type Rules = Pick<Settings, 'is_allow_join_before_host'>;

/** Whether only the creator can join while the host isn't in the meeting. */
export const needsHost = (settings?: Rules) => settings?.is_allow_join_before_host === JoinBeforeHost.refused;

/** Whether a user who can't join yet has to wait for the start time instead of the host. */
export const mustWaitForStart = (settings?: Rules) =>
  settings?.is_allow_join_before_host === JoinBeforeHost.allowed;

/** Whether members see a message to wait while the host isn't in the meeting. */
export const announcesHost = (settings: Rules) =>
  settings.is_allow_join_before_host !== JoinBeforeHost.allowedQuietly;

/** Whether a user with the meeting's number can join now. */
export const mayJoin = ({ status, settings, start_time = Number.POSITIVE_INFINITY }: CreateMeetModel) =>
  !needsHost(settings) && (status === 1 || isJoinTime(start_time * 1000));
