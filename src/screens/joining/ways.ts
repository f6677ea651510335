import type { HttpErrorModel } from '../../api/failures';
import { CreateMeetModel } from '../../api/records/meeting';
import { readable } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';
import { ResultCode } from '../../api/resultCodes';
import { untilLoaded } from '../../core/loading';
import { deleteBeJoinMeeting } from '../../core/localLists';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/above/alerts';
import { MASKS } from '../../ui/fields/mask';
import { showBeJoinAlert } from './beJoinAlert';
import {
  type Entered,
  type Entrance,
  enterMeeting,
  isPushChannelLost,
  known,
  type Refusals,
  showFailureWithCode,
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
  join: (password: string) => Entrance,
  life: AbortSignal,
  refusals: Refusals = {},
): Promise<Entered> {
  if ((await isPushChannelLost(life)) || life.aborted) return undefined;
  const tryPassword = (content: string) => async () => {
    const typed = await inputPassword(content, life);
    return typed ? joinWith(typed, join, life, refusals) : undefined;
  };
  return enterMeeting(known(join(password)), life, {
    [ResultCode.hostIsAway]: async (error) => void (await sayThatHostIsAway(error, life)),
    [ResultCode.passwordNeeded]: tryPassword('加入本场会议需要密码\n(1-10位数字密码)'),
    [ResultCode.wrongPassword]: tryPassword('密码错误\n请重新输入密码'),
    ...refusals,
  });
}

/** Joins by number. `life` ends with the page. */
export const joinByNumber = (
  { password = '', ...who }: Who,
  life: AbortSignal,
  refusals?: Refusals,
  media = asChosen(),
): Promise<Entered> =>
  joinWith(
    password,
    (password) => (manager, wanted) => manager.joinMeeting({ ...who, password }, media, wanted),
    life,
    refusals,
  );

/** Joins as oneself, unheard and unseen at first: from home, a link or a copied invitation. */
export const joinQuietly = (confid = '', password = '', life: AbortSignal) =>
  joinByNumber({ confid, password, username: userDefault.userName.value ?? '' }, life, undefined, {
    muteOnJoin: true,
    videoOffOnJoin: true,
  });

/** Joins one's own meeting, which asks its creator for no password. */
export const joinOwn = (confid: string, life: AbortSignal) =>
  joinByNumber({ confid, username: userDefault.userName.value ?? '' }, life);

/** Joins a meeting that was kept for later; one that is over is kept no longer. */
export const joinKept = ({ uuid = '', password = '' }: OrderModel, life: AbortSignal) =>
  joinWith(
    password,
    (password) => (manager, wanted) => {
      const who = { uuid, password, username: userDefault.userName.value ?? '' };
      return manager.joinBeHostMeeting(who, asChosen(), wanted);
    },
    life,
    {
      [ResultCode.hostIsAway]: async (error) => void (await sayThatHostIsAway(error, life, true)),
      [ResultCode.noSuchMeeting]: async (error) => {
        deleteBeJoinMeeting(uuid);
        showFailureWithCode(error);
        return undefined;
      },
    },
  );

/** Begins a meeting of one's own, new or planned. One that runs already is offered to join. */
export async function beginMeeting(
  entrance: Entrance,
  life: AbortSignal,
  refusals?: Refusals,
): Promise<Entered> {
  if ((await isPushChannelLost(life)) || life.aborted) return undefined;
  const begun = await enterMeeting(entrance, life, refusals);
  if (!begun?.confid) return begun;
  const joins = await showAlert(
    { title: '提示', content: '会议已存在，是否直接加入会议', confirm: '加入', cancel: '取消' },
    life,
  );
  return joins ? joinOwn(begun.confid, life) : undefined;
}

async function inputPassword(content: string, life: AbortSignal) {
  const { showTextAlert } = await untilLoaded(() => import('../../ui/above/textAlert'));
  const question = { title: '会议密码', content, confirm: '确认', hintText: '1-10位数字' };
  return showTextAlert({ ...question, mask: MASKS.meetingPassword, isPassword: true }, life);
}

/** Answers whether the meeting was kept for later; `isExist` when it is already. */
export async function sayThatHostIsAway(
  error: HttpErrorModel,
  life: AbortSignal,
  isExist = false,
): Promise<boolean> {
  const meeting = readable(CreateMeetModel, error.data?.conf);
  if (meeting) return showBeJoinAlert(meeting, life, isExist);
  showFailureWithCode(error);
  return false;
}
