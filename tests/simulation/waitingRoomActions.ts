import { MemType } from '../../src/api/records/member';
import type { Action } from './actions';

/** What hosts and co-hosts do with the members in the waiting room, if there are any. */
export const waitingRoomActions: Record<string, Action> = {
  admitAll: {
    weight: 6,
    do({ operations }) {
      void operations.agreeAllWaitingRoom();
      return 'admits all from the waiting room';
    },
  },
  admitOne: {
    weight: 4,
    do({ operations, waitingRoom }, _, random) {
      const member = random.pick(waitingRoom.waitingMembers.peek());
      void operations.agreeWaitingRoom(member);
      return `admits ${member.username}`;
    },
  },
  remove: {
    weight: 1,
    do({ operations, waitingRoom }, _, random) {
      const { memid, username } = random.pick(waitingRoom.waitingMembers.peek());
      void operations.removeMember({ memid, mem_type: MemType.waiting }, true);
      return `removes ${username} from the waiting room`;
    },
  },
  write: {
    weight: 4,
    do({ chat, waitingRoom }, { name }, random) {
      const member = random.pick(waitingRoom.waitingMembers.peek());
      const receiver = random.below(2) ? { ...member, mem_type: MemType.waiting } : undefined;
      const text = `${name} to the waiting room ${random.below(1_000_000)}`;
      void chat.sendChatMessage(text, MemType.waiting, receiver);
      return `writes to ${receiver?.username ?? 'all'} in the waiting room`;
    },
  },
};
