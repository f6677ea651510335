import { describe, expect, test } from 'vitest';
import type { MeetGroup } from '../../api/records/meeting';
import { Member } from '../Member';
import { Members } from '../Members';
import { galleryMembers } from './gallery';
import { groupToJoin, mustChooseGroup } from './groups';
import { mainVideoMemid, nextSpeaker } from './mainView';
import { dropIndex, memberOrder, withMoved } from './order';
import { qosRecord, sampleOf } from './quality';
import { shareAuthority } from './share';
import { speakerButton } from './speaker';

const names = (members: { memid: string }[]) => members.map(({ memid }) => memid).join('');

describe('the order of the gallery', () => {
  const people = (pinned = '') => {
    const members = [
      new Member({ memid: 'A' }),
      new Member({ memid: 'B', role: 2 }),
      new Member({ memid: 'C' }, true),
      new Member({ memid: 'D', role: 1 }),
      new Member({ memid: 'E', is_spotlight: 1 }),
      new Member({ memid: 'F' }),
    ];
    for (const member of members) member.update({ isTop: pinned.includes(member.memid) });
    return members;
  };

  test.each([
    ['self, host, co-hosts, spotlighted, others', '', {}, 'CDBEAF'],
    ['pinned ones first', 'F', {}, 'FCDBEA'],
    ['the locked one before the spotlighted', '', { lockedMemid: 'F' }, 'CDBFEA'],
    ['as dragged', '', { customOrder: true }, 'ABCDEF'],
    ['as dragged, pinned ones first', 'EB', { customOrder: true }, 'BEACDF'],
  ])('%s', (_, pinned, arrangement, order) => {
    expect(names(memberOrder(people(pinned), { customOrder: false, ...arrangement }))).toBe(order);
  });

  test.each([
    ['B', 4, 'ACDBEF'],
    ['E', 1, 'AEBCDF'],
    ['B', 9, 'ACDEFB'],
    ['X', 0, 'ABCDEF'],
  ])('%s dragged to %d', (memid, index, order) => {
    expect(names(withMoved(people(), memid, index))).toBe(order);
  });

  test.each([
    ['A', 'C', 2],
    ['A', 'D', undefined],
    ['E', 'C', 2],
    ['E', 'B', undefined],
    ['C', undefined, 6],
    ['C', 'X', undefined],
    ['X', 'C', undefined],
  ])('behind the pinned A and B, %s dragged before %s lands at %s', (memid, before, index) => {
    expect(dropIndex(people('AB'), memid, before)).toBe(index);
  });
});

test.each([
  ['nobody spoke yet', {}, undefined],
  ['who speaks', { activeSpeakerId: 'S' }, 'S'],
  ['the first spotlighted, whoever speaks', { spotlighted: ['A', 'B'], activeSpeakerId: 'S' }, 'A'],
  ['the spotlighted one who speaks', { spotlighted: ['A', 'B'], spotlightedSpeaker: 'B' }, 'B'],
  [
    'a speaker who is spotlighted no more',
    { spotlighted: ['A'], spotlightedSpeaker: 'B', activeSpeakerId: 'B' },
    'A',
  ],
  ['somebody who can be seen, until one speaks', { otherWithCamera: 'C' }, 'C'],
  [
    'who else speaks, before who can be seen',
    { activeSpeakerId: 'I', otherSpeakerId: 'S', otherWithCamera: 'C' },
    'S',
  ],
  ['the locked one, before all', { lockedMemid: 'L', spotlighted: ['A'], activeSpeakerId: 'S' }, 'L'],
])('main view: %s', (_, facts, memid) => {
  expect(mainVideoMemid({ spotlighted: [], ...facts })).toBe(memid);
});

test('the own voice takes the main view only while nobody else can be seen', () => {
  const members = new Members({ memid: 'I' });
  members.reload([{ memid: 'I' }, { memid: 'A' }, { memid: 'B', video_status: 1 }]);
  const heard = (...speakers: string[]) => {
    members.changeSpeakActivity(speakers);
    return members.mainMember.value.memid;
  };
  expect([heard('I'), heard('A'), heard('I', 'A'), heard('I')]).toEqual(['B', 'A', 'A', 'A']);
  members.update([{ memid: 'B', video_status: 2 }]);
  expect([heard('I'), heard('A')]).toEqual(['I', 'A']);
});

