import { presentIn } from '../../service/announce';
import { mainOf, roomsOf } from '../../service/rooms';
import type { Meeting as Room, Member as Truth } from '../../service/Store';
import type { Peer } from '../../service/sfu/Peer';
import { GroupState, type MeetGroup } from '../../src/api/records/meeting';
import { DeviceStatus, MemType, Role } from '../../src/api/records/member';
import { SETTINGS } from './actions';
import { received } from './Browser';
import type { FaultyService } from './FaultyService';
import { type Media, media, type Person } from './Person';

/*
 * What has to hold once all has been well for a while: what each application shows is what the service has, and what is on
 * arrives.
 */

/** An order may come so late. */
const LATEST_PUSH = 15_000;

const FIELDS = [
  'role',
  'username',
  'is_handsup',
  'is_spotlight',
  'audio_status',
  'video_status',
  'share_status',
] as const;
const RECORDING = ['unRecord', 'recording', 'pause'];

type Say = (text: string) => void;
interface Place {
  room: Room;
  member: Truth;
}

const short = (value: unknown) => String(value ?? '').slice(0, 4);
const names = ({ group_list_info = [] }: MeetGroup) =>
  group_list_info.map(({ uuid, name }) => `${short(uuid)} ${name}`).join();
const listed = (members: readonly { memid: string }[]) =>
  members
    .map(({ memid }) => short(memid))
    .sort()
    .join();

/** Everybody's place, if they see that they are there. */
function whereTheyAre(person: Person, say: Say): Place | undefined {
  const { meeting, place } = person;
  const stage = meeting?.stage.peek().name ?? 'over';
  if (!place) {
    if (stage !== 'over' && !person.hasMissedMove) say(`sees ${stage}, and is nowhere`);
    return undefined;
  }
  const { room, member } = place;
  const isWaiting = member.mem_type === MemType.waiting;
  if (stage === 'over') {
    // whoever leaves while they are cut off is missed only after two minutes
    return undefined;
  }
  const isThere =
    stage === (isWaiting ? 'waitingRoom' : 'inMeeting') &&
    meeting!.uuid === room.uuid &&
    meeting!.selfMember.memid === member.memid;
  if (!isThere && !person.hasMissedMove)
    say(`sees ${stage} ${short(meeting!.uuid)}, and is ${person.location}`);
  return isThere && !isWaiting ? place : undefined;
}

/** Checks the open list of groups, and of the members without a group. */
function split({ meeting, simulation }: Person, main: Room, say: Say) {
  const everybody = roomsOf(simulation.service.server.store, main).flatMap(presentIn);
  const { groups, unassigned } = meeting!.groups.split.peek();
  const isIn = (uuid?: string) => everybody.filter(({ group_uuid }) => group_uuid === uuid);
  const uuids = groups.map(({ group }) => group.uuid);
  const inNone = everybody.filter(({ group_uuid }) => !uuids.includes(group_uuid));
  const isRight = groups.every(({ group, members }) => listed(isIn(group.uuid)) === listed(members));
  if (!isRight || listed(inNone) !== listed(unassigned)) say('lists the wrong members in the groups');
}

