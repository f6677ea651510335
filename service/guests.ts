import { GroupState } from '../src/api/records/meeting';
import { DeviceStatus, DeviceType, MemType, Role } from '../src/api/records/member';
import { change, moveTo } from './attendance';
import { assign } from './groups';
import { groupsOf, isGuest, mainOf, type Place, whereIs } from './rooms';
import type { Site } from './Site';
import type { Meeting, Member, Presence, PushMessage } from './World';

const { on, off } = DeviceStatus;

export const pick = <T>(list: ArrayLike<T>): T => list[Math.floor(Math.random() * list.length)]!;

/** No application has to arrive. */
export const guestPresence = (): Presence => ({ session: '', machine: '', media: false, arrived: true });

/** Whoever shows a picture is really seen, and from then on heard. */
export function send(site: Site, { room, member }: Place) {
  const { memid, username: displayName, audio_status, video_status } = member;
  const presence = site.world.presence.get(memid);
  if (!presence) return;
  presence.media ||= video_status === on;
  if (!presence.media) return;
  const [camera, microphone] = [video_status === on, audio_status === on];
  site.sfu.addSource(room.uuid, memid, { displayName, camera, microphone });
}

export function speak(site: Site, guests: Place[], audio_status: DeviceStatus) {
  const changed = guests.filter(({ member }) => member.audio_status !== audio_status);
  change(site, 'user.audio_changed', changed, { audio_status, audio_type: 1 });
  for (const place of changed) send(site, place);
}

function show(site: Site, guests: Place[], video_status: DeviceStatus) {
  const changed = guests
    .filter(({ member }) => member.mem_device_type !== DeviceType.phone)
    .filter(({ member }) => member.video_status !== video_status);
  change(site, 'user.video_changed', changed, { video_status, video_type: 1 });
  for (const place of changed) send(site, place);
}

/** The room to which somebody belongs now. Where they may choose a group, they do. */
function chooseRoom(site: Site, main: Meeting, member: Member): Meeting {
  if (main.group.state !== GroupState.running) return main;
  const groups = groupsOf(site.world, main);
  if (!member.group_uuid && main.settings.is_allow_group_select && groups.length) {
    assign(site, main, [member], pick(groups).uuid);
  }
  return groups.find(({ uuid }) => uuid === member.group_uuid) ?? main;
}

function goWhereOneBelongs(site: Site, memid: string) {
  const place = whereIs(site.world, memid);
  if (place?.member.mem_type !== MemType.meeting) return;
  const room = chooseRoom(site, mainOf(site.world, place.room), place.member);
  if (room === place.room) return;
  const { member } = place;
  const { audio_status, video_status } = member;
  moveTo(site, place, room);
  speak(site, [{ room, member }], audio_status);
  show(site, [{ room, member }], video_status);
}

/** Everybody takes some time to find their way. */
function goOn(site: Site, guests: Place[]) {
  for (const { member } of guests) {
    site.later(500 + Math.random() * 2500, () => goWhereOneBelongs(site, member.memid));
  }
}

type Reaction = (site: Site, guests: Place[], payload: Partial<Member & Meeting>) => void;

const reactions: Record<string, Reaction> = {
  'require.mute': (site, guests) => speak(site, guests, off),
  'request.unmute': (site, guests) => speak(site, guests, on),
  'require.off_video': (site, guests) => show(site, guests, off),
  'request.open_video': (site, guests) => show(site, guests, on),
  'require.join_meeting': (site, guests) => {
    speak(site, guests, off);
    show(site, guests, off);
  },
  'conf.setting_changed': (site, guests, { settings }) => {
    if (settings?.is_mute_all) speak(site, guests, off);
  },
  'conf.group_start': goOn,
  'conf.group_open_start': goOn,
  'conf.group_close': goOn,
  'conf.group_move': (site, guests, { memid }) => {
    const moved = guests.filter(({ member }) => member.memid === memid);
    goOn(site, moved);
  },
};

/** Guests do what they are asked, as their applications would. */
export const guestsOf = (site: Site) => ({
  hear(room: Meeting, members: Member[], { event, payload }: PushMessage) {
    const react = reactions[event];
    if (!react) return;
    const guests = members
      .filter((member) => isGuest(member) && member.role !== Role.host) // nobody mutes the host
      .map((member) => ({ room, member }));
    react(site, guests, payload);
  },
});