test.each([
  ['the loudest takes over', ['B', 'C'], 'A', 'A', 'B'],
  ['who is in the main view keeps it while speaking', ['B', 'A'], 'A', 'A', 'A'],
  ['a speaker out of view does not', ['B', 'A'], 'A', 'X', 'B'],
  ['silence changes nothing', [], 'A', 'A', 'A'],
])('next speaker: %s', (_, speakers, current, mainView, next) => {
  expect(nextSpeaker(speakers, current, mainView)).toBe(next);
});

test.each([
  ['everybody by default', [1, 0], {}, 'AB'],
  ['everybody while all cameras are off', [0, 0], { showMineView: false, showNoVideoMember: false }, 'AB'],
  ['without the own tile', [1, 0], { showMineView: false }, 'B'],
  ['without dark tiles', [1, 0], { showNoVideoMember: false }, 'A'],
])('gallery: %s', (_, [own, other], wishes, shown) => {
  const members = [
    new Member({ memid: 'A', video_status: own }, true),
    new Member({ memid: 'B', video_status: other }),
  ];
  const all = { showMineView: true, showNoVideoMember: true };
  expect(names([...galleryMembers(members, { ...all, ...wishes })])).toBe(shown);
});

test.each([
  // priviledge, host and free, host and taken, others and free, others and taken
  [0, 'start', 'start', 'start', 'start'],
  [1, 'start', 'start', 'refuse', 'refuse'],
  [2, 'start', 'ask', 'start', 'occupied'],
  [3, 'start', 'ask', 'start', 'ask'],
  [undefined, 'start', 'start', 'start', 'start'],
])('share_priviledge_type %s', (priviledge, ...answers) => {
  const asked = [true, false].flatMap((isHost) =>
    [false, true].map((isOtherSharing) => shareAuthority({ priviledge, isHost, isOtherSharing })),
  );
  expect(asked).toEqual(answers);
});

describe('groups', () => {
  const group: MeetGroup = { state: 3, group_list_info: [{ uuid: 'G', name: '一组' }] };
  const facts = { group, groupUuid: 'G', isHost: false, settings: { is_allow_group_select: 1 } };

  test.each([
    ['the own one', {}, '一组'],
    ['none for the host', { isHost: true }, undefined],
    ['none before the discussion runs', { group: { ...group, state: 2 } }, undefined],
    ['none without a group', { groupUuid: '' }, undefined],
  ])('to join: %s', (_, change, name) => {
    expect(groupToJoin({ ...facts, ...change })?.name).toBe(name);
  });

  test.each([
    ['who has none', {}, true],
    ['not who has one', { groupUuid: 'G' }, false],
    ['not the host', { isHost: true }, false],
    ['not where the host assigns them', { settings: {} }, false],
    ['not without groups', { group: { state: 0 } }, false],
  ])('chooses one: %s', (_, change, answer) => {
    expect(mustChooseGroup({ ...facts, groupUuid: '', ...change })).toBe(answer);
  });
});

test('the figures of a stream, in the texts that the service stores', () => {
  const remote = [
    { type: 'inbound-rtp', bitrate: 1_000_000, packetsLost: 7, packetCount: 100, jitter: 3 },
    { type: 'outbound-rtp', bitrate: 5 },
  ];
  const local = [
    { type: 'outbound-rtp', frameWidth: 1280, frameHeight: 720, framesPerSecond: 25 },
    { type: 'candidate-pair', totalRoundTripTime: 0.045, responsesReceived: 2 },
  ];
  expect(qosRecord(sampleOf(remote, local, true), 0.05, true)).toEqual({
    avg_loss: '7.000000000000001%',
    bitrate: '125.00 Kbps',
    jitter: '3 ms',
    latency: '23.0 ms',
    max_loss: '5.0%',
    frame_rate: '25 fps',
    resolution: '1280*720',
  });
  expect(qosRecord(sampleOf(undefined, [], false), 0, false)).toMatchObject({
    latency: '0.0 ms',
    resolution: '-',
  });
});

test.each<[Parameters<typeof speakerButton>[0], string[], string]>([
  ['speaker', ['earpiece'], 'switch'],
  ['speaker', [], 'switch'],
  ['speaker', ['a1b2'], 'choose'],
  ['receiver', ['speaker', 'a1b2'], 'choose'],
  ['bluetooth', [], 'choose'],
  ['headset', ['speaker', 'bluetooth'], 'headset'],
])('sound through %s, others %j: the speaker button is to %s', (current, others, answer) => {
  const devices = others.map((deviceId) => ({ deviceId, kind: 'audiooutput' as const, label: '' }));
  expect(speakerButton(current, devices)).toBe(answer);
});
