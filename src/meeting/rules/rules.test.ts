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
  const membersWith = (pinned = '') => {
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
    ['pinned members first', 'F', {}, 'FCDBEA'],
    ['the locked member before spotlighted ones', '', { lockedMemid: 'F' }, 'CDBFEA'],
    ['the order to which the user has dragged them', '', { customOrder: true }, 'ABCDEF'],
    ['the same with pinned members first', 'EB', { customOrder: true }, 'BEACDF'],
  ])('%s', (_, pinned, options, order) => {
    expect(names(memberOrder(membersWith(pinned), { customOrder: false, ...options }))).toBe(order);
  });

  test.each([
    ['B', 4, 'ACDBEF'],
    ['E', 1, 'AEBCDF'],
    ['B', 9, 'ACDEFB'],
    ['X', 0, 'ABCDEF'],
  ])('moves %s to index %d', (memid, index, order) => {
    expect(names(withMoved(membersWith(), memid, index))).toBe(order);
  });

  test.each([
    ['A', 'C', 2],
    ['A', 'D', undefined],
    ['E', 'C', 2],
    ['E', 'B', undefined],
    ['C', undefined, 6],
    ['C', 'X', undefined],
    ['X', 'C', undefined],
  ])('with A and B pinned, drops %s before %s at index %s', (memid, before, index) => {
    expect(dropIndex(membersWith('AB'), memid, before)).toBe(index);
  });
});

test.each([
  ['the user while nobody has spoken', {}, undefined],
  ['the active speaker', { activeSpeakerId: 'S' }, 'S'],
  ['the first spotlighted member, whoever speaks', { spotlighted: ['A', 'B'], activeSpeakerId: 'S' }, 'A'],
  ['the spotlighted member who speaks', { spotlighted: ['A', 'B'], spotlightedSpeaker: 'B' }, 'B'],
  [
    'another spotlighted member if the speaker no longer is',
    { spotlighted: ['A'], spotlightedSpeaker: 'B', activeSpeakerId: 'B' },
    'A',
  ],
  ['a member with a camera until one speaks', { otherWithCamera: 'C' }, 'C'],
  [
    'another speaker before a member with a camera',
    { activeSpeakerId: 'I', otherSpeakerId: 'S', otherWithCamera: 'C' },
    'S',
  ],
  [
    'the locked member before all others',
    { lockedMemid: 'L', spotlighted: ['A'], activeSpeakerId: 'S' },
    'L',
  ],
])('the main view shows %s', (_, facts, memid) => {
  expect(mainVideoMemid({ spotlighted: [], ...facts })).toBe(memid);
});

test('shows the speaking user in the main view only while no other camera is on', () => {
  const members = new Members({ memid: 'I' });
  members.reload([{ memid: 'I' }, { memid: 'A' }, { memid: 'B', video_status: 1 }]);
  const speak = (...speakers: string[]) => {
    members.changeSpeakActivity(speakers);
    return members.mainMember.value.memid;
  };
  expect([speak('I'), speak('A'), speak('I', 'A'), speak('I')]).toEqual(['B', 'A', 'A', 'A']);
  members.update([{ memid: 'B', video_status: 2 }]);
  expect([speak('I'), speak('A')]).toEqual(['I', 'A']);
});

test.each([
  ['the loudest takes over', ['B', 'C'], 'A', 'A', 'B'],
  ['a speaker in the main view stays there', ['B', 'A'], 'A', 'A', 'A'],
  ['a speaker outside the main view is replaced', ['B', 'A'], 'A', 'X', 'B'],
  ['silence changes nothing', [], 'A', 'A', 'A'],
])('the next active speaker: %s', (_, speakers, current, mainView, next) => {
  expect(nextSpeaker(speakers, current, mainView)).toBe(next);
});

test.each([
  ['everyone by default', [1, 0], {}, 'AB'],
  ['everyone while all cameras are off', [0, 0], { showMineView: false, showNoVideoMember: false }, 'AB'],
  ['others if the user hides their own tile', [1, 0], { showMineView: false }, 'B'],
  ['members with a camera if the user hides the others', [1, 0], { showNoVideoMember: false }, 'A'],
])('the gallery shows %s', (_, [own, other], preferences, shown) => {
  const members = [
    new Member({ memid: 'A', video_status: own }, true),
    new Member({ memid: 'B', video_status: other }),
  ];
  const all = { showMineView: true, showNoVideoMember: true };
  expect(names([...galleryMembers(members, { ...all, ...preferences })])).toBe(shown);
});

test.each([
  // priviledge; for the host without and with another share; for other members without and with another share
  [0, 'start', 'start', 'start', 'start'],
  [1, 'start', 'start', 'refuse', 'refuse'],
  [2, 'start', 'ask', 'start', 'occupied'],
  [3, 'start', 'ask', 'start', 'ask'],
  [undefined, 'start', 'start', 'start', 'start'],
])('whether the user may share with share_priviledge_type %s', (priviledge, ...expected) => {
  const results = [true, false].flatMap((isHost) =>
    [false, true].map((isOtherSharing) => shareAuthority({ priviledge, isHost, isOtherSharing })),
  );
  expect(results).toEqual(expected);
});

describe('groups', () => {
  const group: MeetGroup = { state: 3, group_list_info: [{ uuid: 'G', name: '一组' }] };
  const facts = { group, groupUuid: 'G', isHost: false, settings: { is_allow_group_select: 1 } };

  test.each([
    ['their own', {}, '一组'],
    ['none for the host', { isHost: true }, undefined],
    ['none before the groups start', { group: { ...group, state: 2 } }, undefined],
    ['none without a group', { groupUuid: '' }, undefined],
  ])('the group that the user should join: %s', (_, change, name) => {
    expect(groupToJoin({ ...facts, ...change })?.name).toBe(name);
  });

  test.each([
    ['without one', {}, true],
    ['not with one', { groupUuid: 'G' }, false],
    ['not as host', { isHost: true }, false],
    ['not where the host assigns them', { settings: {} }, false],
    ['not without groups', { group: { state: 0 } }, false],
  ])('whether the user has to choose a group: %s', (_, change, expected) => {
    expect(mustChooseGroup({ ...facts, groupUuid: '', ...change })).toBe(expected);
  });
});

test('formats the statistics of a stream for the service', () => {
  const remote = [
    { type: 'inbound-rtp', bitrate: 1_000_000, packetsLost: 7, packetCount: 100, jitter: 3 },
    { type: 'outbound-rtp', bitrate: 5 },
  ];
  const local = [
    { type: 'outbound-rtp', frameWidth: 1280, frameHeight: 720, framesPerSecond: 25 },
    { type: 'candidate-pair', totalRoundTripTime: 0.045, responsesReceived: 2 },
  ];
  expect(qosRecord(sampleOf(remote, local, true), 0.05, true)).toEqual({
    avg_loss: '7.0%',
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
])('with output %s and others %j, the speaker button has the action %s', (current, others, answer) => {
  const devices = others.map((deviceId) => ({ deviceId, kind: 'audiooutput' as const, label: '' }));
  expect(speakerButton(current, devices)).toBe(answer);
});
