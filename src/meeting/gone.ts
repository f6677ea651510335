import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import type { Meeting } from './Meeting';

/** The service has the person here no more. Whoever was sent from a group to the waiting room stands there. */
export async function gone(meeting: Meeting) {
  const { groups, selfMember, signal } = meeting;
  if (!groups.isMainMeeting.value) {
    const { mainUuid } = groups;
    const [main, list] = await Promise.all([httpGetMeetingInfo(mainUuid), httpGetAllMemberData(mainUuid)]);
    if (signal.aborted) return;
    const own = list.ok && list.value.memlist?.find(({ memid }) => memid === selfMember.memid);
    if (main.ok && own && own.mem_type === MemType.waiting) {
      const conf = main.value;
      return meeting.hostRequireJoinWaitingRoom({ ...meeting.replyAt(JoinType.waitingRoom), conf });
    }
  }
  meeting.lost();
}
