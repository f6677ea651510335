import { beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import * as answering from './answerCall';
import { acceptCall, showCall } from './incomingCalls';
import type { PushedInvitation } from './routes';

const name = '/InvitedJoinMeeting';
navigation.use([{ name, load: async () => ({ default: () => null }), isCall: true }]);

let time: TestTime;
beforeEach(() => {
  time = new TestTime();
  userDefault.open(memoryStore());
  userDefault.loginState.value = true;
  const home = navigation.show('/home', () => null);
  return async () => {
    for (const page of navigation.pages.value) if (page !== home) page.close();
    await time.advance(3000);
  };
});

const callPages = () => navigation.pages.value.filter((page) => page.name === name);
const shown = () => callPages().map(({ args }) => (args as PushedInvitation).confid);
const call = (confid: string) => showCall({ confid });

test('a call replaces the previous one, but not within 3 s after another one has disappeared', async () => {
  for (const confid of ['1', '2', '3', '4']) await call(confid);
  expect(shown()).toEqual(['2']);
  await time.advance(2000);
  callPages()[0]!.close();
  await time.advance(2900);
  expect(shown()).toEqual([]);
  await time.advance(100);
  expect(shown()).toEqual(['4']);
});

test.each([
  ['fails', false, '1', ['1']],
  ['succeeds, if it is for another meeting', true, '2', ['2']],
  ['succeeds, but not if it is for the same meeting', true, '1', []],
])(
  'a call that arrives while the client joins a meeting is shown after that %s',
  async (_, joins, second, expected) => {
    vi.spyOn(answering, 'answerCall').mockImplementation(() => clock.sleep(5000).then(() => joins));
    await call('1');
    const [first] = callPages();
    void acceptCall(first!.args as PushedInvitation, first!.signal);
    await call(second);
    await time.advance(4900);
    expect(callPages()).toEqual([first]);
    await time.advance(3100);
    expect(shown()).toEqual(expected);
    expect(callPages()).not.toContain(first);
  },
);

test('a call replaces an accepted one if the client has been waiting for the password for 2 minutes', async () => {
  vi.spyOn(answering, 'answerCall').mockReturnValue(new Promise(() => {}));
  await call('1');
  const [first] = callPages();
  void acceptCall(first!.args as PushedInvitation, first!.signal);
  await call('2');
  await time.advance(119_000);
  expect(shown()).toEqual(['1']);
  await time.advance(1000);
  expect(shown()).toEqual(['2']);
});

test('shows no call while the user is signed out, but later ones again, also if the sign-in ended during a join', async () => {
  vi.spyOn(answering, 'answerCall').mockReturnValue(new Promise(() => {}));
  await call('1');
  const [first] = callPages();
  void acceptCall(first!.args as PushedInvitation, first!.signal);
  userDefault.loginState.value = false;
  first!.close();
  await time.advance(3000);
  await call('2');
  expect(shown()).toEqual([]);
  userDefault.loginState.value = true;
  await call('3');
  expect(shown()).toEqual(['3']);
});