function lists(person: Person, { room, member: own }: Place, main: Room, say: Say) {
  const { meetingInfo, members, waitingRoom, selfMember, groups, settings, share, recording } =
    person.meeting!;
  const present = presentIn(room);
  // whoever still sits in a group that was replaced is told nothing of the new ones, until those begin
  const isReplaced = room !== main && !main.group.group_list_info?.some(({ uuid }) => uuid === room.uuid);
  const areGrouped = main.group.state! > GroupState.ended && !isReplaced;
  for (const truth of present) {
    const shown = members.getMemberModel(truth.memid);
    if (!shown) {
      say(`misses ${truth.username}`);
      continue;
    }
    for (const field of FIELDS)
      if ((shown[field] || 0) !== (truth[field] || 0))
        say(`has another ${field} of ${truth.username} (${shown[field]}, not ${truth[field]})`);
    if (areGrouped && (shown.group_uuid || '') !== truth.group_uuid)
      say(`has ${truth.username} in another group`);
  }
  for (const { memid, username } of members.memberList.peek())
    if (!present.some((truth) => truth.memid === memid)) say(`still lists ${username}`);
  const waiting = [...room.members.values()].filter(({ mem_type }) => mem_type === MemType.waiting);
  if (selfMember.isLeading && listed(waitingRoom.waitingMembers.peek()) !== listed(waiting))
    say('has others at the door');
  if (isReplaced && main.group.state === GroupState.running) say('still sits in a group of before');
  const group = groups.group.peek();
  if ((group.state ?? 0) !== (main.group.state ?? 0)) say('has the groups in another state');
  if (!isReplaced && names(group) !== names(main.group)) say('has other groups');
  if (!isReplaced && selfMember.isHost && main.group.state === GroupState.running) split(person, main, say);
  const shown = settings.peek() as Record<string, unknown>;
  for (const key of ['is_mute_all', ...Object.keys(SETTINGS)])
    if ((shown[key] ?? 0) !== ((room.settings as typeof shown)[key] ?? 0)) say(`has ${key} wrong`);
  const spotlighted = present.filter(({ is_spotlight }) => is_spotlight);
  if (spotlighted.length === 1 && members.mainMember.peek().memid !== spotlighted[0]!.memid)
    say('shows another member than the spotlighted one in the main view');
  if ((meetingInfo.peek().local_recording_num ?? 0) !== (room.local_recording_num ?? 0))
    say('has the recordings on devices wrong');
  if (recording.cloud.peek() !== RECORDING[room.cloud_recording_status ?? 0]) say('has the recording wrong');
  const sharer = present.find(({ share_status, memid }) => share_status && memid !== own.memid);
  const expected = own.share_status ? 'local' : sharer ? 'remote' : 'none';
  if (!share.shareState.peek().startsWith(expected))
    say(`has the share ${share.shareState.peek()}, and it is ${expected}`);
}

/** What is on and off for this person. */
function switches(person: Person, { room, member }: Place, say: Say): Record<Media, boolean> {
  const { engine } = person.meeting!.roomClient;
  const { own, connectionState } = engine;
  if (connectionState.peek() !== 'connected') say(`has the media ${connectionState.peek()}`);
  const { wanted } = own;
  const isOn = {
    mic: person.isOnThePhone ? member.audio_status === DeviceStatus.on : !own.isMyAudioMuted.peek(),
    camera: own.cwebcam.peek() !== undefined,
    screen: own.cscreen.peek() !== undefined,
  };
  const isWanted = { mic: wanted.mic.peek(), camera: wanted.webcam.peek(), screen: wanted.screen.peek() };
  const isTold = {
    mic: member.audio_status === DeviceStatus.on,
    camera: member.video_status === DeviceStatus.on,
    screen: member.share_status === 1,
  };
  for (const what of media) {
    const state = isOn[what] ? 'on' : 'off';
    if (isOn[what] !== isTold[what]) say(`has the ${what} ${state}, and others see that it isn't`);
    if (isOn[what] !== isWanted[what]) say(`has the ${what} ${state}, and wants that it isn't`);
  }
  const { turnedOnAt, mutedAt, mutedWithAllAt, cameraEndedAt } = person;
  const areAllMuted = room.settings.is_mute_all === 1;
  // that all may speak again holds for whoever hasn't heard of their own mute yet
  const isMuted =
    (person.isMutedByHost && mutedAt > turnedOnAt.mic) || (areAllMuted && mutedWithAllAt > turnedOnAt.mic);
  // whoever was muted with all others stays so afterwards, and who hears it late is from then on
  const isEnded = {
    mic:
      areAllMuted || person.isMutedByHost || Math.max(mutedAt, mutedWithAllAt) + LATEST_PUSH > turnedOnAt.mic,
    camera: cameraEndedAt + LATEST_PUSH > turnedOnAt.camera,
  };
  for (const what of ['mic', 'camera'] as const)
    if (person.wantedMedia.has(what) && !isOn[what] && !isEnded[what])
      say(`has left the ${what} on, and it is off`);
  if (isMuted && isOn.mic && member.role !== Role.host) say('was muted by the host, and is heard');
  return isOn;
}

