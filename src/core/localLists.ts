import { clock } from './clock';
import { readJson } from './json';
import { formatMeetingNumber } from './meetingNumber';
import type { Setting } from './Setting';
import { userDefault } from './UserDefault';

/** A meeting that was joined from this device. */
interface MeetingHistoryModel {
  /** The number as it is shown. */
  meetingid: string;
  /** When, in microseconds since 1970. */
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

/** The meetings joined from this device, newest first. */
export const getMeetingHistory = (): MeetingHistoryModel[] =>
  userDefault.meetingHistory.value.flatMap((text) => readJson<MeetingHistoryModel>(text) ?? []);

/** Puts a meeting on top of the history, once. */
export function setMeetingHistory(entry: MeetingHistoryModel) {
  const others = userDefault.meetingHistory.value.filter(
    (text) => readJson<MeetingHistoryModel>(text)?.meetingid !== entry.meetingid,
  );
  userDefault.meetingHistory.value = [JSON.stringify(entry), ...others];
}

/** Keeps a meeting that was joined just now. */
export const keepInHistory = (confid: string | undefined, theme = '') =>
  setMeetingHistory({ meetingid: formatMeetingNumber(confid), currentdate: clock.now() * 1000, theme });

export function removeAllMeetingHistory() {
  userDefault.meetingHistory.value = [];
}

/** The meetings kept to join later: texts of JSON by meeting uuid. */
export const getBeJoinMeeting = () => readMap(userDefault.beJoinMeeting);

export function addBeJoinMeeting(value: string, uuid: string) {
  if (value && uuid) changeMap(userDefault.beJoinMeeting, uuid, value);
}

export function deleteBeJoinMeeting(uuid: string) {
  if (uuid in getBeJoinMeeting()) changeMap(userDefault.beJoinMeeting, uuid);
}

/** The device's calendar entries by the reservation that they belong to. */
export const getLocalCalendar = () => readMap(userDefault.localCalendar);
export const setLocalCalendar = (event: string, reservation: string) =>
  changeMap(userDefault.localCalendar, reservation, event);
export const deleteLocalCalendar = (reservation: string) => changeMap(userDefault.localCalendar, reservation);
