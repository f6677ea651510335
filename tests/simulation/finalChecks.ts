import { membersInside } from '../../service/announce';
import { listedMembers, mainMeetingOf, roomsOf } from '../../service/rooms';
import type { Member, Meeting as Room } from '../../service/Store';
import type { Peer } from '../../service/sfu/Peer';
import { GroupState, type MeetGroup } from '../../src/api/records/meeting';
import { DeviceStatus, MemType } from '../../src/api/records/member';
import { SETTINGS } from './actions';
import { tracksReceived } from './Browser';
import { type Media, media } from './ExpectedMedia';
import type { FaultyService } from './FaultyService';
import type { SimulatedUser } from './SimulatedUser';

/*
 * Checks for the end of a simulation, when there have been no faults for some time. Each application has to show the
 * state that the service has, and members have to receive the audio and video of the others.
 */

/** How late a push message may arrive. */
const MAX_PUSH_DELAY_MS = 15_000;

const COMPARED_FIELDS = [
  'role',
  'username',
  'is_handsup',
  'is_spotlight',
  'audio_status',
  'video_status',
  'share_status',
] as const;
const RECORDING_STATES = ['unRecord', 'recording', 'pause'];

/** Adds an error of one user. */
type Report = (error: string) => void;
interface Place {
  room: Room;
  member: Member;
}

const shortId = (value: unknown) => String(value ?? '').slice(0, 4);
const groupNames = ({ group_list_info = [] }: MeetGroup) =>
  group_list_info.map(({ uuid, name }) => `${shortId(uuid)} ${name}`).join();
const sortedMemids = (members: readonly { memid: string }[]) =>
  members
    .map(({ memid }) => shortId(memid))
    .sort()
    .join();

/** Checks that the application shows the room in which the service has the user. Returns that room if it does. */
function checkPlace(user: SimulatedUser, report: Report): Place | undefined {
  const { meeting, place } = user;
  const stage = meeting?.stage.peek().name ?? 'over';
  if (!place) {
    if (stage !== 'over' && !user.hasPendingMove) report(`sees ${stage}, but is no member`);
    return undefined;
  }
  const { room, member } = place;
  const isWaiting = member.mem_type === MemType.waiting;
  // the service notices only after two minutes that a member has left while they were offline
  if (stage === 'over') return undefined;
  const isThere =
    stage === (isWaiting ? 'waitingRoom' : 'inMeeting') &&
    meeting!.uuid === room.uuid &&
    meeting!.selfMember.memid === member.memid;
  if (!isThere && !user.hasPendingMove)
    report(`sees ${stage} ${shortId(meeting!.uuid)}, but is ${user.device.location}`);
  return isThere && !isWaiting ? place : undefined;
}

/** Checks the members of each group in the host's list of groups, and those without a group. */
function checkGroupMembers({ meeting, simulation }: SimulatedUser, main: Room, report: Report) {
  const everybody = roomsOf(simulation.service.server.store, main).flatMap(membersInside);
  const { groups, unassigned } = meeting!.groups.split.peek();
  const assignedTo = (uuid?: string) => everybody.filter(({ group_uuid }) => group_uuid === uuid);
  const uuids = groups.map(({ group }) => group.uuid);
  const withoutGroup = everybody.filter(({ group_uuid }) => !uuids.includes(group_uuid));
  const isRight = groups.every(
    ({ group, members }) => sortedMemids(assignedTo(group.uuid)) === sortedMemids(members),
  );
  if (!isRight || sortedMemids(withoutGroup) !== sortedMemids(unassigned))
    report('lists the wrong members in the groups');
}

