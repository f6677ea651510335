import type { HttpErrorModel } from '../../api/failures';
import { CreateMeetModel } from '../../api/records/meeting';
import { tryRead } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';
import { ResultCode } from '../../api/resultCodes';
import { loadWithRetry } from '../../core/loadWithRetry';
import { deleteBeJoinMeeting } from '../../core/localLists';
import { userDefault } from '../../core/UserDefault';
import { MASKS } from '../../ui/fields/mask';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { showBeJoinAlert } from './beJoinAlert';
import {
  type ErrorHandlers,
  enterMeeting,
  type JoinCall,
  type JoinResult,
  joinAndRemember,
  showFailureWithCode,
} from './enterMeeting';

interface Participant {
  confid: string;
  username: string;
  password?: string;
}

/** The user's options for joining with microphone and camera. */
const chosenDevices = () => ({
  muteOnJoin: userDefault.joinMeetMute.value,
  videoOffOnJoin: !userDefault.joinMeetVideoOpen.value,
});

/** Joins a meeting. Asks for the password until it is correct or the user cancels. */
async function joinWith(
  password: string,
  join: (password: string) => JoinCall,
  abortSignal: AbortSignal,
  errorHandlers: ErrorHandlers = {},
): Promise<JoinResult> {
  const askPassword = (content: string) => async () => {
    const entered = await inputPassword(content, abortSignal);
    return entered ? joinWith(entered, join, abortSignal, errorHandlers) : undefined;
  };
  return enterMeeting(joinAndRemember(join(password)), abortSignal, {
    [ResultCode.hostIsAway]: async (error) => void (await showHostIsAway(error, abortSignal)),
    [ResultCode.passwordNeeded]: askPassword('加入本场会议需要密码\n(1-10位数字密码)'),
    [ResultCode.wrongPassword]: askPassword('密码错误\n请重新输入密码'),
    ...errorHandlers,
  });
}

/** Joins a meeting by its number. `abortSignal` belongs to the page from which the user joins. */
export const joinByNumber = (
  { password = '', ...participant }: Participant,
  abortSignal: AbortSignal,
  errorHandlers?: ErrorHandlers,
  media = chosenDevices(),
): Promise<JoinResult> =>
  joinWith(
    password,
    (password) => (manager, signal) => manager.joinMeeting({ ...participant, password }, media, signal),
    abortSignal,
    errorHandlers,
  );

/** Joins under the user's name with microphone and camera off, from the home page or an invitation. */
export const joinMuted = (confid = '', password = '', abortSignal: AbortSignal) =>
  joinByNumber({ confid, password, username: userDefault.userName.value ?? '' }, abortSignal, undefined, {
    muteOnJoin: true,
    videoOffOnJoin: true,
  });

/** Joins a meeting that the user has created. It needs no password. */
export const joinOwnMeeting = (confid: string, abortSignal: AbortSignal) =>
  joinByNumber({ confid, username: userDefault.userName.value ?? '' }, abortSignal);

/** Joins a meeting from the join-later list. If it has ended, it is removed from the list. */
export const joinFromList = ({ uuid = '', password = '' }: OrderModel, abortSignal: AbortSignal) =>
  joinWith(
    password,
    (password) => (manager, signal) => {
      const participant = { uuid, password, username: userDefault.userName.value ?? '' };
      return manager.joinBeHostMeeting(participant, chosenDevices(), signal);
    },
    abortSignal,
    {
      [ResultCode.hostIsAway]: async (error) => void (await showHostIsAway(error, abortSignal, true)),
      [ResultCode.noSuchMeeting]: async (error) => {
        deleteBeJoinMeeting(uuid);
        showFailureWithCode(error);
        return undefined;
      },
    },
  );

/** Starts a new or scheduled meeting of the user. If it is already running, asks whether to join it. */
export async function startMeeting(
  join: JoinCall,
  abortSignal: AbortSignal,
  errorHandlers?: ErrorHandlers,
): Promise<JoinResult> {
  const started = await enterMeeting(join, abortSignal, errorHandlers);
  if (!started?.confid) return started;
  const wantsToJoin = await showAlert(
    { title: '提示', content: '会议已存在，是否直接加入会议', confirm: '加入', cancel: '取消' },
    abortSignal,
  );
  return wantsToJoin ? joinOwnMeeting(started.confid, abortSignal) : undefined;
}

async function inputPassword(content: string, abortSignal: AbortSignal) {
  const { showTextAlert } = await whileBusy(loadWithRetry(() => import('../../ui/overlays/textAlert')));
  const question = { title: '会议密码', content, confirm: '确认', hintText: '1-10位数字' };
  return showTextAlert({ ...question, mask: MASKS.meetingPassword, isPassword: true }, abortSignal);
}

/**
 * Tells the user to wait for the host. Returns whether the meeting was added to the join-later list. `isExist` means
 * that it is already in the list.
 */
export async function showHostIsAway(
  error: HttpErrorModel,
  abortSignal: AbortSignal,
  isExist = false,
): Promise<boolean> {
  const meeting = tryRead(CreateMeetModel, error.data?.conf);
  if (meeting) return showBeJoinAlert(meeting, abortSignal, isExist);
  showFailureWithCode(error);
  return false;
}
