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
/** The arguments with which the host app shows a card, or `undefined` to hide it. */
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
  GroupEnd: () => (cards.moveToMain.secondsLeft.value === undefined ? undefined : []),
  GroupMove() {
    const group = cards.groupMove.value;
    return group && [{ name: group.name ?? '', uuid: group.uuid ?? '' }];
  },
  GroupInvite: () => (cards.groupInvite.value ? [cards.groupInvite.value] : undefined),
  GroupBroadCast: () => (cards.broadcast.value ? [cards.broadcast.value] : undefined),
});

/**
 * Set if the host app can't show the cards over the whiteboard. Then the whiteboard's page shows the cards of this
 * room.
 */
export const boardCardsController = signal<InRoomController | undefined>(undefined);

/** Whether the host app knows that the whiteboard is open, so that it can show cards over it. */
export const hostAppShowsBoard = signal(false);

/**
 * Lets the host app show the cards while the whiteboard covers the room. The host app is notified when a card appears,
 * changes or disappears, and calls the methods below when the user presses a card.
 */
export function showCardsInHostApp(controller: InRoomController) {
  const { cards, press, abortSignal } = controller;
  boardCardsController.value = undefined;
  const isCovered = computed(
    () => hostAppShowsBoard.value && navigation.current.value === '/ShareWhiteboardPage',
  );
  /** Set while a card is hidden at the host app's request, so that the host app isn't told to hide it again. */
  let isHiddenByHostApp = false;
  const hideSilently = (hide: () => void) => {
    isHiddenByHostApp = true;
    hide();
    isHiddenByHostApp = false;
  };
  const showCardsOnBoard = () => {
    boardCardsController.value = controller;
  };

  function showCard<Name extends CardName>(name: Name, state: () => Card<Name>) {
    const card = computed(state);
    const hide: `hide${CardName}` = `hide${name}`;
    const stop = effect(() => {
      if (!isCovered.value) return;
      const shown = boardCardsController.value ? undefined : card.value;
      if (isHiddenByHostApp) return;
      if (shown) application.call(`show${name}`, ...shown).catch(showCardsOnBoard);
      else application.tell(hide);
    });
    onAbort(abortSignal, stop);
  }
  const states = cardsOf(controller);
  for (const name of Object.keys(states) as CardName[]) showCard(name, states[name]);

  methodChannelManager.handle(
    {
      agreeAllWaitingRoom: () => agreeAllWaitingRoom(controller),
      gotoWaitingRoom: press(() => gotoWaitingRoom(controller)),
      gotoHand: press(() => gotoHand(controller)),
      gotoChat: press(() => gotoCardChat(controller)),
      joinGroup: (joins: boolean) => (joins ? cards.gotoGroup() : hideSilently(() => cards.postponeGroup())),
      gotoMainMeeting: () => cards.gotoMainMeeting(),
      gotoMoveGroup: (group) =>
        cards.groupMove.value && cards.gotoGroup({ ...cards.groupMove.value, ...group }),
      hostJoinGroup: () => {
        // otherwise the card would cover the choice of a group
        application.tell('hideGroupInvite');
        return hostJoinGroup(controller);
      },
      hostNeglectGroup: () => controller.meeting.groups.clearHostInvitations(),
      closeGroupBroadcast: () => hideSilently(() => cards.hideBroadcast()),
    },
    abortSignal,
  );
}
