import { afterEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { failed, ok } from '../../../core/result';
import { TestTime } from '../../../core/TestTime';
import { aMeeting } from '../../../meeting/testing';
import type { InRoomController } from '../room/InRoomController';
import { ViewerBoard } from './ViewerBoard';

afterEach(() => clock.use());

/** Creates the board of a viewer over the share of another member. */
const openBoard = (meeting = aMeeting()) =>
  new ViewerBoard({ meeting } as InRoomController, { memid: 'li' } as never, new AbortController().signal);

test('reloads the page if it has not loaded, but not if it was only slow', async () => {
  const time = new TestTime();
  const { page } = openBoard();
  const reloadsWith = async (later: 'failed' | 'ready') => {
    page.events.emit('failed');
    page.state.value = later;
    await time.advance(10_000);
    return page.frameKey.value;
  };
  expect(await reloadsWith('failed')).toBe(1);
  expect(await reloadsWith('ready')).toBe(1);
});

test('if the service rejects drawings, removes them when the user pauses, and shows one notice', async () => {
  const meeting = aMeeting();
  const told: string[] = [];
  meeting.events.on('notice', ({ text }) => told.push(text));
  let isRejected = true;
  meeting.share.spectatorEditorAnnotation = async () =>
    isRejected ? failed({ result: '1', msg: '没有权限' }) : ok(undefined as never);
  const board = openBoard(meeting);
  const tell = async (...operations: string[]) => {
    for (const operation of operations) board.page.events.emit('message', JSON.stringify({ operation }));
    await new Promise((done) => setTimeout(done));
    return [board.page.frameKey.value, told.length];
  };
  board.page.state.value = 'ready';
  expect(await tell('added', 'removed', 'added')).toEqual([1, 1]);
  expect(await tell('opened')).toEqual([1, 1]);
  board.page.state.value = 'ready';
  board.page.isIdle.value = false;
  expect(await tell('added', 'added')).toEqual([1, 1]);
  board.page.isIdle.value = true;
  expect(await tell()).toEqual([2, 2]);
  board.page.state.value = 'ready';
  isRejected = false;
  expect(await tell('added')).toEqual([2, 2]);
});
