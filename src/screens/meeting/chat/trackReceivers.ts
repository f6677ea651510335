import { computed, effect, untracked } from '@preact/signals';
import { DeviceType, MemType } from '../../../api/records/member';
import { onAbort } from '../../../core/abortSignals';
import type { Meeting } from '../../../meeting/Meeting';
import { Member } from '../../../meeting/Member';
import type { ChatRoom } from '../../../meeting/rules/chat';

/** Replaces a selected receiver who has several devices, if it isn't clear any more which one was selected. */
export class AmbiguousReceiver extends Member {}

/** The members who can receive messages in a chat. */
export const membersOf = ({ members, waitingRoom }: Meeting, room: ChatRoom): readonly Member[] =>
  room === MemType.waiting ? waitingRoom.waitingMembers.value : members.find([], (all) => all);

/** Whether `one` is a device of the same user that can show messages. Phones and room systems can't. */
export const isDeviceOf = ({ memid, userid }: Member, one: Member) =>
  one.memid === memid ||
  (userid !== '' && one.userid === userid && !one.isSelf && one.mem_device_type === DeviceType.application);

/**
 * Calls `change` when the selected receiver has rejoined, or when it isn't clear any more which device was selected. A
 * device that rejoins has a new `memid`, so it looks like another device of the same user. It counts as the selected
 * one only if the user had no other device in the room meanwhile.
 */
function trackReceiver(chosen: Member, roomMembers: () => readonly Member[], change: (to: Member) => void) {
  /** The `memid`s of the receiver's devices when the selected one was first seen in this room. */
  let known: readonly string[] | undefined;
  let previous: readonly string[] = [];
  return effect(() => {
    const members = roomMembers();
    untracked(() => {
      const devices = members.filter((one) => isDeviceOf(chosen, one));
      const memids = devices.map(({ memid }) => memid);
      const isHere = memids.includes(chosen.memid);
      if (isHere) known ??= memids;
      const added = memids.filter((memid) => !known?.includes(memid));
      const [first] = devices;
      const hasRejoined = known && !previous.length && added.length === 1 && memids.length === 1;
      previous = memids;
      if (!first || (isHere && !added.length)) return;
      const { memid, userid, username, role } = chosen;
      change(hasRejoined ? first : new AmbiguousReceiver({ memid, userid, username, role }));
    });
  });
}

/** Keeps the selected receivers up to date while members leave and rejoin, also while no chat is open. */
export function trackReceivers(meeting: Meeting, abortSignal: AbortSignal) {
  const { chat } = meeting;
  for (const room of [MemType.meeting, MemType.waiting] as const) {
    const chosen = computed(() => chat.selectedReceivers.value[room]);
    const stop = effect(() => {
      const receiver = chosen.value;
      if (!receiver || receiver instanceof AmbiguousReceiver) return undefined;
      const roomMembers = () => membersOf(meeting, room);
      return trackReceiver(receiver, roomMembers, (to) => chat.selectReceiver(room, to));
    });
    onAbort(abortSignal, stop);
  }
}
