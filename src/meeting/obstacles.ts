import { failureText, type HttpErrorModel, isPassing, isTemporary, NO_CONNECTION } from '../api/failures';
import type { Over } from './stage';
import { placeByRefusal } from './whereabouts';

/** What keeps somebody from coming into a room, and how they are told if no other lets them in. */
export interface Obstacle extends Pick<Over, 'why' | 'message'> {
  /** What is said to whoever returns to another room; "" is a failure without words. */
  notice?: string;
  /** `silence`: there was no response. `rule`: a retry would be rejected as well. */
  by: 'silence' | 'busy' | 'SFU' | 'rule' | NonNullable<ReturnType<typeof placeByRefusal>>;
}

function refusedBy(error: HttpErrorModel): Obstacle['by'] {
  if (isPassing(error)) return 'silence';
  return placeByRefusal(error) ?? (isTemporary(error) ? 'busy' : 'rule');
}

/** `what` was refused, or not answered. */
export const refusal = (error: HttpErrorModel, what = ''): Obstacle => ({
  why: 'failed',
  message: `连接会议失败,${what}${failureText(error)}`,
  notice: error.msg,
  by: refusedBy(error),
});

export const NO_WAY_IN: Obstacle = {
  why: 'failed',
  message: '连接会议失败,连接会议参数不正确',
  notice: '',
  by: 'busy',
};
/** The SFU does not let them in, or can't be reached. */
export const notJoined = (isRefused: boolean): Obstacle => ({
  why: 'left',
  message: '会议断开连接,000003',
  notice: isRefused ? '' : NO_CONNECTION.msg,
  by: isRefused ? 'SFU' : 'silence',
});
