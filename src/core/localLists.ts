import { clock } from './clock';
import { readJson } from './json';
import { formatMeetingNumber } from './meetingNumber';
import type { Setting } from './Setting';
import { userDefault } from './UserDefault';

/** A meeting that the user has joined on this device. */
export interface MeetingHistoryModel {
  /** The formatted number. */
  meetingid: string;
  /** The time of joining, in microseconds since 1970. */
  currentdate: number;
  theme: string;
}

function readMap(setting: Setting<string | undefined>): Record<string, string> {
  const map = readJson<Record<string, string>>(setting.value);
  return map && typeof map === 'object' && !Array.isArray(map) ? map : {};
}

function changeMap(setting: Setting<string | undefined>, key: string, value?: string): boolean {
  const { [key]: _, ...rest } = readMap(setting);
  return setting.save(JSON.stringify(value === undefined ? rest : { ...rest, [key]: value }));
}

/** Returns the meetings that the user has joined on this device, newest first. */
export const getMeetingHistory = (): MeetingHistoryModel[] =>
  userDefault.meetingHistory.value.flatMap((text) => readJson<MeetingHistoryModel>(text) ?? []);

/** Adds a meeting to the top of the history, and removes its previous entry. */
export function setMeetingHistory(entry: MeetingHistoryModel) {
  const others = userDefault.meetingHistory.value.filter(
    (text) => readJson<MeetingHistoryModel>(text)?.meetingid !== entry.meetingid,
  );
  userDefault.meetingHistory.value = [JSON.stringify(entry), ...others];
}

/** Adds a meeting that the user has just joined. */
export const keepInHistory = (confid: string | undefined, theme = '') =>
  setMeetingHistory({ meetingid: formatMeetingNumber(confid), currentdate: clock.now() * 1000, theme });

export function removeAllMeetingHistory() {
  userDefault.meetingHistory.value = [];
}

/** Returns the meetings that the user wants to join later, as JSON by meeting uuid. */
export const getBeJoinMeeting = () => readMap(userDefault.beJoinMeeting);

export function addBeJoinMeeting(value: string, uuid: string) {
  if (value && uuid) changeMap(userDefault.beJoinMeeting, uuid, value);
}

export function deleteBeJoinMeeting(uuid: string) {
  if (uuid in getBeJoinMeeting()) changeMap(userDefault.beJoinMeeting, uuid);
}

/** Returns the ids of the device's calendar entries by `reserve_id`. */
export const getLocalCalendar = () => readMap(userDefault.localCalendar);
export const setLocalCalendar = (event: string, reservation: string) =>
  changeMap(userDefault.localCalendar, reservation, event);
export const deleteLocalCalendar = (reservation: string) => changeMap(userDefault.localCalendar, reservation);
