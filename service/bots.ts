import { GroupState } from '../src/api/records/meeting';
import { DeviceStatus, DeviceType, MemType, Role } from '../src/api/records/member';
import { updateMembers } from './attendance';
import { assignToGroup } from './groups';
import type { MeetingServer } from './MeetingServer';
import { moveMember } from './presence';
import { findPlace, groupsOf, isBot, mainMeetingOf, type Place } from './rooms';
import type { Meeting, Member, Presence, PushMessage } from './Store';

const { on, off } = DeviceStatus;

export const pickRandom = <T>(list: ArrayLike<T>): T => list[Math.floor(Math.random() * list.length)]!;

/** The presence of a member whom the service simulates. No client has to connect for them. */
export const botPresence = (): Presence => ({ session: '', machine: '', media: false, arrived: true });

/** Sends audio and video of a bot. It sends nothing, not even audio, until its camera is on for the first time. */
export function sendMedia(server: MeetingServer, { room, member }: Place) {
  const { memid, username: displayName, audio_status, video_status } = member;
  const presence = server.store.presence.get(memid);
  if (!presence) return;
  presence.media ||= video_status === on;
  if (!presence.media) return;
  const [camera, microphone] = [video_status === on, audio_status === on];
  server.sfu.addSource(room.uuid, memid, { displayName, camera, microphone });
}

export function setMicrophones(server: MeetingServer, bots: Place[], audio_status: DeviceStatus) {
  const changed = bots.filter(({ member }) => member.audio_status !== audio_status);
  updateMembers(server, 'user.audio_changed', changed, { audio_status, audio_type: 1 });
  for (const place of changed) sendMedia(server, place);
}

function setCameras(server: MeetingServer, bots: Place[], video_status: DeviceStatus) {
  const changed = bots
    .filter(({ member }) => member.mem_device_type !== DeviceType.phone)
    .filter(({ member }) => member.video_status !== video_status);
  updateMembers(server, 'user.video_changed', changed, { video_status, video_type: 1 });
  for (const place of changed) sendMedia(server, place);
}

/** Returns the room to which the member belongs now. If members may choose a group, it chooses one at random. */
function chooseRoom(server: MeetingServer, main: Meeting, member: Member): Meeting {
  if (main.group.state !== GroupState.running) return main;
  const groups = groupsOf(server.store, main);
  if (!member.group_uuid && main.settings.is_allow_group_select && groups.length) {
    assignToGroup(server, main, [member], pickRandom(groups).uuid);
  }
  return groups.find(({ uuid }) => uuid === member.group_uuid) ?? main;
}

function moveToOwnRoom(server: MeetingServer, memid: string) {
  const place = findPlace(server.store, memid);
  if (place?.member.mem_type !== MemType.meeting) return;
  const room = chooseRoom(server, mainMeetingOf(server.store, place.room), place.member);
  if (room === place.room) return;
  const { member } = place;
  const { audio_status, video_status } = member;
  moveMember(server, place, room);
  setMicrophones(server, [{ room, member }], audio_status);
  setCameras(server, [{ room, member }], video_status);
}

/** Moves bots after a random delay, as users would. */
function moveSoon(server: MeetingServer, bots: Place[]) {
  for (const { member } of bots) {
    server.later(500 + Math.random() * 2500, () => moveToOwnRoom(server, member.memid));
  }
}

type Reaction = (server: MeetingServer, bots: Place[], payload: Partial<Member & Meeting>) => void;

const reactions: Record<string, Reaction> = {
  'require.mute': (server, bots) => setMicrophones(server, bots, off),
  'request.unmute': (server, bots) => setMicrophones(server, bots, on),
  'require.off_video': (server, bots) => setCameras(server, bots, off),
  'request.open_video': (server, bots) => setCameras(server, bots, on),
  'require.join_meeting': (server, bots) => {
    setMicrophones(server, bots, off);
    setCameras(server, bots, off);
  },
  'conf.setting_changed': (server, bots, { settings }) => {
    if (settings?.is_mute_all) setMicrophones(server, bots, off);
  },
  'conf.group_start': moveSoon,
  'conf.group_open_start': moveSoon,
  'conf.group_close': moveSoon,
  'conf.group_move': (server, bots, { memid }) => {
    const moved = bots.filter(({ member }) => member.memid === memid);
    moveSoon(server, moved);
  },
};

/**
 * Bots are members without a client: those of a crowd, phones and room systems. The service simulates how they react to
 * push messages.
 */
export const botsOf = (server: MeetingServer) => ({
  receive(room: Meeting, members: Member[], { event, payload }: PushMessage) {
    const react = reactions[event];
    if (!react) return;
    const bots = members
      .filter((member) => isBot(member) && member.role !== Role.host) // a host can't be muted
      .map((member) => ({ room, member }));
    react(server, bots, payload);
  },
});
