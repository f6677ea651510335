import type { HttpErrorModel } from '../../api/failures';
import { ResultCode } from '../../api/resultCodes';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { showFailureWithCode } from './enterMeeting';
import { joinInHostApp } from './joinInHostApp';
import { joinByNumber, showHostIsAway } from './waysToJoin';

/**
 * Joins the meeting to which a member's call invites the user. If the host app has a screen for meetings, joins there.
 * Returns whether the page of the call can close.
 */
export async function answerCall(
  { confid = '', username }: { confid?: string; username?: string },
  abortSignal: AbortSignal,
): Promise<boolean> {
  const answeredByHostApp = application.supports('joinmeeting')
    ? await joinInHostApp(confid, username, abortSignal)
    : undefined;
  if (answeredByHostApp !== undefined) return answeredByHostApp;

  let isHandled = false;
  const giveUp = async (error: HttpErrorModel) => {
    showFailureWithCode(error);
    isHandled = true;
    return undefined;
  };
  const joinLater = async (error: HttpErrorModel) => {
    isHandled = await showHostIsAway(error, abortSignal);
    return undefined;
  };
  const participant = { confid, username: username || (userDefault.userName.value ?? '') };
  const entered = await joinByNumber(participant, abortSignal, {
    [ResultCode.noSuchMeeting]: giveUp,
    [ResultCode.hostIsAway]: joinLater,
  });
  return entered !== undefined || isHandled;
}
