import {
  failureText,
  type HttpErrorModel,
  isNetworkError,
  isRetryable,
  NO_CONNECTION,
} from '../api/failures';
import { membershipByError } from './membership';
import type { Over } from './stage';

/** What keeps somebody from coming into a room, and how they are told if no other lets them in. */
export interface JoinError extends Pick<Over, 'why' | 'message'> {
  /** What is said to whoever returns to another room; "" is a failure without words. */
  notice?: string;
  /**
   * `silence`: there was no response. `rule`: a retry would be rejected as well. `unlisted`: after a rejected join, the service
   * lists the user in no room.
   */
  cause: 'silence' | 'busy' | 'SFU' | 'rule' | 'unlisted' | NonNullable<ReturnType<typeof membershipByError>>;
}

function causeOf(error: HttpErrorModel): JoinError['cause'] {
  if (isNetworkError(error)) return 'silence';
  return membershipByError(error) ?? (isRetryable(error) ? 'busy' : 'rule');
}

/** `what` was refused, or not answered. */
export const requestError = (error: HttpErrorModel, what = ''): JoinError => ({
  why: 'failed',
  message: `连接会议失败,${what}${failureText(error)}`,
  notice: error.msg,
  cause: causeOf(error),
});

export const BAD_JOIN_PARAMETERS: JoinError = {
  why: 'failed',
  message: '连接会议失败,连接会议参数不正确',
  notice: '',
  cause: 'busy',
};
/** The SFU does not let them in, or can't be reached. */
export const mediaRoomError = (isRefused: boolean): JoinError => ({
  why: 'left',
  message: '会议断开连接,000003',
  notice: isRefused ? '' : NO_CONNECTION.msg,
  cause: isRefused ? 'SFU' : 'silence',
});
