/*
 * Draws a text button that asks the host to join the user's group. The request runs behind the
 * busy display, and its result is told through the meeting: a fixed text on success, the error's
 * own message on failure.
 */
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Meeting } from '../../../meeting/Meeting';
import { whileBusy } from '../../../ui/overlays/busy';
import { MyOnlyTextButton } from '../../../ui/small/buttons';

/** Invites the host to the user's group. */
const inviteHost = ignoreWhileBusy(async (meeting: Meeting) => {
  const outcome = await whileBusy(meeting.groups.meetingGroupSend());
  if (outcome.ok) meeting.tell('已邀请', 'complete');
  else meeting.tell(outcome.error.msg, 'fail');
});

export const InviteHost = ({ model }: { model: { meeting: Meeting } }) => (
  <MyOnlyTextButton onClick={() => inviteHost(model.meeting)}>邀请主持人加入</MyOnlyTextButton>
);