/** Checks what the application shows of the meeting. */
function checkMeeting(user: SimulatedUser, { room, member: own }: Place, main: Room, report: Report) {
  const { meetingInfo, members, waitingRoom, selfMember, groups, settings, share, recording } = user.meeting!;
  const listed = listedMembers(user.simulation.service.server.store, room);
  const present = listed.filter(({ mem_type }) => mem_type === MemType.meeting);
  // a member who is still in a replaced group gets no messages about the new ones before they start
  const isReplaced = room !== main && !main.group.group_list_info?.some(({ uuid }) => uuid === room.uuid);
  const areGrouped = main.group.state! > GroupState.ended && !isReplaced;
  for (const actual of present) {
    const shown = members.getMemberModel(actual.memid);
    if (!shown) {
      report(`doesn't list ${actual.username}`);
      continue;
    }
    for (const field of COMPARED_FIELDS)
      if ((shown[field] || 0) !== (actual[field] || 0))
        report(`has the wrong ${field} of ${actual.username}: ${shown[field]} instead of ${actual[field]}`);
    if (areGrouped && (shown.group_uuid || '') !== actual.group_uuid)
      report(`has ${actual.username} in the wrong group`);
  }
  for (const { memid, username } of members.memberList.peek())
    if (!present.some((actual) => actual.memid === memid)) report(`still lists ${username}`);
  const waiting = listed.filter(({ mem_type }) => mem_type === MemType.waiting);
  if (selfMember.isLeading && sortedMemids(waitingRoom.waitingMembers.peek()) !== sortedMemids(waiting))
    report('lists the wrong members in the waiting room');
  if (isReplaced && main.group.state === GroupState.running) report('is still in a replaced group');
  const group = groups.group.peek();
  if ((group.state ?? 0) !== (main.group.state ?? 0)) report('has the wrong state of the groups');
  if (!isReplaced && groupNames(group) !== groupNames(main.group)) report('lists the wrong groups');
  if (!isReplaced && selfMember.isHost && main.group.state === GroupState.running)
    checkGroupMembers(user, main, report);
  const shown = settings.peek() as Record<string, unknown>;
  for (const key of ['is_mute_all', ...Object.keys(SETTINGS)])
    if ((shown[key] ?? 0) !== ((room.settings as typeof shown)[key] ?? 0)) report(`has the wrong ${key}`);
  const spotlighted = present.filter(({ is_spotlight }) => is_spotlight);
  if (spotlighted.length === 1 && members.mainMember.peek().memid !== spotlighted[0]!.memid)
    report('shows another member than the spotlighted one in the main view');
  if ((meetingInfo.peek().local_recording_num ?? 0) !== (room.local_recording_num ?? 0))
    report('has the wrong number of recordings on devices');
  if (recording.cloud.peek() !== RECORDING_STATES[room.cloud_recording_status ?? 0])
    report('has the wrong state of the cloud recording');
  const sharer = present.find(({ share_status, memid }) => share_status && memid !== own.memid);
  const expected = own.share_status ? 'local' : sharer ? 'remote' : 'none';
  if (!share.shareState.peek().startsWith(expected))
    report(`has the share state ${share.shareState.peek()} instead of ${expected}`);
}

/** Checks the microphone, camera and share of the user. Returns which of them are on. */
function checkOwnMedia(user: SimulatedUser, { room, member }: Place, report: Report): Record<Media, boolean> {
  const { engine } = user.meeting!.roomClient;
  const { own, connectionState } = engine;
  if (connectionState.peek() !== 'connected')
    report(`has the connection state ${connectionState.peek()} to the SFU`);
  const { wanted } = own;
  const isOn = {
    mic: user.isOnThePhone ? member.audio_status === DeviceStatus.on : !own.isMyAudioMuted.peek(),
    camera: own.cwebcam.peek() !== undefined,
    screen: own.cscreen.peek() !== undefined,
  };
  const isWanted = { mic: wanted.mic.peek(), camera: wanted.webcam.peek(), screen: wanted.screen.peek() };
  const isAnnounced = {
    mic: member.audio_status === DeviceStatus.on,
    camera: member.video_status === DeviceStatus.on,
    screen: member.share_status === 1,
  };
  for (const what of media) {
    const state = isOn[what] ? 'on' : 'off';
    if (isOn[what] !== isAnnounced[what]) report(`has the ${what} ${state}, but others see the opposite`);
    if (isOn[what] !== isWanted[what]) report(`has the ${what} ${state}, but the client wants the opposite`);
  }
  const { turnedOnAt, mutedAt, allMutedAt, cameraEndedAt } = user.expectedMedia;
  const areAllMuted = room.settings.is_mute_all === 1;
  // members stay muted after "mute all" has ended, and it may arrive late
  const maybeEnded = {
    mic:
      areAllMuted || user.isMutedByHost || Math.max(mutedAt, allMutedAt) + MAX_PUSH_DELAY_MS > turnedOnAt.mic,
    camera: cameraEndedAt + MAX_PUSH_DELAY_MS > turnedOnAt.camera,
  };
  for (const what of ['mic', 'camera'] as const)
    if (user.expectedMedia.wanted.has(what) && !isOn[what] && !maybeEnded[what])
      report(`has left the ${what} on, but it is off`);
  if (user.isMuted && isOn.mic) report('was muted by the host, but sends audio');
  return isOn;
}

