import { failureText, type HttpErrorModel, isPassing, NO_CONNECTION } from '../api/failures';
import type { Over } from './stage';

/** What keeps somebody from coming into a room, and how they are told if no other lets them in. */
export interface Obstacle extends Pick<Over, 'why' | 'message'> {
  /** What is said to whoever returns to another room; "" is a failure without words. */
  notice?: string;
  /** What the service, or the zone server, has answered. */
  error?: HttpErrorModel;
  /** Nobody where there was no answer. */
  refusedBy?: 'service' | 'SFU';
}

/** `what` was refused, or not answered. */
export const refusal = (error: HttpErrorModel, what = ''): Obstacle => ({
  why: 'failed',
  message: `连接会议失败,${what}${failureText(error)}`,
  notice: error.msg,
  error,
  refusedBy: isPassing(error) ? undefined : 'service',
});

export const NO_WAY_IN: Obstacle = {
  why: 'failed',
  message: '连接会议失败,连接会议参数不正确',
  notice: '',
  refusedBy: 'service',
};
/** The SFU does not let them in, or can't be reached. */
export const notJoined = (isRefused: boolean): Obstacle => ({
  why: 'left',
  message: '会议断开连接,000003',
  notice: isRefused ? '' : NO_CONNECTION.msg,
  refusedBy: isRefused ? 'SFU' : undefined,
});
/** They do not want to wait any longer. */
export const TURNED_BACK: Obstacle = { why: 'left', message: '离开会议' };
