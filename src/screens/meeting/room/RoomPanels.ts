import type { MeetGroupInfo } from '../../../api/records/meeting';
import { SharePrivilege } from '../../../api/records/meeting';
import { clock } from '../../../core/clock';
import { atEnd } from '../../../core/lifetime';
import { navigation, type Page } from '../../../core/navigation';
import { systemInfoModel } from '../../../core/SystemTool';
import { isPad } from '../../../core/screen';
import { allowOrientation } from '../../../platform/orientation';
import { showAlert } from '../../../ui/above/alerts';
import { whileBusy } from '../../../ui/above/busy';
import { showNotice } from '../../../ui/above/notice';
import { copyText } from '../../../ui/web/written';
import type { ShareViewState } from '../share/routes';
import type { InRoomController } from './InRoomController';

const SLOW_WHITEBOARD = 25;

type ResultOf<Name extends string> = Awaited<Page<Name>['result']>;
/** What follows from each result. */
type Follow<Name extends string> = { [Result in ResultOf<Name> & string]: () => unknown };

/** A phone shows the room as people hold it, and everything else upright. */
function mayTurn(landscape: boolean) {
  if (!isPad.value) allowOrientation({ landscape, portrait: true });
}

/** What opens from the room, and what follows from its results. A panel that answers nothing changes nothing. */
export class RoomPanels {
  constructor(private readonly room: InRoomController) {
    mayTurn(true);
    atEnd(room.life, () => mayTurn(false));
  }

