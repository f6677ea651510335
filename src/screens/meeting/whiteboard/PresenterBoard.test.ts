import { beforeEach, expect, test } from 'vitest';
import { memoryStore } from '../../../../tests/support/client';
import { AppConfig } from '../../../core/AppConfig';
import { clock } from '../../../core/clock';
import { navigation, Page } from '../../../core/navigation';
import { failed, ok } from '../../../core/result';
import { TestTime } from '../../../core/TestTime';
import { userDefault } from '../../../core/UserDefault';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { respond, success } from '../../../meeting/service.testing';
import { aMeeting } from '../../../meeting/testing';
import { hostAppShowsBoard } from '../room/cards/cardHandOver';
import { connectHostToolbar } from './hostToolbar';
import { PresenterBoard } from './PresenterBoard';

beforeEach(() => {
  userDefault.open(memoryStore());
  navigation.show('/room', () => null);
});

/** Opens a green board. `called` returns the calls to its page since the last time. */
function openBoard() {
  const meeting = aMeeting({ mem: { memid: 'me' } });
  meeting.members.add([{ memid: 'me' }]);
  const requests: boolean[] = [];
  Object.assign(meeting.share, {
    startImageSharing: async () => true,
    viewersEditAnnotation: async (isAllowed: boolean) => {
      requests.push(isAllowed);
      return requests.length === 1 ? failed({ result: '1', msg: '' }) : ok({ result: 0 });
    },
  });
  const board = new PresenterBoard(meeting, new Page('/ShareWhiteboardPage', '2'));
  const calls: string[] = [];
  board.page.call = (name, text) => {
    if (name !== 'frame') calls.push(`${name} ${text}`);
  };
  board.page.events.emit('ready');
  return { meeting, board, requests, called: () => calls.splice(0) };
}

test("sends each setting of the host app's toolbar to the page, and all of them after a reload", async () => {
  const { board, called } = openBoard();
  expect(called()).toEqual([
    'setPaintColor rgba(255,0,0,1)',
    'setDrawingTool pencil',
    'setOptions {"strokeWidth":2}',
    'setBackgroundColor #235A4A',
  ]);
  connectHostToolbar(board);
  expect(hostAppShowsBoard.value).toBe(true);
  for (const [method, value] of [
    ['toolStyleChange', 'rectFiller'],
    ['toolStyleChange', 'constructor'],
    ['penWidthChange', 5],
    ['penWidthChange', 6],
    ['penColorChange', 'color_blue'],
    ['penColorChange', 'color_blue'],
    ['bgColorChange', 'bg_color_black'],
    ['bgColorChange', 'black'],
    ['toolStyleChange', 'clear'],
  ])
    await methodChannelManager.platformCallHandler(String(method), value);
  expect(called()).toEqual([
    'setDrawingTool rect-filler',
    'setDrawingTool rect-filler',
    'setOptions {"strokeWidth":18}',
    'setOptions {"strokeWidth":18}',
    'setPaintColor rgba(82,150,255,1)',
    'setPaintColor rgba(82,150,255,1)',
    'setBackgroundColor #000000',
    'setBackgroundColor #000000',
    'clear undefined',
  ]);
  board.page.events.emit('ready');
  expect(called()).toEqual([
    'setPaintColor rgba(82,150,255,1)',
    'setDrawingTool rect-filler',
    'setOptions {"strokeWidth":18}',
    'setBackgroundColor #000000',
  ]);
  expect(board.toolType.value).toBe('rectFiller');
  board.opened.close();
  expect(hostAppShowsBoard.value).toBe(false);
});

test('shows its own toolbar if the host app has none', async () => {
  const { board } = openBoard();
  board.showsToolbar.value = false;
  connectHostToolbar(board);
  await expect.poll(() => board.showsToolbar.value).toBe(true);
  board.opened.close();
});

test('lets viewers draw only after the service has accepted that, and requests it for each new share', async () => {
  const { meeting, board, requests, called } = openBoard();
  const change = (values: object) => meeting.members.update([{ memid: 'me', ...values }]);
  const draw = () => meeting.events.emit('WhiteboardChange', '{}');
  called();

  void board.letViewersEdit(true);
  expect([requests, board.viewersCanEdit.value]).toEqual([[], true]);
  change({ share_status: 1 });
  await expect.poll(() => board.viewersCanEdit.value).toBe(false);
  draw();

  await board.letViewersEdit(true);
  expect(board.viewersCanEdit.value).toBe(true);
  draw();
  expect(called()).toEqual(['changeObject {}']);

  change({ share_status: 0, is_allow_whiteboard_change: 0 });
  change({ share_status: 1 });
  expect(requests).toEqual([true, true, true]);
});

test('if a viewer keeps reopening their board, sends them their drawings one at a time, and none after the share', async () => {
  AppConfig.api = 'http://localhost';
  const time = new TestTime();
  const { meeting, board, called } = openBoard();
  meeting.members.update([{ memid: 'me', is_allow_whiteboard_change: 1 }]);
  called();
  respond({});
  const reopens = async () => {
    for (let times = 0; times < 50; times++) {
      meeting.events.emit('WhiteboardChange', JSON.stringify({ operation: 'opened', memid: 'B' }));
      await time.advance(0);
    }
    return called().length;
  };
  expect(await reopens()).toBe(1);
  for (let drawing = 0; drawing < 3; drawing++)
    board.page.events.emit('message', JSON.stringify({ operation: 'modified', memid: 'B', object: [] }));
  await time.advance(10_000);
  expect(await reopens()).toBe(0);
  respond({ '/whiteboard_change': success() });
  await time.advance(10_000);
  expect(called().length).toBe(1);

  respond({});
  board.page.events.emit('message', JSON.stringify({ operation: 'modified', memid: 'B', object: [] }));
  await time.advance(0);
  board.opened.close();
  let sent = 0;
  respond({ '/whiteboard_change': () => void sent++ });
  await time.advance(60_000);
  expect(sent).toBe(0);
  clock.use();
});
