import {
  failureText,
  type HttpErrorModel,
  isNetworkError,
  isRetryable,
  NO_CONNECTION,
} from '../api/failures';
import { membershipByError } from './membership';
import type { Over } from './stage';

/** Why a room couldn't be joined, and what the user reads if no other room can be joined either. */
export interface JoinError extends Pick<Over, 'why' | 'message'> {
  /** Shown when the user returns to another room. An empty string stands for an unknown failure. */
  notice?: string;
  /**
   * `silence`: there was no response. `rule`: a retry would be rejected as well. `unlisted`: after a rejected join, the
   * service lists the user in no room.
   */
  cause: 'silence' | 'busy' | 'SFU' | 'rule' | 'unlisted' | NonNullable<ReturnType<typeof membershipByError>>;
}

function causeOf(error: HttpErrorModel): JoinError['cause'] {
  if (isNetworkError(error)) return 'silence';
  return membershipByError(error) ?? (isRetryable(error) ? 'busy' : 'rule');
}

/** The error of a request. `what` names the request for the user. */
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
  cause: 'rule',
};
/** The SFU has rejected the user, or hasn't responded. */
export const mediaRoomError = (isRejected: boolean): JoinError => ({
  why: 'left',
  message: '会议断开连接,000003',
  notice: isRejected ? '' : NO_CONNECTION.msg,
  cause: isRejected ? 'SFU' : 'silence',
});
