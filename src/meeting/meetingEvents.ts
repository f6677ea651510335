import type { MeetGroupInfo } from '../api/records/meeting';
import type { ChatDataModel } from '../api/records/member';
import type { Member } from './Member';

/** Events of a meeting, emitted after the state has changed. For the state itself, read the signals. */
export interface MeetingEvents {
  /** A result, to be shown for a moment. `hasSound`: also played as a sound, for a user who isn't looking. */
  notice: { text: string; icon?: 'complete' | 'fail'; hasSound?: boolean };
  /** A request was sent. The promise is its response. */
  requestSent: Promise<unknown>;
  memberJoined: Member;
  HostChangeEvent: Member;
  /** A member has become co-host, or is no longer one. */
  CoHostChangeEvent: Member;
  /** The host asks the user to unmute or to turn the camera on, or the meeting's time is nearly up. */
  HostRequest: 'mic' | 'camera' | 'meetingTime';
  ReceiveChat: ChatDataModel;
  /** The host has sent a message to all rooms. */
  ReceiveBroadcast: undefined;
  /** A drawing on the whiteboard. */
  WhiteboardChange: string;
  /** Groups or their members have changed, so views load them again. */
  MeetingGroupOrGroupMemberChange: undefined;
  /** The groups have started, or the user was assigned to another group. The value is the user's group. */
  MeetingGroupDiscussionStart: MeetGroupInfo | undefined;
  /** A group has invited the host. */
  MeetingGroupInviteHost: undefined;
}
