import { once } from '../../../core/once';
import type { Meeting } from '../../../meeting/Meeting';
import { whileBusy } from '../../../ui/above/busy';

/** Asks the host to come into the group in which the person is. */
export const inviteHost = once(async (meeting: Meeting) => {
  const outcome = await whileBusy(meeting.groups.meetingGroupSend());
  if (outcome.ok) meeting.tell('已邀请', 'complete');
  else meeting.tell(outcome.error.msg, 'fail');
});
