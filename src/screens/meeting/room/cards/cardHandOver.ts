import { computed, effect, signal } from '@preact/signals';
import type { MeetGroupInfo } from '../../../../api/records/meeting';
import { atEnd } from '../../../../core/lifetime';
import { navigation } from '../../../../core/navigation';
import { application } from '../../../../host/channels';
import { methodChannelManager } from '../../../../host/MethodChannelManager';
import { gotoCardChat } from '../../chat/gotoChat';
import { hostJoinGroup } from '../../groups/gotoGroups';
import { agreeAllWaitingRoom, gotoHand, gotoWaitingRoom } from '../../members/gotoMembers';
import type { InRoomController } from '../InRoomController';

/** Nothing while a card is hidden; `true` when it says the same to everybody. */
const cardsOf = ({ cards }: InRoomController): Record<string, () => unknown> => ({
  Wait: () => cards.waiting.value && { top: cards.waiting.value.name, bottom: cards.waiting.value.text },
  Chat: () => {
    const chat = cards.chat.value;
    return chat && { sendName: chat.sender, receiveName: chat.receiver, content: chat.text };
  },
  Hand: () =>
    cards.hands.value !== undefined && {
      isNormalMember: !cards.isLeading.value,
      handCount: String(cards.hands.value),
    },
  GroupStart: () => cards.groupStart.value !== undefined,
  GroupEnd: () => cards.toMain.left.value !== undefined,
  GroupMove: () => cards.groupMove.value,
  GroupInvite: () => cards.groupInvite.value,
  GroupBroadCast: () => cards.broadcast.value,
});

/** The room whose cards the whiteboard shows itself, because there is no host application. */
export const withoutHost = signal<InRoomController | undefined>(undefined);

/** The host application has learnt of the whiteboard over which it is to show the cards. */
export const hostKnowsBoard = signal(false);

/**
 * While the whiteboard covers the room, the host application shows the cards: it learns of each as it comes, changes
 * and goes, and calls what people press on them.
 */
export function handOverCards(room: InRoomController) {
  const { cards, press, life } = room;
  withoutHost.value = application.answers('showWait') ? undefined : room;
  const isCovered = computed(
    () => hostKnowsBoard.value && navigation.current.value === '/ShareWhiteboardPage',
  );
  /** The host has hidden a card itself. */
  let isKnown = false;
  const hideKnown = (hide: () => void) => {
    isKnown = true;
    hide();
    isKnown = false;
  };

  for (const [name, state] of Object.entries(cardsOf(room))) {
    const card = computed(state);
    const stop = effect(() => {
      if (!isCovered.value) return;
      const shown = card.value;
      if (isKnown) return;
      const [method, args] = shown ? [`show${name}`, shown === true ? undefined : shown] : [`hide${name}`];
      application.tell(method as 'showWait', args as never);
    });
    atEnd(life, stop);
  }

  methodChannelManager.handle(
    {
      agreeAllWaitingRoom: () => agreeAllWaitingRoom(room),
      gotoWaitingRoom: press(() => gotoWaitingRoom(room)),
      gotoHand: press(() => gotoHand(room)),
      gotoChat: press(() => gotoCardChat(room)),
      joinGroup: (joins: boolean) => (joins ? cards.gotoGroup() : hideKnown(() => cards.postponeGroup())),
      gotoMainMeeting: () => cards.gotoMainMeeting(),
      gotoMoveGroup: ({ name, uuid }: MeetGroupInfo) =>
        cards.groupMove.value && cards.gotoGroup({ name, uuid }),
      hostJoinGroup: () => hostJoinGroup(room),
      hostNeglectGroup: () => cards.hideInvite(),
      closeGroupBroadcast: () => hideKnown(() => cards.hideBroadcast()),
    },
    life,
  );
}
