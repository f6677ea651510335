import type { JsonObject } from './records/record';
import { isResult, ResultCode } from './resultCodes';

/** Why an operation failed: the service's result code or one of the codes below, and a text for people. */
export interface HttpErrorModel {
  result: string;
  msg: string;
  /** What the service added to its refusal. */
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

/** Nobody has refused: the same request may succeed in a moment. */
export const isNetworkError = (error: HttpErrorModel) => error === NO_CONNECTION || error === UNREADABLE;

/** A busy service has done nothing, so that it can be asked once more without harm. */
export const isRetryable = (error: HttpErrorModel) =>
  isNetworkError(error) || isResult(error, ResultCode.busy);

/** A failure as notices show it. A number alone tells people nothing. */
export const failureText = ({ result, msg }: HttpErrorModel) =>
  msg ? [result, msg].filter(Boolean).join(',') : '操作失败';

/** What has failed, and why as far as the service has said: 操作失败，对方不在会议中,303404 */
export const failureOf = (what: string, { msg, result }: HttpErrorModel) =>
  [what, [msg, result].filter(Boolean).join(',')].filter(Boolean).join('，');