/** Where on the way through the SFU something is missing. */
function gap({ server, relay }: FaultyService, room: string, from: string, to: string, what: Media) {
  const now = (id: string) =>
    server.sfu.peersOf(room, id).find((peer: Peer) => peer.room.peers.get(id) === peer);
  const [sender, receiver] = [now(from), now(to)];
  if (!sender || !receiver) return `the SFU has no ${sender ? 'receiver' : 'sender'}`;
  const kindOf = { mic: 'audio', camera: 'video', screen: 'video' };
  const publication = [...sender.publications.values()].find(
    ({ kind, appData }) => kind === kindOf[what] && 'share' in appData === (what === 'screen'),
  );
  if (!publication) return 'not published';
  if (receiver.wants(publication) === undefined) return 'not asked for';
  const delivery = receiver.deliveries.get(publication.id);
  if (!delivery?.accepted) return delivery ? 'offer not accepted' : 'not offered';
  return relay.streams.get(publication.id)?.paused ? 'paused at the SFU' : 'not passed on';
}

function arrives(
  service: FaultyService,
  from: Person,
  { room, member }: Place,
  to: Person,
  isOn: Record<Media, boolean>,
  say: Say,
) {
  const meeting = to.meeting!;
  const peer = meeting.roomClient.getMember(member.memid);
  const got = received(from.browser, to.browser);
  const isShown = {
    mic: to.browser.plays,
    camera: (track: unknown) =>
      meeting.members.getMemberModel(member.memid)?.isCameraOpen === true &&
      track === peer.videoConsumer.peek()?.track,
    screen: (track: unknown) =>
      meeting.share.sharePeer.peek()?.memid === member.memid && track === peer.screenConsumer.peek()?.track,
  };
  for (const what of media) {
    const tracks = got.filter((one) => one.what === what);
    const reaches = tracks.some(({ track }) => isShown[what](track));
    const why = tracks.length
      ? 'not shown'
      : gap(service, room.uuid, member.memid, to.place!.member.memid, what);
    if (reaches && !isOn[what]) say(`has the ${what} off, and ${to.name} gets it`);
    else if (tracks.length && !isOn[what]) say(`has the ${what} off, and it is passed on to ${to.name}`);
    if (!reaches && isOn[what]) say(`has the ${what} on, and ${to.name} doesn't get it: ${why}`);
    if (tracks.length > 1) say(`reaches ${to.name} ${tracks.length} times by ${what}`);
  }
}

/** All that is not as it should be now. */
export function findErrors(service: FaultyService, people: readonly Person[]): string[] {
  const all: string[] = [];
  const sayOf =
    ({ name }: Person) =>
    (text: string) =>
      void all.push(`${name} ${text}`);
  const places = new Map(people.map((one) => [one, whereTheyAre(one, sayOf(one))]));
  for (const [person, place] of places) {
    if (!place) continue;
    const say = sayOf(person);
    if (person.application.webSocketManager.socketStatus.peek() !== 'connected') say('has no push channel');
    lists(person, place, mainOf(service.server.store, place.room), say);
    const isOn = switches(person, place, say);
    for (const [other, there] of places)
      if (other !== person && there?.room === place.room) arrives(service, person, place, other, isOn, say);
  }
  for (const one of people)
    for (const other of people)
      if (one !== other && places.get(one)?.room !== places.get(other)?.room)
        for (const { what } of received(one.browser, other.browser))
          sayOf(one)(`reaches ${other.name} in another room by ${what}`);
  return all;
}

/** What is still there two minutes after everybody has left. */
export function findLeaks({ relay }: FaultyService, people: readonly Person[]): string[] {
  const all = people.flatMap(({ name, browser, application, place, isUnanswered, hasMissedMove }) => {
    if (place && !isUnanswered && !hasMissedMove) return `${name} is outside, and a member`;
    const { connections, tracks, players, network } = browser;
    application.webSocketManager.closeSocket();
    const media = [...network.sockets].filter(({ part }) => part === 'sfu');
    const left = { connections, tracks, players: new Set(players), sockets: new Set(media) };
    return Object.entries(left).flatMap(([what, { size }]) =>
      size ? `${name} still has ${size} ${what}` : [],
    );
  });
  return relay.transports.size ? [...all, `the SFU still has ${relay.transports.size} transports`] : all;
}
