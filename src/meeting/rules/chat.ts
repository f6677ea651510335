import { MeetChatSetType } from '../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../api/records/member';
import type { Member } from '../Member';

/** A chat of the meeting: of those inside, or between the host and those who wait. */
export type ChatRoom = MemType.meeting | MemType.waiting;

interface Writer {
  role: Role;
  /** Holds for attendees; `allMember` unless the meeting says otherwise. */
  privilege: MeetChatSetType | undefined;
}

interface ChatFacts<M> extends Writer {
  /** The chat that was opened. */
  room: ChatRoom;
  /** Who was chosen in each of them; nobody stands for everybody there. */
  chosen: { [Room in ChatRoom]?: M };
  host: M | undefined;
}

/** Where the next words go. */
export interface ChatTarget<M> {
  room: ChatRoom;
  /** Missing while there is nobody to whom they may go. */
  receiver?: M | 'everybody';
  canChoose: boolean;
  /** Whether anything may be written at all. */
  hasInput: boolean;
}

export function chatTarget<M>({ role, privilege, room, chosen, host }: ChatFacts<M>): ChatTarget<M> {
  const here = role === Role.host ? room : MemType.meeting;
  const free = {
    room: here,
    receiver: chosen[here] ?? 'everybody',
    canChoose: true,
    hasInput: true,
  } as const;
  if (role !== Role.attendee) return free;
  switch (privilege) {
    case MeetChatSetType.allPrivateChat:
      return free;
    case MeetChatSetType.hostOrSpeaker:
      return { ...free, receiver: host, canChoose: host !== undefined };
    case MeetChatSetType.none:
      return { room: here, canChoose: false, hasInput: false };
    default:
      return { ...free, receiver: 'everybody', canChoose: false };
  }
}

/** Whether somebody may write to this member of the meeting alone. Phones and room systems show no messages. */
export function mayWriteTo<M extends Pick<Member, 'isSelf' | 'isHost' | 'mem_device_type'>>(
  writer: Writer,
  member: M,
): boolean {
  const chosen = { [MemType.meeting]: member };
  const host = member.isHost ? member : undefined;
  const { receiver } = chatTarget({ ...writer, room: MemType.meeting, chosen, host });
  return receiver === member && !member.isSelf && member.mem_device_type === DeviceType.application;
}
