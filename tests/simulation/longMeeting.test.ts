import { setMaxListeners } from 'node:events';
import { expect, test } from 'vitest';
import { GroupMode } from '../../src/api/records/meeting';
import { bundle, load } from './bundle';
import { FaultyService } from './FaultyService';
import { findErrors } from './finalChecks';
import { SeededRandom, seedGlobalRandom } from './SeededRandom';
import { SimulatedTime } from './SimulatedTime';
import { SimulatedUser } from './SimulatedUser';
import { SimulationLog } from './SimulationLog';

const MINUTE = 60_000;
setMaxListeners(0);

test('all members stay in a three-hour meeting although their networks fail and their sign-ins expire', async () => {
  const seed = 1;
  seedGlobalRandom(seed);
  const time = new SimulatedTime();
  const log = new SimulationLog(time, new Set());
  const service = new FaultyService(seed, time, log, {
    peerTimeoutMs: 0,
    variants: new Set(['shortSignIn']),
  });
  const instant = { confid: '60000001', settings: { is_allow_group_meeting: 1, is_allow_group_return: 1 } };
  const simulation = { seed, time, log, service, open: load(await bundle()), instant };
  const random = new SeededRandom(seed, 'outages');

  const users: SimulatedUser[] = [];
  for (const number of [1, 2, 3]) {
    const user = new SimulatedUser(simulation, number);
    users.push(user);
    const signedIn = user.signIn();
    await time.advance(1000);
    await signedIn;
    user.join('', ['mic', 'camera']);
    await time.advance(3000);
  }
  const [host] = users as [SimulatedUser];
  const rooms = () => users.map(({ isInMeeting, device }) => isInMeeting && device.location.split(' ')[1]);

  for (let quarter = 0; quarter < 12; quarter++) {
    void host.meeting!.groups.createMeetingGroup(1, GroupMode.automatic, true);
    await time.advance(5 * MINUTE);
    const group = host.meeting!.groups.group.peek().group_list_info[0]!;
    for (const { meeting } of users) void meeting!.groups.joinGroup(group);
    await time.advance(MINUTE);
    expect(rooms()).toEqual(users.map(() => '讨论组1'));
    for (const { device } of users)
      void device.network.interrupt(['service', 'sfu', 'media'], random.below(30_000), random.below(2) === 0);
    await time.advance(MINUTE);
    void host.meeting!.groups.endMeetingGroup();
    for (const { meeting } of users) void meeting!.groups.leaveGroup();
    await time.advance(8 * MINUTE);
    expect(rooms()).toEqual(users.map(() => '临时会议'));
    expect(findErrors(service, users)).toEqual([]);
  }
  expect(log.errors).toEqual([]);
  for (const user of users) user.leave();
});
