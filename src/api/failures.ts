import type { JsonObject } from './records/record';
import { isResult, ResultCode } from './resultCodes';

/**
 * The error of an operation: a result code of the service, or a code from the list below, and a message for the user.
 */
export interface HttpErrorModel {
  result: string;
  msg: string;
  /** The first element of `data` in the response. */
  data?: JsonObject;
}

const failure = (result: string, msg: string): HttpErrorModel => ({ result, msg });

export const UNREADABLE = failure('0000000', '网络请求出错，请稍后重试');
export const NO_CONNECTION = failure('0000001', '网络请求出错，请稍后重试');
export const TOO_LONG = failure('413', '内容过大，请减少后重试');
export const BAD_REPLY = failure('001', '返回参数不正确');
export const WRONG_INPUT = failure('002', '传入参数不正确');
export const WRONG_DATA = failure('000001', '数据解析失败');
export const WRONG_CODE = failure('000001', '验证码错误');
export const NO_ACCOUNT = failure('100001', '账户为空');
export const NO_HOST_ROOM = failure('1000', '请求出错请稍后重试');
export const SESSION_EXPIRED = failure('401', '您的账号登录状态已过期，重新登录');

/** Whether there was no readable response. The same request may succeed later. */
export const isNetworkError = (error: HttpErrorModel) => error === NO_CONNECTION || error === UNREADABLE;

/** Whether the request can be repeated safely. A busy service hasn't done anything yet. */
export const isRetryable = (error: HttpErrorModel) =>
  isNetworkError(error) || isResult(error, ResultCode.busy);

/** Formats an error for a notice, for example 303001,会议不存在. Without a message it is 操作失败. */
export const failureText = ({ result, msg }: HttpErrorModel) =>
  msg ? [result, msg].filter(Boolean).join(',') : '操作失败';

/** Formats an error with the action that has failed, for example 操作失败，对方不在会议中,303404. */
export const failureOf = (action: string, { msg, result }: HttpErrorModel) =>
  [action, [msg, result].filter(Boolean).join(',')].filter(Boolean).join('，');
