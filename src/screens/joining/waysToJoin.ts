import type { HttpErrorModel } from '../../api/failures';
import { CreateMeetModel } from '../../api/records/meeting';
import { readable } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';
import { ResultCode } from '../../api/resultCodes';
import { loadWithRetry } from '../../core/loadWithRetry';
import { deleteBeJoinMeeting } from '../../core/localLists';
import { userDefault } from '../../core/UserDefault';
import { MASKS } from '../../ui/fields/mask';
import { showAlert } from '../../ui/overlays/alerts';
import { showBeJoinAlert } from './beJoinAlert';
import {
  enterMeeting,
  isPushChannelLost,
  type JoinCall,
  type JoinResult,
  type Refusals,
  showFailureWithCode,
  withHistory,
} from './enterMeeting';

interface Who {
  confid: string;
  username: string;
  password?: string;
}

/** With the microphone and camera that the person has chosen for joining. */
const asChosen = () => ({
  muteOnJoin: userDefault.joinMeetMute.value,
  videoOffOnJoin: !userDefault.joinMeetVideoOpen.value,
});

/** Joins, asking for the password as long as it takes. */
async function joinWith(
  password: string,
  join: (password: string) => JoinCall,
  abortSignal: AbortSignal,
  refusals: Refusals = {},
): Promise<JoinResult> {
  if ((await isPushChannelLost(abortSignal)) || abortSignal.aborted) return undefined;
  const tryPassword = (content: string) => async () => {
    const typed = await inputPassword(content, abortSignal);
    return typed ? joinWith(typed, join, abortSignal, refusals) : undefined;
  };
  return enterMeeting(withHistory(join(password)), abortSignal, {
    [ResultCode.hostIsAway]: async (error) => void (await sayThatHostIsAway(error, abortSignal)),
    [ResultCode.passwordNeeded]: tryPassword('加入本场会议需要密码\n(1-10位数字密码)'),
    [ResultCode.wrongPassword]: tryPassword('密码错误\n请重新输入密码'),
    ...refusals,
  });
}

/** Joins by number. `abortSignal` ends with the page. */
export const joinByNumber = (
  { password = '', ...who }: Who,
  abortSignal: AbortSignal,
  refusals?: Refusals,
  media = asChosen(),
): Promise<JoinResult> =>
  joinWith(
    password,
    (password) => (manager, wanted) => manager.joinMeeting({ ...who, password }, media, wanted),
    abortSignal,
    refusals,
  );

/** Joins as oneself, unheard and unseen at first: from home, a link or a copied invitation. */
export const joinQuietly = (confid = '', password = '', abortSignal: AbortSignal) =>
  joinByNumber({ confid, password, username: userDefault.userName.value ?? '' }, abortSignal, undefined, {
    muteOnJoin: true,
    videoOffOnJoin: true,
  });

/** Joins one's own meeting, which asks its creator for no password. */
export const joinOwn = (confid: string, abortSignal: AbortSignal) =>
  joinByNumber({ confid, username: userDefault.userName.value ?? '' }, abortSignal);

/** Joins a meeting that was kept for later; one that is over is kept no longer. */
export const joinKept = ({ uuid = '', password = '' }: OrderModel, abortSignal: AbortSignal) =>
  joinWith(
    password,
    (password) => (manager, wanted) => {
      const who = { uuid, password, username: userDefault.userName.value ?? '' };
      return manager.joinBeHostMeeting(who, asChosen(), wanted);
    },
    abortSignal,
    {
      [ResultCode.hostIsAway]: async (error) => void (await sayThatHostIsAway(error, abortSignal, true)),
      [ResultCode.noSuchMeeting]: async (error) => {
        deleteBeJoinMeeting(uuid);
        showFailureWithCode(error);
        return undefined;
      },
    },
  );

/** Begins a meeting of one's own, new or planned. One that runs already is offered to join. */
export async function beginMeeting(
  join: JoinCall,
  abortSignal: AbortSignal,
  refusals?: Refusals,
): Promise<JoinResult> {
  if ((await isPushChannelLost(abortSignal)) || abortSignal.aborted) return undefined;
  const begun = await enterMeeting(join, abortSignal, refusals);
  if (!begun?.confid) return begun;
  const joins = await showAlert(
    { title: '提示', content: '会议已存在，是否直接加入会议', confirm: '加入', cancel: '取消' },
    abortSignal,
  );
  return joins ? joinOwn(begun.confid, abortSignal) : undefined;
}

async function inputPassword(content: string, abortSignal: AbortSignal) {
  const { showTextAlert } = await loadWithRetry(() => import('../../ui/overlays/textAlert'));
  const question = { title: '会议密码', content, confirm: '确认', hintText: '1-10位数字' };
  return showTextAlert({ ...question, mask: MASKS.meetingPassword, isPassword: true }, abortSignal);
}

/** Answers whether the meeting was kept for later; `isExist` when it is already. */
export async function sayThatHostIsAway(
  error: HttpErrorModel,
  abortSignal: AbortSignal,
  isExist = false,
): Promise<boolean> {
  const meeting = readable(CreateMeetModel, error.data?.conf);
  if (meeting) return showBeJoinAlert(meeting, abortSignal, isExist);
  showFailureWithCode(error);
  return false;
}