  get #meeting() {
    return this.room.meeting;
  }

  /** Opens a panel by its route; a phone shows it upright. */
  async open<Name extends string>(name: Name, args?: Page<Name>['args']): Promise<ResultOf<Name>> {
    mayTurn(false);
    const result = await navigation.openForHost(name, args);
    if (!this.room.life.aborted) mayTurn(true);
    return result as ResultOf<Name>;
  }

  /** Opens a panel and does what its result names. */
  async #choose<Name extends string>(name: Name, follow: Follow<Name>, args?: Page<Name>['args']) {
    const result = await this.open(name, args);
    if (typeof result === 'string') await (follow as Record<string, () => unknown>)[result]?.();
  }

  gotoMember = (args?: { switchIndex: number }) => this.open('/MeetingMember', args);
  gotoChat = (args?: { switchIndex: number }) => this.open('/MeetingChat', args);

  gotoWaitingRoom() {
    this.room.cards.hideWaiting();
    return this.gotoMember();
  }

  agreeAllWaitingRoom() {
    this.room.cards.hideWaiting();
    return this.#meeting.operations.agreeAllWaitingRoom();
  }

  gotoHand() {
    this.room.cards.hideHands();
    return this.gotoMember({ switchIndex: 1 });
  }

  /** To the room in which the message on the card was written. */
  gotoCardChat = () =>
    this.gotoChat(this.room.cards.chat.value?.fromWaitingRoom ? { switchIndex: 1 } : undefined);

  gotoMeetingInfo = () =>
    this.#choose('/MeetingInfoContent', { statistics: () => this.open('/MeetingStatisticsContent') });

  gotoEndMeet() {
    return this.#choose('/EndMeeting', {
      leaveMeeting: () => this.#meeting.leaveMeeting(),
      endingMeeting: () => this.#end(),
      stopBo: () => this.#end(),
      leaveBO: () => this.#leaveGroup(),
    });
  }

  /** Ends the main meeting with all its groups. */
  async #end() {
    if (!this.room.selfIsHost.value) return showNotice('您无权结束会议', 'fail');
    const outcome = await this.#meeting.endMeeting();
    if (!outcome.ok) await showNotice(`结束会议失败，${outcome.error.msg},${outcome.error.result}`, 'fail');
  }

  async #leaveGroup() {
    const { selfMember, groups } = this.#meeting;
    const { memid, group_uuid } = selfMember;
    if (this.room.selfIsHost.value) void groups.moveMeetingGroupMembers([memid], { from: group_uuid });
    await this.#meeting.backMainMeeting();
  }

  /** What the sheets are told of the share. */
  get #shareState(): ShareViewState {
    const { shareState } = this.#meeting.share;
    if (shareState.value === 'none') return '0';
    if (shareState.value !== 'remote') return '2';
    return this.room.sharePeer.value ? '1' : '3';
  }

  #mayShare(): boolean {
    const { share_priviledge_type } = this.#meeting.settings.value;
    const may = share_priviledge_type !== SharePrivilege.onlyHost || this.room.selfIsHost.value;
    if (!may) void showNotice('当前会议无法共享', 'fail');
    return may;
  }

  async gotoShare() {
    if (!this.#mayShare()) return;
    const { share } = this.#meeting;
    if (share.shareState.value === 'none') return this.#pushStartShare();
    if (share.shareState.value === 'remote') return this.#gotoShareAlert();
    const stop = { title: '是否停止共享？', confirm: '停止', cancel: '取消' };
    if (await showAlert(stop, this.room.life)) await share.stopSharing();
  }

  #gotoShareAlert() {
    const { share } = this.#meeting;
    return this.#choose(
      '/MeetingShareAlert',
      {
        startShare: () => this.#pushStartShare(),
        stopShare: () => share.stopSharing(),
        quitShare: () => this.room.quitShare(),
        goBackShare: () => this.room.goBackShare() || showNotice('共享已结束', 'fail'),
      },
      { shareState: this.#shareState },
    );
  }

  async #pushStartShare() {
    const chosen = await this.open('/MeetingShartStart');
    if (chosen?.type === 'shareScreen' && this.#mayShare()) {
      await this.#meeting.share.startScreenSharing(() => this.#mayTakeOver());
    }
    if (chosen?.type === 'shareWhiteboard' && this.#mayShare()) await this.#shareWhiteboard();
  }

  async #mayTakeOver() {
    const question = {
      title: '有人正在共享',
      content: '若继续共享，将中断别人的共享并开始您的共享',
      confirm: '继续共享',
      cancel: '取消',
    };
    return (await showAlert(question, this.room.life)) === true;
  }

  async #shareWhiteboard() {
    const color = await this.open('/MeetingShareWhiteBoard');
    if (typeof color !== 'string') return;
    if (Number(systemInfoModel.value?.cosversion) <= SLOW_WHITEBOARD) {
      const title = '推荐您使用Android 8.0及以上系统的设备打开白板功能，否则会出现卡顿、延迟等现象';
      await showAlert({ title, confirm: '确定' }, this.room.life);
    }
    if (await clock.sleep(500, this.room.life)) void navigation.openForHost('/ShareWhiteboardPage', color);
  }

  gotoMore() {
    const { operations } = this.#meeting;
    return this.#choose(
      '/MeetingHomeMoreSet',
      {
        gotoSet: () => this.open('/MeetingSet'),
        selfHandDown: () => operations.memberHandleUp(false),
        gotoChat: () => this.gotoChat(),
        gotoInvite: () => this.#pushInviteAlert(),
        gotoMeetingLayout: () => this.#gotoMeetingLayout(),
        gotoCreateCountDown: () => this.gotoCountDown(),
        startRecord: () => operations.cloudRecordStart(),
        finishRecord: () => operations.cloudRecordStop(),
        pauseRecord: () => operations.cloudRecordPause(),
        continueRecord: () => operations.cloudRecordContinue(),
        GoToCreateGroup: () => this.#pushCreateGroup(),
        gotoGroup: () => this.pushGroup(),
      },
      { isCountDown: this.room.countDown.state.value ? '1' : '0' },
    );
  }

  async #gotoMeetingLayout() {
    const { pageSize, autoPageInterval, autoPageTurn, currentPage } = this.room.gallery;
    const layout = {
      layoutType: String(pageSize.value),
      pollTime: String(autoPageInterval.value),
      polling: autoPageTurn.value ? '1' : '0',
    };
    const chosen = await this.open('/MeetingLayout', layout);
    if (!chosen) return;
    const tiles = Number(chosen.layoutType);
    if (tiles !== pageSize.value) currentPage.value = 1;
    pageSize.value = tiles;
    autoPageTurn.value = chosen.polling === '1';
    if (autoPageTurn.value) autoPageInterval.value = Number(chosen.pollTime);
  }

  /** Handles the speaking count-down that runs, or sets up a new one. */
  async gotoCountDown() {
    const { countDown } = this.room;
    const now = countDown.state.value;
    if (!now) return this.#choose('/CreateCountDown', { startCountDown: () => countDown.start() });
    const state = String(Number(now.isPaused) + 2 * Number(now.isOver));
    return this.#choose(
      '/MeetingCountDown',
      {
        continueCountDown: () => countDown.resume(),
        pauseCountDown: () => countDown.pause(),
        finishCountDown: () => countDown.finish(),
      },
      { state, timeOutCount: now.isOver ? String(now.seconds) : '0' },
    );
  }

  #pushInviteAlert() {
    return this.#choose('/MeetinginviteAlert', {
      phoneInvite: async () => {
        if ((await this.open('/DialInvite')) === 1) await showNotice('邀请成功', 'complete');
      },
      copyInvite: () => this.#copyInvite(),
      contactInvite: () => this.open('/contactSelect'),
    });
  }

  async #copyInvite() {
    const { share_text } = this.#meeting.meetingInfo.value;
    if (share_text) await copyText(this.#meeting.selfMember.username + share_text);
    else await showNotice('复制失败', 'fail');
  }

  pushGroup = () => this.open('/MeetingGroup');

  async #pushCreateGroup() {
    if ((await this.open('/CreateGroup')) === 1) await this.pushGroup();
  }

  /** Members may choose their group themselves, and this one has none yet. */
  async selectGroup() {
    const list = this.#meeting.groups.group.value?.group_list_info ?? [];
    const group = await this.#chooseGroup(list, false);
    if (group && (await this.#moveTo(group))) await showNotice('操作成功', 'complete');
  }

  /** The host follows an invitation; the service answers by sending the host there. */
  async hostJoinGroup() {
    this.room.cards.hideInvite();
    const inviting = this.#meeting.groups.groupInviteList.value;
    const group = inviting.length > 1 ? await this.#chooseGroup(inviting, true) : inviting[0];
    if (group) await this.#moveTo(group);
  }

  #chooseGroup(groups: readonly MeetGroupInfo[], invited: boolean) {
    return this.open('/JoinSelectGroup', { groups, invited }) as Promise<MeetGroupInfo | undefined>;
  }

  async #moveTo({ uuid }: MeetGroupInfo): Promise<boolean> {
    const { groups, selfMember } = this.#meeting;
    const from = selfMember.group_uuid || undefined;
    const outcome = await whileBusy(groups.moveMeetingGroupMembers([selfMember.memid], { from, to: uuid }));
    if (!outcome.ok) void showNotice(outcome.error.msg, 'fail');
    return outcome.ok;
  }
}
