import { signal } from '@preact/signals';
import { AppConfig } from '../core/AppConfig';
import { RecentlySaved } from '../core/RecentlySaved';
import { userDefault } from '../core/UserDefault';
import { accountId } from './accountId';
import { httpGetMeetSettingUI, httpUpdateMeetSettingUI } from './configuration';
import { DEVICE_TYPE } from './meeting';
import type { Outcome } from './operation';
import type { MeetSetUiModel } from './records/configuration';
import { ConferenceType, type CreateMeetModel } from './records/meeting';

/** The user's default settings, as they were last loaded. */
export const setModels = signal<MeetSetUiModel[]>([]);
let isLoaded = false;
// otherwise a meeting would get the password of the previous user
userDefault.userid.subscribe(() => {
  setModels.value = [];
  isLoaded = false;
});

/** Whether the defaults were loaded. Before that, it is unknown whether the user's meetings need a password. */
export const areDefaultsKnown = () => isLoaded;

const savedItems = new RecentlySaved<MeetSetUiModel>();

const withItem = (items: readonly MeetSetUiModel[], item: MeetSetUiModel) => [
  ...items.filter(({ titlekey }) => titlekey !== item.titlekey),
  item,
];

/** Reloads the defaults. Returns false if that failed, and then keeps the previous ones. */
export async function updateSetModels(): Promise<boolean> {
  const items = await httpGetMeetSettingUI();
  if (items.ok) {
    setModels.value = savedItems.values.reduce(withItem, items.value);
    isLoaded = true;
  }
  return items.ok;
}

const settingItem = (titlekey: string, id: number, userconfigvalue: string) => (): MeetSetUiModel =>
  setModels.value.find((model) => model.titlekey === titlekey) ?? { id, titlekey, userconfigvalue };

/** Returns the user's value of an item, or else the default of the service. */
export const defaultOf = ({ userconfigvalue, defaultvalue = '' }: MeetSetUiModel) =>
  userconfigvalue || defaultvalue;

/** Saves the user's value of an item. */
export async function saveDefault(model: MeetSetUiModel, value: string): Promise<Outcome<unknown>> {
  const outcome = await httpUpdateMeetSettingUI({ items: [model], value });
  if (outcome.ok) {
    const item = { ...model, userconfigvalue: value };
    savedItems.add(item);
    setModels.value = withItem(setModels.value, item);
  }
  return outcome;
}

export const joinPromptOn = settingItem('is_play_audio_when_join', 36, '0');
export const joinMeetOpenVideo = settingItem('is_open_participant_video_when_join', 20, '1');
export const joinMeetMute = settingItem('participant_join_mute_type', 27, '0');
export const waitRoomEnable = settingItem('is_enable_waiting_room', 10, '0');
export const meetPassWord = settingItem('pmi_password', 15, '');

const SETTINGS = [
  'participant_join_mute_type',
  'is_open_participant_video_when_join',
  'is_enable_waiting_room',
] as const;

/**
 * Creates the request body for an instant meeting from the user's defaults. Values that aren't numbers are left out.
 */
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
    userdevice: DEVICE_TYPE,
    version: AppConfig.version,
    username: userDefault.userName.value,
    usertel: userDefault.userTel.value,
    accid: accountId(),
  };
}
