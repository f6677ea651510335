import {
  cancellationAccount,
  checkVerificationCode,
  loadProfile,
  loginOut,
  registeredAction,
  updateAccount,
  verificationCodeLogin,
} from '../../api/account';
import { isNetworkError } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import { isResult, ResultCode } from '../../api/resultCodes';
import { navigation, type Page } from '../../core/navigation';
import { failed, ok } from '../../core/result';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { showNotice } from '../../ui/overlays/notice';
import type { SetPasswordType } from './SetPwdViewModel';

interface Proof {
  tel: string;
  code: string;
}

/** What the user verifies a phone number for. */
export type CodeLoginType =
  | 'MessageCodeLogin'
  /** The second step of a sign-in with a password. */
  | 'MessageTwoFactorAuth'
  | 'MessageCodeRegistered'
  /** A forgotten password. */
  | 'MessageCodeResetPwd'
  /** A new password for the signed-in user. */
  | 'MessageSelfResetPassword'
  /** The old phone number, before it is changed. */
  | 'MessageModifyAccountSelfPhone'
  /** The new phone number. */
  | 'MessageModifyAccount'
  | 'MessageCancellationAccount'
  | 'VoiceCancellationAccount';

/** The texts of the code page, and what it does with the code. */
interface CodeFlow {
  title: string;
  mainBtnTitle: string;
  /** Default: 语音验证码. */
  rightBtnTitle?: string;
  /** The service sends the code by phone call instead of SMS. */
  byVoice?: boolean;
  /** The right button switches to this type, for example from SMS to phone call. */
  other?: CodeLoginType;
  submit(proof: Proof): Promise<Outcome<unknown>>;
  onSuccess(proof: Proof, page: Page<'/inputCodePage'>): void;
  /** Handlers by result code, for rejections that need more than a notice. */
  onRejected?: { [result: string]: (proof: Proof) => void };
}

async function checkCode(proof: Proof): Promise<Outcome<unknown>> {
  const checked = await checkVerificationCode(proof);
  return checked.ok && !checked.value ? failed({ result: '', msg: '验证码错误请重试' }) : checked;
}

const goHome = () => void navigation.replaceAll('/bottomTabbar');

const setPassword =
  (type: SetPasswordType) =>
  ({ code }: Proof) =>
    void navigation.open('/setPwd', { code, type });

async function offerSignIn({ tel }: Proof) {
  const isAccepted = await showAlert({
    title: '提示',
    content: '您的手机号已注册，请您登录',
    confirm: '去登录',
    cancel: '稍后',
  });
  if (isAccepted) navigation.replaceAll('/login', { tel });
}

const OLD_PHONE_UNVERIFIED = { result: 'oldPhoneUnverified', msg: '请重新验证原手机号' };

/**
 * The service changes the number only within some minutes after the old one was verified. Later it rejects every code as
 * wrong. If the code is right, the old number has to be verified again.
 */
async function changePhone(proof: Proof): Promise<Outcome<unknown>> {
  const reply = await updateAccount(proof);
  if (reply.ok || isNetworkError(reply.error)) return reply;
  // an earlier attempt may have succeeded although its response was lost
  await loadProfile();
  if (userDefault.userTel.value === proof.tel) return ok(undefined);
  if (!isResult(reply.error, ResultCode.wrongCode)) return reply;
  const checked = await checkVerificationCode(proof);
  return checked.ok && checked.value ? failed(OLD_PHONE_UNVERIFIED) : reply;
}

/** Opens the code page for the user's own phone number. */
export const verifyOwnPhone = (typeKey: CodeLoginType) =>
  void navigation.open('/inputCodePage', { telKey: userDefault.userTel.value ?? '', typeKey });

async function offerOldPhoneVerification() {
  const isAccepted = await showAlert({
    title: '原手机号的验证已失效',
    content: '请重新验证原手机号，再更换账号',
    confirm: '去验证',
    cancel: '稍后',
  });
  if (!isAccepted) return;
  navigation.popUntil('/AccountSafety');
  verifyOwnPhone('MessageModifyAccountSelfPhone');
}

function signInWithNewPhone({ tel }: Proof) {
  loginOut();
  userDefault.userTel.value = tel;
  navigation.replaceAll('/login');
  showNotice('更换成功', 'complete');
}

function forgetAccount() {
  session.signOut(() => userDefault.cancellationAccount());
  navigation.replaceAll('/login');
}

const closeAccount = {
  mainBtnTitle: '注销账号',
  submit: ({ code }: Proof) => cancellationAccount(code),
  onSuccess: forgetAccount,
};

export const codeFlows: Record<CodeLoginType, CodeFlow> = {
  MessageCodeLogin: {
    title: '短信登录',
    mainBtnTitle: '登录',
    rightBtnTitle: '语音登录',
    submit: verificationCodeLogin,
    onSuccess: goHome,
  },
  MessageTwoFactorAuth: {
    title: '短信验证',
    mainBtnTitle: '完成',
    rightBtnTitle: '',
    submit: verificationCodeLogin,
    onSuccess: goHome,
  },
  MessageCodeRegistered: {
    title: '短信验证码',
    mainBtnTitle: '下一步',
    submit: registeredAction,
    onSuccess: setPassword('Registered'),
    onRejected: { [ResultCode.phoneIsTaken]: offerSignIn },
  },
  MessageCodeResetPwd: {
    title: '重置密码',
    mainBtnTitle: '下一步',
    submit: verificationCodeLogin,
    onSuccess: setPassword('Forget'),
  },
  MessageSelfResetPassword: {
    title: '短信验证',
    mainBtnTitle: '下一步',
    submit: checkCode,
    onSuccess: setPassword('Reset'),
  },
  MessageModifyAccountSelfPhone: {
    title: '短信验证',
    mainBtnTitle: '下一步',
    submit: checkCode,
    onSuccess: (_, page) => void navigation.replace(page, '/ChangePhone'),
  },
  MessageModifyAccount: {
    title: '短信验证',
    mainBtnTitle: '完成',
    submit: changePhone,
    onSuccess: signInWithNewPhone,
    onRejected: { [OLD_PHONE_UNVERIFIED.result]: offerOldPhoneVerification },
  },
  MessageCancellationAccount: {
    ...closeAccount,
    title: '短信验证',
    other: 'VoiceCancellationAccount',
  },
  VoiceCancellationAccount: {
    ...closeAccount,
    title: '语音验证码',
    rightBtnTitle: '短信验证码',
    byVoice: true,
    other: 'MessageCancellationAccount',
  },
};
