import { once } from 'node:events';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { clock } from '../src/core/clock';
import { TestTime } from '../src/core/TestTime';
import { LeaveType } from '../src/media/protocol';
import { type Service, startService } from './Service';
import { Person } from './testing';

const time = new TestTime(Date.now());
let service: Service;
let zhang: Person;
let li: Person;
beforeAll(async () => {
  service = await startService();
  [zhang, li] = await Person.signInAll(service, 1, 2);
  await zhang.join('10000001');
});
afterAll(async () => {
  await service.close();
  clock.use();
});

const names = async () => (await zhang.pushed()).map(({ event }) => event);

it('removes a member 5 s after "leave" if they don\'t join again', async () => {
  await li.join('10000001');
  await names();
  li.notice('leave');
  await li.pushed();
  await time.advance(4900);
  li.notice('join');
  await li.pushed();
  await time.advance(60_000);
  expect(await names()).toEqual([]);
  li.notice('leave');
  await li.pushed();
  await time.advance(5100);
  expect(await names()).toEqual(['user.left']);
});

it('removes a member 2 minutes after their connection was lost', async () => {
  await li.join('10000001');
  await names();
  const { memid } = li;
  li.socket.terminate();
  await li.call('GET /psc/v1/query/ability/info');
  await time.advance(119_000);
  expect(await names()).toEqual([]);
  expect(await zhang.members()).toMatchObject([{}, { memid }]);
  await time.advance(2000);
  expect(await names()).toEqual(['user.left']);
});

it('replaces the member when the same user joins again on the same device', async () => {
  await li.join('10000001');
  await names();
  await li.join('10000001');
  expect(await names()).toEqual(['user.joined', 'user.left']);
});

it("removes a member who doesn't join the media room within 2 minutes", async () => {
  await li.call('POST /cc/v1/conferences/join', { confid: '10000001' });
  await names();
  await time.advance(119_000);
  expect(await names()).toEqual([]);
  await time.advance(2000);
  expect(await names()).toEqual(['user.left']);
});

it("removes a member who has left the media room and doesn't join it again within 2 minutes", async () => {
  await li.join('10000001');
  const socket = new WebSocket(await li.mediaAddress(), 'protoo');
  await once(socket, 'open');
  const data = { status: LeaveType.betweenGroups };
  socket.send(JSON.stringify({ request: true, id: 1, method: 'leave', data }));
  await once(socket, 'message');
  await names();
  await time.advance(119_000);
  expect(await names()).toEqual([]);
  await time.advance(2000);
  expect(await names()).toEqual(['user.left']);
});

it('removes a member who signs out', async () => {
  const wang = await Person.signIn(service, 3);
  await wang.join('10000001');
  await names();
  await wang.call('PUT /sso/v1/auth/users/logout');
  expect(await names()).toEqual(['user.left']);
});

it('keeps the member of a reloaded page if the connection of the previous page closes late', async () => {
  const wang = await Person.signIn(service, 3);
  const next = new WebSocket(wang.socket.url);
  await once(next, 'open');
  await wang.join('10000001');
  await names();
  next.terminate();
  wang.socket.close(1001);
  await once(wang.socket, 'close');
  await wang.call('GET /psc/v1/query/ability/info');
  expect(await names()).toEqual([]);
});
