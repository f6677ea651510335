import { expect, test } from 'vitest';
import { failed, ok } from '../../../core/result';
import { aMeeting } from '../../../meeting/testing';
import type { InRoomController } from '../room/InRoomController';
import { ViewerBoard } from './ViewerBoard';

test('if the service rejects drawings, removes them when the user pauses, and shows one notice', async () => {
  const meeting = aMeeting();
  const told: string[] = [];
  meeting.events.on('notice', ({ text }) => told.push(text));
  let isRejected = true;
  meeting.share.spectatorEditorAnnotation = async () =>
    isRejected ? failed({ result: '1', msg: '没有权限' }) : ok(undefined as never);
  const sharer = { memid: 'li' } as never;
  const board = new ViewerBoard({ meeting } as InRoomController, sharer, new AbortController().signal);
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
