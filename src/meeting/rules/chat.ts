import { MeetChatSetType } from '../../api/records/meeting';
import { DeviceType, isLeadingRole, MemType, Role } from '../../api/records/member';
import type { Member } from '../Member';

/** The chat of the meeting, or the one between the host and the waiting members. */
export type ChatRoom = MemType.meeting | MemType.waiting;

interface Sender {
  role: Role;
  /** Whom attendees may write to. The default is `allMember`. */
  privilege: MeetChatSetType | undefined;
}

interface ChatFacts<M> extends Sender {
  /** The open chat. */
  room: ChatRoom;
  /** The receiver that the user has chosen in each chat. Without one, it is everyone. */
  chosen: { [Room in ChatRoom]?: M };
  host: M | undefined;
}

/** The receiver of the next message. */
export interface ChatTarget<M> {
  room: ChatRoom;
  /** `undefined` while there is no allowed receiver. */
  receiver?: M | 'everybody';
  canChoose: boolean;
  /** Whether the user may write at all. */
  hasInput: boolean;
}

export function chatTarget<M>({ role, privilege, room, chosen, host }: ChatFacts<M>): ChatTarget<M> {
  const ownRoom = role === Role.host ? room : MemType.meeting;
  const unrestricted = {
    room: ownRoom,
    receiver: chosen[ownRoom] ?? 'everybody',
    canChoose: true,
    hasInput: true,
  } as const;
  if (isLeadingRole(role)) return unrestricted;
  switch (privilege) {
    case MeetChatSetType.allPrivateChat:
      return unrestricted;
    case MeetChatSetType.hostOrSpeaker:
      return { ...unrestricted, receiver: host, canChoose: host !== undefined };
    case MeetChatSetType.none:
      return { room: ownRoom, canChoose: false, hasInput: false };
    default:
      return { ...unrestricted, receiver: 'everybody', canChoose: false };
  }
}

/** Whether the sender may write a private message to this member. Phones and room systems can't show messages. */
export function mayWriteTo<M extends Pick<Member, 'isSelf' | 'isHost' | 'mem_device_type'>>(
  sender: Sender,
  member: M,
): boolean {
  const chosen = { [MemType.meeting]: member };
  const host = member.isHost ? member : undefined;
  const { receiver } = chatTarget({ ...sender, room: MemType.meeting, chosen, host });
  return receiver === member && !member.isSelf && member.mem_device_type === DeviceType.application;
}
