import type { PushMessage } from '../../service/Store';
import { GroupState } from '../../src/api/records/meeting';
import { Role } from '../../src/api/records/member';
import type { SimulatedUser } from './SimulatedUser';

/**
 * A message has to be on screen after `DISPLAY_TIMEOUT_MS`. The other values are how long to check that, by the kind of
 * message.
 */
const DISPLAY_TIMEOUT_MS = 4000;
const CHAT_CHECK_MS = 120_000;
const BROADCAST_CHECK_MS = 60_000;
const INVITATION_CHECK_MS = 20_000;

interface Payload {
  chat_msgs?: { content?: { msg?: string }; sender?: string }[];
  draw_info?: string;
  uuid?: string;
}

/** The messages that the service has pushed to a user, and that therefore have to be on their screen. */
export class ExpectedMessages {
  #chatMessages: { text: string; sender: string; room?: string; at: number }[] = [];
  #broadcasts: { text: string; at: number }[] = [];
  #invitations: { uuid: string; at: number }[] = [];
  /**
   * The drawings that the service has pushed to this user. `receivedDrawings` are those that the application has
   * received.
   */
  #drawings: { text: string; at: number }[] = [];
  readonly receivedDrawings: string[] = [];

  add({ event, payload, uuid: room }: PushMessage, { isInMeeting, place, simulation }: SimulatedUser) {
    const at = simulation.time.elapsed();
    const { chat_msgs = [], draw_info = '', uuid = '' } = payload as Payload;
    for (const { content, sender = '' } of chat_msgs) {
      const text = content?.msg ?? '';
      if (event === 'conf.chat_msg') this.#chatMessages.push({ text, sender, room, at });
      else if (place?.member.role !== Role.host) this.#broadcasts.push({ text, at });
    }
    if (event === 'request.host_join_group') this.#invitations.push({ uuid, at });
    if (event === 'conf.whiteboard_change' && isInMeeting) this.#drawings.push({ text: draw_info, at });
  }

  /** Returns what should be on the user's screen, but isn't. */
  findMissing({ meeting, place, name, movedAt, simulation }: SimulatedUser): string[] {
    const now = simulation.time.elapsed();
    const all: string[] = [];
    const stage = meeting?.stage.peek().name;
    if (!place || (stage !== 'inMeeting' && stage !== 'waitingRoom')) return all;
    const { groups, meetingSession, selfMember, uuid: here } = meeting!;
    // messages from before the last change of rooms may be gone
    const isDue = (at: number, checkMs: number) =>
      at >= movedAt && now - at > DISPLAY_TIMEOUT_MS && now - at < checkMs;
    const drawn = this.#drawings.filter(({ at }) => isDue(at, CHAT_CHECK_MS)).map(({ text }) => text);
    const seen = this.receivedDrawings.filter((line) => drawn.includes(line));
    if (drawn.join() !== seen.join())
      all.push(`${name} sees ${seen.length} of ${drawn.length} drawings, or in another order`);
    const shown = groups.broadcast.peek() ?? '';
    if (this.#broadcasts.some(({ text, at }) => isDue(at, BROADCAST_CHECK_MS) && !shown.includes(text)))
      all.push(`${name} doesn't see the host's broadcast`);
    const inviting = groups.groupInviteList.peek();
    const mayJoinGroups = selfMember.isHost && groups.group.peek().state === GroupState.running;
    const isMissing = (uuid: string) =>
      uuid !== here && groups.getGroupInfo(uuid) && !inviting.some((one) => one.uuid === uuid);
    if (
      mayJoinGroups &&
      this.#invitations.some(({ uuid, at }) => isDue(at, INVITATION_CHECK_MS) && isMissing(uuid))
    )
      all.push(`${name} doesn't see the invitation to a group`);
    const lists = [...meetingSession.roomStates].map(({ messages }) => messages.peek());
    const read = [...lists, meetingSession.waitingRoomMessages.peek()].flat();
    for (const { text, sender, at, room } of this.#chatMessages) {
      if (!isDue(at, CHAT_CHECK_MS) || room !== place.room.uuid) continue;
      const count = read.filter((one) => one.sender === sender && one.content?.msg === text).length;
      if (count !== 1) all.push(`${name} sees a chat message ${count} times`);
    }
    return all;
  }
}
