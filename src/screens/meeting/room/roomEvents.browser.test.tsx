import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test } from 'vitest';
import { Events } from '../../../core/Events';
import { Layers } from '../../../ui/overlays/Layers';
import type { InRoomController } from './InRoomController';
import { handleRoomEvents } from './roomEvents';

test('asks a user who joins early to wait, until the host joins', async () => {
  const hostMember = signal<object>();
  const meeting = {
    events: new Events(),
    members: { hostMember },
    groups: { isMainMeeting: signal(true), group: signal({}) },
    settings: signal({}),
    recording: { isNoticeOpen: signal(false) },
  };
  const move = { secondsLeft: signal(undefined) };
  const room = {
    meeting,
    cards: { moveToMain: move, moveToGroup: move, groupStart: signal() },
    abortSignal: new AbortController().signal,
  };
  render(<Layers />, document.body);
  handleRoomEvents(room as unknown as InRoomController);
  const isAsked = () => document.body.textContent?.includes('请等待主持人进入会议');
  await expect.poll(isAsked).toBe(true);
  hostMember.value = {};
  await expect.poll(isAsked).toBe(false);
  render(null, document.body);
});
