import { presentIn } from '../../service/announce';
import { mainOf, roomsOf } from '../../service/rooms';
import type { Meeting as Room, Member as Truth } from '../../service/Store';
import type { Peer } from '../../service/sfu/Peer';
import { GroupState, type MeetGroup } from '../../src/api/records/meeting';
import { DeviceStatus, MemType } from '../../src/api/records/member';
import { SETTINGS } from './actions';
import { received } from './Browser';
import { type Media, media } from './ExpectedMedia';
import type { FaultyService } from './FaultyService';
import type { SimulatedUser } from './SimulatedUser';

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
function whereTheyAre(user: SimulatedUser, say: Say): Place | undefined {
  const { meeting, place } = user;
  const stage = meeting?.stage.peek().name ?? 'over';
  if (!place) {
    if (stage !== 'over' && !user.hasPendingMove) say(`sees ${stage}, and is nowhere`);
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
  if (!isThere && !user.hasPendingMove)
    say(`sees ${stage} ${short(meeting!.uuid)}, and is ${user.device.location}`);
  return isThere && !isWaiting ? place : undefined;
}

/** Checks the open list of groups, and of the members without a group. */
function split({ meeting, simulation }: SimulatedUser, main: Room, say: Say) {
  const everybody = roomsOf(simulation.service.server.store, main).flatMap(presentIn);
  const { groups, unassigned } = meeting!.groups.split.peek();
  const isIn = (uuid?: string) => everybody.filter(({ group_uuid }) => group_uuid === uuid);
  const uuids = groups.map(({ group }) => group.uuid);
  const inNone = everybody.filter(({ group_uuid }) => !uuids.includes(group_uuid));
  const isRight = groups.every(({ group, members }) => listed(isIn(group.uuid)) === listed(members));
  if (!isRight || listed(inNone) !== listed(unassigned)) say('lists the wrong members in the groups');
}

function lists(user: SimulatedUser, { room, member: own }: Place, main: Room, say: Say) {
  const { meetingInfo, members, waitingRoom, selfMember, groups, settings, share, recording } = user.meeting!;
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
  if (!isReplaced && selfMember.isHost && main.group.state === GroupState.running) split(user, main, say);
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

/** What is on and off for this user. */
function switches(user: SimulatedUser, { room, member }: Place, say: Say): Record<Media, boolean> {
  const { engine } = user.meeting!.roomClient;
  const { own, connectionState } = engine;
  if (connectionState.peek() !== 'connected') say(`has the media ${connectionState.peek()}`);
  const { wanted } = own;
  const isOn = {
    mic: user.isOnThePhone ? member.audio_status === DeviceStatus.on : !own.isMyAudioMuted.peek(),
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
  const { turnedOnAt, mutedAt, allMutedAt, cameraEndedAt } = user.expectedMedia;
  const areAllMuted = room.settings.is_mute_all === 1;
  // whoever was muted with all others stays so afterwards, and who hears it late is from then on
  const isEnded = {
    mic: areAllMuted || user.isMutedByHost || Math.max(mutedAt, allMutedAt) + LATEST_PUSH > turnedOnAt.mic,
    camera: cameraEndedAt + LATEST_PUSH > turnedOnAt.camera,
  };
  for (const what of ['mic', 'camera'] as const)
    if (user.expectedMedia.wanted.has(what) && !isOn[what] && !isEnded[what])
      say(`has left the ${what} on, and it is off`);
  if (user.isMuted && isOn.mic) say('was muted by the host, and is heard');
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
  from: SimulatedUser,
  { room, member }: Place,
  to: SimulatedUser,
  isOn: Record<Media, boolean>,
  say: Say,
) {
  const meeting = to.meeting!;
  const peer = meeting.roomClient.getMember(member.memid);
  const got = received(from.device.browser, to.device.browser);
  const isShown = {
    mic: to.device.browser.plays,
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
export function findErrors(service: FaultyService, users: readonly SimulatedUser[]): string[] {
  const all: string[] = [];
  const sayOf =
    ({ name }: SimulatedUser) =>
    (text: string) =>
      void all.push(`${name} ${text}`);
  const places = new Map(users.map((one) => [one, whereTheyAre(one, sayOf(one))]));
  for (const [user, place] of places) {
    if (!place) continue;
    const say = sayOf(user);
    if (user.device.application.webSocketManager.socketStatus.peek() !== 'connected')
      say('has no push channel');
    lists(user, place, mainOf(service.server.store, place.room), say);
    const isOn = switches(user, place, say);
    for (const [other, there] of places)
      if (other !== user && there?.room === place.room) arrives(service, user, place, other, isOn, say);
  }
  for (const one of users)
    for (const other of users)
      if (one !== other && places.get(one)?.room !== places.get(other)?.room)
        for (const { what } of received(one.device.browser, other.device.browser))
          sayOf(one)(`reaches ${other.name} in another room by ${what}`);
  return all;
}

/** What is still there two minutes after everybody has left. */
export function findLeaks({ relay }: FaultyService, users: readonly SimulatedUser[]): string[] {
  const all = users.flatMap(({ name, device, place, mayBeUnknownMember, hasPendingMove }) => {
    if (place && !mayBeUnknownMember && !hasPendingMove) return `${name} is outside, and a member`;
    const { connections, tracks, players, network } = device.browser;
    device.application.webSocketManager.closeSocket();
    const media = [...network.sockets].filter(({ part }) => part === 'sfu');
    const left = { connections, tracks, players: new Set(players), sockets: new Set(media) };
    return Object.entries(left).flatMap(([what, { size }]) =>
      size ? `${name} still has ${size} ${what}` : [],
    );
  });
  return relay.transports.size ? [...all, `the SFU still has ${relay.transports.size} transports`] : all;
}

/** Returns who hasn't read the last message of another member exactly once, or has read a private message to others. */
export function findChatErrors(
  users: readonly SimulatedUser[],
  lastMessage: (user: SimulatedUser) => string,
): string[] {
  const present = users.filter(
    ({ isInMeeting, place, meeting }) => isInMeeting && place?.room.uuid === meeting?.uuid,
  );
  return present.flatMap(({ name, meeting }) => {
    const texts = meeting!.chat.meetingChatList.peek().map(({ content }) => content?.msg?.trim() ?? '');
    const { userid } = meeting!.selfMember;
    const foreign = texts.filter((text) => text.startsWith('only for') && !text.includes(userid));
    const errors = present.flatMap((other) => {
      if (other.meeting!.uuid !== meeting!.uuid) return [];
      const count = texts.filter((text) => text === lastMessage(other)).length;
      return count === 1 ? [] : `${name} has read ${other.name} ${count} times`;
    });
    return foreign.length ? [...errors, `${name} has read what was for others`] : errors;
  });
}
