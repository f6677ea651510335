import type { HttpErrorModel } from '../../api/failures';
import { ResultCode } from '../../api/resultCodes';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { joinInHostApp } from '../hostCalls/joinInHostApp';
import { showFailureWithCode } from './enterMeeting';
import { joinByNumber, sayThatHostIsAway } from './waysToJoin';

/**
 * Takes people into the meeting from which somebody calls: a host application may run it in a screen of its own, all
 * others are in ours. Answers whether the call is dealt with.
 */
export async function answerCall(
  { confid = '', username }: { confid?: string; username?: string },
  abortSignal: AbortSignal,
): Promise<boolean> {
  const inHost = application.answers('joinmeeting')
    ? await joinInHostApp(confid, username, abortSignal)
    : undefined;
  if (inHost !== undefined) return inHost;

  let isOver = false;
  const giveUp = async (error: HttpErrorModel) => {
    showFailureWithCode(error);
    isOver = true;
    return undefined;
  };
  const later = async (error: HttpErrorModel) => {
    isOver = await sayThatHostIsAway(error, abortSignal);
    return undefined;
  };
  const who = { confid, username: username || (userDefault.userName.value ?? '') };
  const entered = await joinByNumber(who, abortSignal, {
    [ResultCode.noSuchMeeting]: giveUp,
    [ResultCode.hostIsAway]: later,
  });
  return entered !== undefined || isOver;
}
