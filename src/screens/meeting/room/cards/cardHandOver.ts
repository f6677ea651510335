import { computed, effect, signal } from '@preact/signals';
import { onAbort } from '../../../../core/abortSignals';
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
  GroupEnd: () => (cards.toMain.secondsLeft.value === undefined ? undefined : []),
  GroupMove() {
    const group = cards.groupMove.value;
    return group && [{ name: group.name ?? '', uuid: group.uuid ?? '' }];
  },
  GroupInvite: () => (cards.groupInvite.value ? [cards.groupInvite.value] : undefined),
  GroupBroadCast: () => (cards.broadcast.value ? [cards.broadcast.value] : undefined),
});

/** The room whose cards the whiteboard shows itself, because the host application has refused to. */
export const withoutHostApp = signal<InRoomController | undefined>(undefined);

/** The host application has learnt of the whiteboard over which it is to show the cards. */
export const hostAppShowsBoard = signal(false);

/**
 * While the whiteboard covers the room, the host application shows the cards: it learns of each as it comes, changes
 * and goes, and calls what people press on them.
 */
export function handOverCards(controller: InRoomController) {
  const { cards, press, abortSignal } = controller;
  withoutHostApp.value = undefined;
  const isCovered = computed(
    () => hostAppShowsBoard.value && navigation.current.value === '/ShareWhiteboardPage',
  );
  /** The host has hidden a card itself. */
  let isKnown = false;
  const hideKnown = (hide: () => void) => {
    isKnown = true;
    hide();
    isKnown = false;
  };
  const takeBack = () => {
    withoutHostApp.value = controller;
  };

  function handOver<Name extends CardName>(name: Name, state: () => Card<Name>) {
    const card = computed(state);
    const hide: `hide${CardName}` = `hide${name}`;
    const stop = effect(() => {
      if (!isCovered.value) return;
      const shown = withoutHostApp.value ? undefined : card.value;
      if (isKnown) return;
      if (shown) application.call(`show${name}`, ...shown).catch(takeBack);
      else application.tell(hide);
    });
    onAbort(abortSignal, stop);
  }
  const states = cardsOf(controller);
  for (const name of Object.keys(states) as CardName[]) handOver(name, states[name]);

  methodChannelManager.handle(
    {
      agreeAllWaitingRoom: () => agreeAllWaitingRoom(controller),
      gotoWaitingRoom: press(() => gotoWaitingRoom(controller)),
      gotoHand: press(() => gotoHand(controller)),
      gotoChat: press(() => gotoCardChat(controller)),
      joinGroup: (joins: boolean) => (joins ? cards.gotoGroup() : hideKnown(() => cards.postponeGroup())),
      gotoMainMeeting: () => cards.gotoMainMeeting(),
      gotoMoveGroup: (group) =>
        cards.groupMove.value && cards.gotoGroup({ ...cards.groupMove.value, ...group }),
      hostJoinGroup: () => {
        // it would lie over the choice of a group
        application.tell('hideGroupInvite');
        return hostJoinGroup(controller);
      },
      hostNeglectGroup: () => controller.meeting.groups.clearHostInvitations(),
      closeGroupBroadcast: () => hideKnown(() => cards.hideBroadcast()),
    },
    abortSignal,
  );
}
