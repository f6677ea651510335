import type { HttpErrorModel } from '../../api/failures';
import { CreateMeetModel, type CreateMeetSucModel } from '../../api/records/meeting';
import { readable } from '../../api/records/record';
import { ResultCode } from '../../api/resultCodes';
import { showBeJoinAlert } from '../../api/showBeJoinAlert';
import { userDefault } from '../../core/UserDefault';
import { showTextAlert } from '../../ui/above/textAlert';
import { MASKS } from '../../ui/fields/mask';
import { enterMeeting, isPushChannelLost, known, type Refusals, showFailure } from './enterMeeting';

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

/** Joins, asking for the password as long as it takes. `life` ends with the page. */
export async function joinByNumber(
  who: Who,
  life: AbortSignal,
  refusals: Refusals = {},
  media = asChosen(),
): Promise<CreateMeetSucModel | undefined> {
  if ((await isPushChannelLost()) || life.aborted) return undefined;
  const tryPassword = (content: string) => async () => {
    const password = await inputPassword(content, life);
    return password ? joinByNumber({ ...who, password }, life, refusals, media) : undefined;
  };
  const join = known((manager, wanted) => manager.joinMeeting({ password: '', ...who }, media, wanted));
  return enterMeeting(join, life, {
    [ResultCode.hostIsAway]: async (error) => void (await sayThatHostIsAway(error)),
    [ResultCode.passwordNeeded]: tryPassword('加入本场会议需要密码\n(1-10位数字密码)'),
    [ResultCode.wrongPassword]: tryPassword('密码错误\n请重新输入密码'),
    ...refusals,
  });
}

/** Joins as oneself, unheard and unseen at first: from home, a link or a copied invitation. */
export const joinQuietly = (confid = '', password = '', life: AbortSignal) =>
  joinByNumber({ confid, password, username: userDefault.userName.value ?? '' }, life, undefined, {
    muteOnJoin: true,
    videoOffOnJoin: true,
  });

const inputPassword = (content: string, owner: AbortSignal) =>
  showTextAlert(
    {
      title: '会议密码',
      content,
      confirm: '确认',
      hintText: '1-10位数字',
      mask: MASKS.meetingPassword,
      isPassword: true,
    },
    owner,
  );

/** Answers whether the meeting was kept for later. */
export async function sayThatHostIsAway(error: HttpErrorModel): Promise<boolean> {
  const meeting = readable(CreateMeetModel, error.data?.conf);
  if (meeting) return showBeJoinAlert(meeting);
  showFailure(error);
  return false;
}
