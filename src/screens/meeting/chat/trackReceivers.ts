import { computed, effect, untracked } from '@preact/signals';
import { DeviceType, MemType } from '../../../api/records/member';
import { onAbort } from '../../../core/abortSignals';
import type { Meeting } from '../../../meeting/Meeting';
import { Member } from '../../../meeting/Member';
import type { ChatRoom } from '../../../meeting/rules/chat';

/** Somebody who was chosen, and of whom it isn't clear any more on which of their devices. */
export class OnSeveralDevices extends Member {}

/** Who is on the other side of a chat. */
export const membersOf = ({ members, waitingRoom }: Meeting, room: ChatRoom): readonly Member[] =>
  room === MemType.waiting ? waitingRoom.waitingMembers.value : members.find([], (all) => all);

/** Phones and room systems show no messages. */
export const isDeviceOf = ({ memid, userid }: Member, one: Member) =>
  one.memid === memid ||
  (userid !== '' && one.userid === userid && !one.isSelf && one.mem_device_type === DeviceType.application);

/**
 * Follows somebody who was chosen while their devices come and go. Who has left and come in again has another `memid`, and
 * so has a second device of theirs: it is they for sure only if none was there meanwhile.
 */
function follow(chosen: Member, here: () => readonly Member[], change: (to: Member) => void) {
  /** Their devices when the chosen one was first seen in this room. */
  let known: readonly string[] | undefined;
  let before: readonly string[] = [];
  return effect(() => {
    const members = here();
    untracked(() => {
      const devices = members.filter((one) => isDeviceOf(chosen, one));
      const memids = devices.map(({ memid }) => memid);
      const isHere = memids.includes(chosen.memid);
      if (isHere) known ??= memids;
      const came = memids.filter((memid) => !known?.includes(memid));
      const [first] = devices;
      const isBack = known && !before.length && came.length === 1 && memids.length === 1;
      before = memids;
      if (!first || (isHere && !came.length)) return;
      const { memid, userid, username, role } = chosen;
      change(isBack ? first : new OnSeveralDevices({ memid, userid, username, role }));
    });
  });
}

/** Keeps to whoever was chosen in the chats of a meeting, also while no chat is open. */
export function trackReceivers(meeting: Meeting, abortSignal: AbortSignal) {
  const { chat } = meeting;
  for (const room of [MemType.meeting, MemType.waiting] as const) {
    const chosen = computed(() => chat.selectedReceivers.value[room]);
    const stop = effect(() => {
      const receiver = chosen.value;
      if (!receiver || receiver instanceof OnSeveralDevices) return undefined;
      const here = () => membersOf(meeting, room);
      return follow(receiver, here, (to) => {
        chat.selectedReceivers.value = { ...chat.selectedReceivers.value, [room]: to };
      });
    });
    onAbort(abortSignal, stop);
  }
}
