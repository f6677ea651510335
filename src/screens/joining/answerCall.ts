import type { HttpErrorModel } from '../../api/failures';
import { ResultCode } from '../../api/resultCodes';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { joinInHost } from '../hostCalls/joinInHost';
import { showFailureWithCode } from './enterMeeting';
import { joinByNumber, sayThatHostIsAway } from './ways';

/**
 * Takes people into the meeting from which somebody calls: a host application may run it in a screen of its own, all
 * others are in ours. Answers whether the call is dealt with.
 */
export async function answerCall(
  { confid = '', username }: { confid?: string; username?: string },
  life: AbortSignal,
): Promise<boolean> {
  const inHost = application.answers('joinmeeting') ? await joinInHost(confid, username, life) : undefined;
  if (inHost !== undefined) return inHost;

  let isOver = false;
  const giveUp = async (error: HttpErrorModel) => {
    showFailureWithCode(error);
    isOver = true;
    return undefined;
  };
  const later = async (error: HttpErrorModel) => {
    isOver = await sayThatHostIsAway(error, life);
    return undefined;
  };
  const who = { confid, username: username || (userDefault.userName.value ?? '') };
  const entered = await joinByNumber(who, life, {
    [ResultCode.noSuchMeeting]: giveUp,
    [ResultCode.hostIsAway]: later,
  });
  return entered !== undefined || isOver;
}
