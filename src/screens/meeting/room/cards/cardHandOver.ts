import { computed, effect, signal } from '@preact/signals';
import { atEnd } from '../../../../core/lifetime';
import { navigation } from '../../../../core/navigation';
import { application, type Given } from '../../../../host/channels';
import { methodChannelManager } from '../../../../host/MethodChannelManager';
import type { HostChannels, RoomCards } from '../../../../host/protocol';
import { gotoCardChat } from '../../chat/gotoChat';
import { hostJoinGroup } from '../../groups/gotoGroups';
import { agreeAllWaitingRoom, gotoHand, gotoWaitingRoom } from '../../members/gotoMembers';
import type { InRoomController } from '../InRoomController';

type CardName = keyof RoomCards extends infer Method
  ? Method extends `show${infer Name}`
    ? Name
    : never
  : never;
/** What the host is given to show a card, and nothing while there is none. */
type Card<Name extends CardName> = Given<HostChannels['application'][`show${Name}`]> | undefined;

const cardsOf = ({ cards }: InRoomController): { [Name in CardName]: () => Card<Name> } => ({
  Wait() {
    const waiting = cards.waiting.value;
    return waiting && [{ top: waiting.name, bottom: waiting.text }];
  },
  Chat() {
    const chat = cards.chat.value;
    return chat && [{ sendName: chat.sender, receiveName: chat.receiver, content: chat.text }];
  },
  Hand() {
    const count = cards.hands.value;
    return count === undefined
      ? undefined
      : [{ isNormalMember: !cards.isLeading.value, handCount: String(count) }];
  },
  GroupStart: () => (cards.groupStart.value ? [] : undefined),
  GroupEnd: () => (cards.toMain.left.value === undefined ? undefined : []),
  GroupMove() {
    const group = cards.groupMove.value;
    return group && [{ name: group.name ?? '', uuid: group.uuid ?? '' }];
  },
  GroupInvite: () => (cards.groupInvite.value ? [cards.groupInvite.value] : undefined),
  GroupBroadCast: () => (cards.broadcast.value ? [cards.broadcast.value] : undefined),
});

/** The room whose cards the whiteboard shows itself, because the host application has refused to. */
export const withoutHost = signal<InRoomController | undefined>(undefined);

/** The host application has learnt of the whiteboard over which it is to show the cards. */
export const hostKnowsBoard = signal(false);

/**
 * While the whiteboard covers the room, the host application shows the cards: it learns of each as it comes, changes
 * and goes, and calls what people press on them.
 */
export function handOverCards(room: InRoomController) {
  const { cards, press, life } = room;
  withoutHost.value = undefined;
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
  const takeBack = () => {
    withoutHost.value = room;
  };

  function handOver<Name extends CardName>(name: Name, state: () => Card<Name>) {
    const card = computed(state);
    const hide: `hide${CardName}` = `hide${name}`;
    const stop = effect(() => {
      if (!isCovered.value) return;
      const shown = withoutHost.value ? undefined : card.value;
      if (isKnown) return;
      if (shown) application.call(`show${name}`, ...shown).catch(takeBack);
      else application.tell(hide);
    });
    atEnd(life, stop);
  }
  const states = cardsOf(room);
  for (const name of Object.keys(states) as CardName[]) handOver(name, states[name]);

  methodChannelManager.handle(
    {
      agreeAllWaitingRoom: () => agreeAllWaitingRoom(room),
      gotoWaitingRoom: press(() => gotoWaitingRoom(room)),
      gotoHand: press(() => gotoHand(room)),
      gotoChat: press(() => gotoCardChat(room)),
      joinGroup: (joins: boolean) => (joins ? cards.gotoGroup() : hideKnown(() => cards.postponeGroup())),
      gotoMainMeeting: () => cards.gotoMainMeeting(),
      gotoMoveGroup: (group) =>
        cards.groupMove.value && cards.gotoGroup({ ...cards.groupMove.value, ...group }),
      hostJoinGroup: () => {
        // it would lie over the choice of a group
        application.tell('hideGroupInvite');
        return hostJoinGroup(room);
      },
      hostNeglectGroup: () => room.meeting.groups.ignoreCalls(),
      closeGroupBroadcast: () => hideKnown(() => cards.hideBroadcast()),
    },
    life,
  );
}
