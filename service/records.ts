import { CreateMeetModel, JoinType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { formatMeetingNumber } from '../src/core/meetingNumber';
import type { MeetingServer } from './MeetingServer';
import { hostOf } from './rooms';
import type { Meeting, Member } from './Store';

/** Returns the text of an invitation. The client puts the name of the inviting user before it. */
export function invitation(
  url: string,
  { theme, confid, password }: Pick<Meeting, 'theme' | 'confid' | 'password'>,
) {
  const link = `${url}/webmeeting/?uuid=${Buffer.from(`${confid}|${password}`).toString('base64')}`;
  const lines = ['邀请您参加会议', `会议主题：${theme}`, `会议号码：${formatMeetingNumber(confid)}`];
  if (password) lines.push(`会议密码：${password}`);
  return [...lines, '点击链接直接加入会议：', link].join('\n');
}

/** Returns the record of a meeting that clients get. */
export const meetingRecord = ({ url, store }: MeetingServer, meeting: Meeting) =>
  CreateMeetModel.write({
    ...meeting,
    status: Number(store.meetings.has(meeting.uuid)),
    share_text: invitation(url, meeting),
  });

/**
 * Returns the settings of a meeting whose host is there. With `is_allow_join_before_host` 0, clients that can't see the
 * host would reject the join.
 */
const settingsWithHost = ({ settings }: Meeting) => ({
  ...settings,
  is_allow_join_before_host: settings.is_allow_join_before_host || 1,
});

/** Returns the record for users who know the number of the meeting, but aren't members. It has no password. */
export function recordForNonMembers(server: MeetingServer, meeting: Meeting) {
  const settings = hostOf(server.store, meeting) ? settingsWithHost(meeting) : meeting.settings;
  return meetingRecord(server, { ...meeting, settings, password: '', live_password: '' });
}

/** Returns the response to a member who joins a meeting, which is also pushed to members who are moved. */
export function entryReply(server: MeetingServer, meeting: Meeting, member: Member, joinType: JoinType) {
  const settings = settingsWithHost(meeting);
  const { participant_join_mute_type: mute, is_mute_all, is_open_participant_video_when_join } = settings;
  const isHost = member.role === Role.host;
  const isMutedByHost = server.store.presence.get(member.memid)?.muted;
  const muted = isMutedByHost || is_mute_all || mute === 1 || (mute === 2 && meeting.members.size > 6);
  return {
    conf: meetingRecord(server, { ...meeting, settings }),
    mem: member,
    join_param: {
      join_type: member.mem_type === MemType.waiting ? JoinType.waitingRoom : joinType,
      is_audio_off: Number(muted && !isHost),
      is_video_off: Number(!is_open_participant_video_when_join && !isHost),
      zone_url: server.url,
      live_url: '',
    },
  };
}

/** Fields that clients need even if they are 0 or empty. */
const REQUIRED_FIELDS = ['data', 'memlist', 'mem_seq', 'join_type', 'is_audio_off', 'is_video_off'];

/** Returns a copy of a response or payload for the variant `sparseRecords`. */
export const withoutEmptyFields = <T extends object | undefined>(content: T): T =>
  content &&
  JSON.parse(JSON.stringify(content), function (this: unknown, key, value) {
    const isEmpty = [0, '', null].includes(value) || (Array.isArray(value) && !value.length);
    return isEmpty && !Array.isArray(this) && !REQUIRED_FIELDS.includes(key) ? undefined : value;
  });
