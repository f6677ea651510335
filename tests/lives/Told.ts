import type { PushMessage } from '../../service/World';
import { GroupState } from '../../src/api/records/meeting';
import { Role } from '../../src/api/records/member';
import type { Person } from './Person';

/** A message has to be on screen after `LATEST`. The other values are how long to check that, by the kind of message. */
const LATEST = 4000;
const WORDS = 120_000;
const BROADCASTS = 60_000;
const CALLS = 20_000;

interface Payload {
  chat_msgs?: { content?: { msg?: string }; sender?: string }[];
  draw_info?: string;
  uuid?: string;
}

/** The messages that the service has pushed to a user, and that therefore have to be on their screen. */
export class Told {
  #words: { text: string; sender: string; room?: string; at: number }[] = [];
  #broadcasts: { text: string; at: number }[] = [];
  #calls: { uuid: string; at: number }[] = [];
  /** The drawings that the service has pushed to this user. `linesSeen` are those that the application has received. */
  #lines: { text: string; at: number }[] = [];
  readonly linesSeen: string[] = [];

  hear({ event, payload, uuid: room }: PushMessage, { isInside, place, world }: Person) {
    const at = world.time.elapsed();
    const { chat_msgs = [], draw_info = '', uuid = '' } = payload as Payload;
    for (const { content, sender = '' } of chat_msgs) {
      const text = content?.msg ?? '';
      if (event === 'conf.chat_msg') this.#words.push({ text, sender, room, at });
      else if (place?.member.role !== Role.host) this.#broadcasts.push({ text, at });
    }
    if (event === 'request.host_join_group') this.#calls.push({ uuid, at });
    if (event === 'conf.whiteboard_change' && isInside) this.#lines.push({ text: draw_info, at });
  }

  /** Returns what should be on the user's screen, but isn't. */
  missed({ meeting, place, name, movedAt, world }: Person): string[] {
    const now = world.time.elapsed();
    const all: string[] = [];
    const stage = meeting?.stage.peek().name;
    if (!place || (stage !== 'inMeeting' && stage !== 'waitingRoom')) return all;
    const { groups, stay, selfMember, uuid: here } = meeting!;
    /** A message from before the last change of rooms may be gone. */
    const isDue = (at: number, longest: number) => at >= movedAt && now - at > LATEST && now - at < longest;
    const drawn = this.#lines.filter(({ at }) => isDue(at, WORDS)).map(({ text }) => text);
    const seen = this.linesSeen.filter((line) => drawn.includes(line));
    if (drawn.join() !== seen.join())
      all.push(`${name} sees ${seen.length} of ${drawn.length} lines, or in another order`);
    const shown = groups.broadcast.peek() ?? '';
    if (this.#broadcasts.some(({ text, at }) => isDue(at, BROADCASTS) && !shown.includes(text)))
      all.push(`${name} doesn't see the host's broadcast`);
    const calling = groups.groupInviteList.peek();
    const mayFollow = selfMember.isHost && groups.group.peek().state === GroupState.running;
    const isMissing = (uuid: string) =>
      uuid !== here && groups.getGroupInfo(uuid) && !calling.some((one) => one.uuid === uuid);
    if (mayFollow && this.#calls.some(({ uuid, at }) => isDue(at, CALLS) && isMissing(uuid)))
      all.push(`${name} doesn't see the invitation to a group`);
    const lists = [...stay.rooms].map(({ written }) => written.peek());
    const read = [...lists, stay.writtenAtTheDoor.peek()].flat();
    for (const { text, sender, at, room } of this.#words) {
      if (!isDue(at, WORDS) || room !== place.room.uuid) continue;
      const count = read.filter((one) => one.sender === sender && one.content?.msg === text).length;
      if (count !== 1) all.push(`${name} sees a chat message ${count} times`);
    }
    return all;
  }
}