/** Returns at which step between two members the media stop. */
function findMediaGap({ server, relay }: FaultyService, room: string, from: string, to: string, what: Media) {
  const currentPeer = (id: string) =>
    server.sfu.peersOf(room, id).find((peer: Peer) => peer.room.peers.get(id) === peer);
  const [sender, receiver] = [currentPeer(from), currentPeer(to)];
  if (!sender || !receiver) return `the SFU has no ${sender ? 'receiver' : 'sender'}`;
  const kindOf = { mic: 'audio', camera: 'video', screen: 'video' };
  const publication = [...sender.publications.values()].find(
    ({ kind, appData }) => kind === kindOf[what] && 'share' in appData === (what === 'screen'),
  );
  if (!publication) return 'not published';
  if (receiver.layerOf(publication) === undefined) return 'not subscribed';
  const delivery = receiver.deliveries.get(publication.id);
  if (!delivery?.accepted) return delivery ? 'offer not accepted' : 'not offered';
  return relay.streams.get(publication.id)?.paused ? 'paused at the SFU' : 'not forwarded';
}

/** Checks that a member receives exactly what another one has switched on. */
function checkReceivedMedia(
  service: FaultyService,
  from: SimulatedUser,
  { room, member }: Place,
  to: SimulatedUser,
  isOn: Record<Media, boolean>,
  report: Report,
) {
  const meeting = to.meeting!;
  const peer = meeting.roomClient.getMember(member.memid);
  const receivedTracks = tracksReceived(from.device.browser, to.device.browser);
  const isShown = {
    mic: to.device.browser.plays,
    camera: (track: unknown) =>
      meeting.members.getMemberModel(member.memid)?.isCameraOpen === true &&
      track === peer.videoConsumer.peek()?.track,
    screen: (track: unknown) =>
      meeting.share.sharePeer.peek()?.memid === member.memid && track === peer.screenConsumer.peek()?.track,
  };
  for (const what of media) {
    const tracks = receivedTracks.filter((one) => one.what === what);
    const isReceived = tracks.some(({ track }) => isShown[what](track));
    const why = tracks.length
      ? 'not shown'
      : findMediaGap(service, room.uuid, member.memid, to.place!.member.memid, what);
    if (isReceived && !isOn[what]) report(`has the ${what} off, but ${to.name} receives it`);
    else if (tracks.length && !isOn[what]) report(`has the ${what} off, but it is forwarded to ${to.name}`);
    if (!isReceived && isOn[what]) report(`has the ${what} on, but ${to.name} doesn't receive it: ${why}`);
    if (tracks.length > 1) report(`sends the ${what} to ${to.name} ${tracks.length} times`);
  }
}

/** Returns all errors in the current state. */
export function findErrors(service: FaultyService, users: readonly SimulatedUser[]): string[] {
  const all: string[] = [];
  const reportFor =
    ({ name }: SimulatedUser) =>
    (text: string) =>
      void all.push(`${name} ${text}`);
  const places = new Map(users.map((one) => [one, checkPlace(one, reportFor(one))]));
  for (const [user, place] of places) {
    if (!place) continue;
    const report = reportFor(user);
    if (user.device.application.webSocketManager.socketStatus.peek() !== 'connected')
      report('has no push channel');
    checkMeeting(user, place, mainMeetingOf(service.server.store, place.room), report);
    const isOn = checkOwnMedia(user, place, report);
    for (const [other, there] of places)
      if (other !== user && there?.room === place.room)
        checkReceivedMedia(service, user, place, other, isOn, report);
  }
  for (const one of users)
    for (const other of users)
      if (one !== other && places.get(one)?.room !== places.get(other)?.room)
        for (const { what } of tracksReceived(one.device.browser, other.device.browser))
          reportFor(one)(`sends the ${what} to ${other.name} in another room`);
  return all;
}

/** Returns what still exists two minutes after all users have left. */
export function findLeaks({ relay }: FaultyService, users: readonly SimulatedUser[]): string[] {
  const all = users.flatMap(({ name, device, place, mayBeUnknownMember, hasPendingMove }) => {
    if (place && !mayBeUnknownMember && !hasPendingMove) return `${name} has left, but is still a member`;
    const { connections, tracks, players, network } = device.browser;
    device.application.webSocketManager.closeSocket();
    const media = [...network.sockets].filter(({ part }) => part === 'sfu');
    const remaining = { connections, tracks, players: new Set(players), sockets: new Set(media) };
    return Object.entries(remaining).flatMap(([what, { size }]) =>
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
