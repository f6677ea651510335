import { GroupState } from '../src/api/records/meeting';
import { DeviceStatus, DeviceType, MemType, Role } from '../src/api/records/member';
import { moveTo, updateMembers } from './attendance';
import { assign } from './groups';
import type { MeetingServer } from './MeetingServer';
import { findPlace, groupsOf, isGuest, mainOf, type Place } from './rooms';
import type { Meeting, Member, Presence, PushMessage } from './Store';

const { on, off } = DeviceStatus;

export const pick = <T>(list: ArrayLike<T>): T => list[Math.floor(Math.random() * list.length)]!;

/** No application has to arrive. */
export const guestPresence = (): Presence => ({ session: '', machine: '', media: false, arrived: true });

/** Whoever shows a picture is really seen, and from then on heard. */
export function send(server: MeetingServer, { room, member }: Place) {
  const { memid, username: displayName, audio_status, video_status } = member;
  const presence = server.store.presence.get(memid);
  if (!presence) return;
  presence.media ||= video_status === on;
  if (!presence.media) return;
  const [camera, microphone] = [video_status === on, audio_status === on];
  server.sfu.addSource(room.uuid, memid, { displayName, camera, microphone });
}

export function speak(server: MeetingServer, guests: Place[], audio_status: DeviceStatus) {
  const changed = guests.filter(({ member }) => member.audio_status !== audio_status);
  updateMembers(server, 'user.audio_changed', changed, { audio_status, audio_type: 1 });
  for (const place of changed) send(server, place);
}

function show(server: MeetingServer, guests: Place[], video_status: DeviceStatus) {
  const changed = guests
    .filter(({ member }) => member.mem_device_type !== DeviceType.phone)
    .filter(({ member }) => member.video_status !== video_status);
  updateMembers(server, 'user.video_changed', changed, { video_status, video_type: 1 });
  for (const place of changed) send(server, place);
}

/** The room to which somebody belongs now. Where they may choose a group, they do. */
function chooseRoom(server: MeetingServer, main: Meeting, member: Member): Meeting {
  if (main.group.state !== GroupState.running) return main;
  const groups = groupsOf(server.store, main);
  if (!member.group_uuid && main.settings.is_allow_group_select && groups.length) {
    assign(server, main, [member], pick(groups).uuid);
  }
  return groups.find(({ uuid }) => uuid === member.group_uuid) ?? main;
}

function moveToOwnRoom(server: MeetingServer, memid: string) {
  const place = findPlace(server.store, memid);
  if (place?.member.mem_type !== MemType.meeting) return;
  const room = chooseRoom(server, mainOf(server.store, place.room), place.member);
  if (room === place.room) return;
  const { member } = place;
  const { audio_status, video_status } = member;
  moveTo(server, place, room);
  speak(server, [{ room, member }], audio_status);
  show(server, [{ room, member }], video_status);
}

/** Everybody takes some time to find their way. */
function moveSoon(server: MeetingServer, guests: Place[]) {
  for (const { member } of guests) {
    server.later(500 + Math.random() * 2500, () => moveToOwnRoom(server, member.memid));
  }
}

type Reaction = (server: MeetingServer, guests: Place[], payload: Partial<Member & Meeting>) => void;

const reactions: Record<string, Reaction> = {
  'require.mute': (server, guests) => speak(server, guests, off),
  'request.unmute': (server, guests) => speak(server, guests, on),
  'require.off_video': (server, guests) => show(server, guests, off),
  'request.open_video': (server, guests) => show(server, guests, on),
  'require.join_meeting': (server, guests) => {
    speak(server, guests, off);
    show(server, guests, off);
  },
  'conf.setting_changed': (server, guests, { settings }) => {
    if (settings?.is_mute_all) speak(server, guests, off);
  },
  'conf.group_start': moveSoon,
  'conf.group_open_start': moveSoon,
  'conf.group_close': moveSoon,
  'conf.group_move': (server, guests, { memid }) => {
    const moved = guests.filter(({ member }) => member.memid === memid);
    moveSoon(server, moved);
  },
};

/** Guests do what they are asked, as their applications would. */
export const guestsOf = (server: MeetingServer) => ({
  hear(room: Meeting, members: Member[], { event, payload }: PushMessage) {
    const react = reactions[event];
    if (!react) return;
    const guests = members
      .filter((member) => isGuest(member) && member.role !== Role.host) // nobody mutes the host
      .map((member) => ({ room, member }));
    react(server, guests, payload);
  },
});
