import type { Signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { SharePrivilege } from '../../../api/records/meeting';
import { type ArgsOf, navigation } from '../../../core/navigation';
import { aMeeting } from '../../../meeting/testing';
import * as alerts from '../../../ui/overlays/alerts';
import * as notice from '../../../ui/overlays/notice';
import type { InRoomController } from '../room/InRoomController';
import { gotoShare } from './gotoShare';

test('a member without the right to share can stop their own share and leave others, but not start one', async () => {
  const showAlert = vi.spyOn(alerts, 'showAlert').mockResolvedValue(true);
  const showNotice = vi.spyOn(notice, 'showNotice').mockResolvedValue();
  const meeting = aMeeting();
  meeting.changeSettings({ share_priviledge_type: SharePrivilege.onlyHost });
  const { own } = meeting.roomClient.engine;
  const screen = own.cscreen as Signal<unknown>;
  screen.value = { appData: { mediaStatus: { share_type: 2 } } };
  vi.spyOn(own, 'stopShare').mockImplementation(async () => {
    screen.value = undefined;
    return { ok: true, value: undefined };
  });
  const controller = { meeting, abortSignal: meeting.signal } as InRoomController;
  await gotoShare(controller);
  expect(meeting.share.shareState.value).toBe('none');
  expect(showNotice).not.toHaveBeenCalled();
  await gotoShare(controller);
  expect(showNotice).toHaveBeenCalledWith('当前会议无法共享', 'fail');
  expect(showAlert).toHaveBeenCalledTimes(1);

  meeting.members.add([{ memid: 'li', share_status: 1 }]);
  const open = vi.spyOn(navigation, 'open').mockResolvedValue('quitShare');
  const quitShare = vi.fn();
  await gotoShare({
    ...controller,
    sharePeer: meeting.share.sharePeer,
    quitShare,
  } as unknown as InRoomController);
  expect(quitShare).toHaveBeenCalledTimes(1);
  const [route, { shareState }] = open.mock.lastCall as [string, ArgsOf<'/MeetingShareAlert'>];
  expect([route, shareState.value]).toEqual(['/MeetingShareAlert', 'watched']);
  meeting.members.update([{ memid: 'li', share_status: 0 }]);
  expect(shareState.value).toBe('none');
});
