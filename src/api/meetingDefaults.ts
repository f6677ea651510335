import { signal } from '@preact/signals';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { accountId } from './accountId';
import { httpGetMeetSettingUI, httpUpdateMeetSettingUI } from './configuration';
import { DEVICE } from './meeting';
import type { Outcome } from './operation';
import type { MeetSetUiModel } from './records/configuration';
import { ConferenceType, type CreateMeetModel } from './records/meeting';

/** The user's configuration items, as they were last fetched. */
export const setModels = signal<MeetSetUiModel[]>([]);
let isFetched = false;
// nobody meets under the password of who was signed in before
userDefault.userid.subscribe(() => {
  setModels.value = [];
  isFetched = false;
});

/** Until they have come, nobody knows whether the user always wants a password. */
export const areDefaultsKnown = () => isFetched;

/** How often an item was saved. */
let saved = 0;

/** Fetches the items anew, and answers whether they came; else the old ones stay. */
export async function updateSetModels(): Promise<boolean> {
  const before = saved;
  const items = await httpGetMeetSettingUI();
  // they may be as they were before that
  if (saved !== before) return updateSetModels();
  if (items.ok) {
    setModels.value = items.value;
    isFetched = true;
  }
  return items.ok;
}

const item = (titlekey: string, id: number, userconfigvalue: string) => (): MeetSetUiModel =>
  setModels.value.find((model) => model.titlekey === titlekey) ?? { id, titlekey, userconfigvalue };

/** The user's own value, else the service's default. */
export const defaultOf = ({ userconfigvalue, defaultvalue = '' }: MeetSetUiModel) =>
  userconfigvalue || defaultvalue;

/** Keeps a new value with the service. An item that was not fetched is there from then on. */
export async function saveDefault(model: MeetSetUiModel, value: string): Promise<Outcome<unknown>> {
  const outcome = await httpUpdateMeetSettingUI({ items: [model], value });
  if (outcome.ok) {
    saved++;
    const others = setModels.value.filter(({ titlekey }) => titlekey !== model.titlekey);
    setModels.value = [...others, { ...model, userconfigvalue: value }];
  }
  return outcome;
}

export const joinPromptOn = item('is_play_audio_when_join', 36, '0');
export const joinMeetOpenVideo = item('is_open_participant_video_when_join', 20, '1');
export const joinMeetMute = item('participant_join_mute_type', 27, '0');
export const waitRoomEnable = item('is_enable_waiting_room', 10, '0');
export const meetPassWord = item('pmi_password', 15, '');

const SETTINGS = [
  'participant_join_mute_type',
  'is_open_participant_video_when_join',
  'is_enable_waiting_room',
] as const;

/** An instant meeting as the user's defaults want it; what is no number there is left to the service. */
export function createMeetBody(): CreateMeetModel {
  const values = new Map(setModels.value.map((model) => [model.titlekey, defaultOf(model) || undefined]));
  const settings = SETTINGS.filter((key) => values.has(key))
    .map((key) => [key, Number(values.get(key) ?? 0)] as const)
    .filter(([, value]) => Number.isInteger(value));
  return {
    confid: values.get('is_enable_pmi') === '0' ? '' : userDefault.userMeetingid.value,
    password: values.get('pmi_password'),
    settings: Object.fromEntries(settings),
    conf_type: ConferenceType.video,
    userdevice: DEVICE,
    version: AppConfig.version,
    username: userDefault.userName.value,
    usertel: userDefault.userTel.value,
    accid: accountId(),
  };
}
