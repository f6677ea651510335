import {
  cancellationAccount,
  checkVerificationCode,
  loginOut,
  registeredAction,
  updateAccount,
  verificationCodeLogin,
} from '../../api/account';
import type { Outcome } from '../../api/operation';
import { ResultCode } from '../../api/resultCodes';
import { navigation, type Page } from '../../core/navigation';
import { failed } from '../../core/result';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { showNotice } from '../../ui/overlays/notice';
import type { SetPasswordType } from './SetPwdViewModel';

interface Proof {
  tel: string;
  code: string;
}

/** What somebody proves a phone number for. */
export type CodeLoginType =
  | 'MessageCodeLogin'
  /** The second step of a sign-in with a password. */
  | 'MessageTwoFactorAuth'
  | 'MessageCodeRegistered'
  /** A forgotten password. */
  | 'MessageCodeResetPwd'
  /** A new password for who is signed in. */
  | 'MessageSelfResetPssword'
  /** The old phone number, before it is changed. */
  | 'MessageModifyAccountSelfPhone'
  /** The new phone number. */
  | 'MessageModifyAccount'
  | 'MessageCancellationAccount'
  | 'VoiceCancellationAccount';

interface CodeFlow {
  title: string;
  mainBtnTitle: string;
  /** Without it "语音验证码". */
  rightBtnTitle?: string;
  /** The code comes by a call instead of a message. */
  byVoice?: boolean;
  /** The same road with the other kind of code, behind the right button. */
  other?: CodeLoginType;
  /** Hands the code to the service. */
  ask(proof: Proof): Promise<Outcome<unknown>>;
  goOn(proof: Proof, page: Page<'/inputCodePage'>): void;
  /** Refusals, by result code, that need more than a notice. */
  refusals?: { [result: string]: () => void };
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

async function offerSignIn() {
  const goes = await showAlert({
    title: '提示',
    content: '您的手机号已注册，请您登录',
    confirm: '去登录',
    cancel: '稍后',
  });
  if (goes) navigation.replaceAll('/login');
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
  ask: ({ code }: Proof) => cancellationAccount(code),
  goOn: forgetAccount,
};

export const codeFlows: Record<CodeLoginType, CodeFlow> = {
  MessageCodeLogin: {
    title: '短信登录',
    mainBtnTitle: '登录',
    rightBtnTitle: '语音登录',
    ask: verificationCodeLogin,
    goOn: goHome,
  },
  MessageTwoFactorAuth: {
    title: '短信验证',
    mainBtnTitle: '完成',
    rightBtnTitle: '',
    ask: verificationCodeLogin,
    goOn: goHome,
  },
  MessageCodeRegistered: {
    title: '短信验证码',
    mainBtnTitle: '下一步',
    ask: registeredAction,
    goOn: setPassword('Registered'),
    refusals: { [ResultCode.phoneIsTaken]: offerSignIn },
  },
  MessageCodeResetPwd: {
    title: '重置密码',
    mainBtnTitle: '下一步',
    ask: verificationCodeLogin,
    goOn: setPassword('Forget'),
  },
  MessageSelfResetPssword: {
    title: '短信验证',
    mainBtnTitle: '下一步',
    ask: checkCode,
    goOn: setPassword('Reset'),
  },
  MessageModifyAccountSelfPhone: {
    title: '短信验证',
    mainBtnTitle: '下一步',
    ask: checkCode,
    goOn: (_, page) => void navigation.replace(page, '/ChangePhone'),
  },
  MessageModifyAccount: {
    title: '短信验证',
    mainBtnTitle: '完成',
    ask: updateAccount,
    goOn: signInWithNewPhone,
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
