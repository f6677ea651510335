import type { MeetGroupInfo } from '../api/records/meeting';
import type { ChatDataModel } from '../api/records/member';
import type { Member } from './Member';

/**
 * What happens in a meeting, told after the state has changed. What is true now is in the signals: listen here
 * only for the moment itself.
 */
export interface MeetingEvents {
  /** How something went, to be shown for a moment. */
  notice: { text: string; icon?: 'complete' | 'fail' };
  /** Something was asked of the service: this is its answer. */
  asked: Promise<unknown>;
  /** Somebody came. */
  memberJoined: Member;
  HostChangeEvent: Member;
  /** A member became co-host, or is one no more. */
  CoHostChangeEvent: Member;
  /** The host asks to unmute or to open the camera; or the meeting's time is nearly up. */
  HostRequest: 'mic' | 'camera' | 'meetingTime';
  ReceiveChat: ChatDataModel;
  /** The host speaks to all rooms. */
  ReceiveBroadcast: undefined;
  /** A drawing on the whiteboard. */
  WhiteboardChange: string;
  /** Groups or their members changed: who shows them asks for them again. */
  MeetingGroupOrGroupMemberChange: undefined;
  /** A discussion has started, or the person was assigned to another group: the own one, if there is one. */
  MeetingGroupDiscussionStart: MeetGroupInfo | undefined;
  /** A group asks the host to come. */
  MeetingGroupInviteHost: undefined;
}
