import {
  all,
  type Kind,
  listOf,
  number,
  readableOf,
  required,
  sparseRecord,
  text,
  truth,
} from '../api/records/record';
import type { HostChannels } from './protocol';

/** What a record is read as: its fields may be absent, and a choice is a text or a number like any other. */
type Loose<T> = T extends string
  ? string
  : T extends number
    ? number
    : T extends readonly (infer Item)[]
      ? Loose<Item>[]
      : T extends object
        ? { [Key in keyof T]?: Loose<T[Key]> }
        : T;
type Answer<Method> = Method extends (...given: never) => infer Value ? Value : never;
type Answers<Methods> = {
  [Name in keyof Methods as undefined extends Answer<Methods[Name]> ? never : Name]: Kind<
    Loose<Answer<Methods[Name]>>
  >;
};

const orNothing = <T>(kind: Kind<T>): Kind<T | null> => ({
  ...kind,
  read: (json) => (json === null ? null : kind.read(json)),
});

/** What the host's answers look like. */
export const answers: { [Name in keyof HostChannels]: Answers<HostChannels[Name]> } = {
  application: {
    checkDevice: number,
    createLocalCalendarEvent: orNothing(text),
    updateLocalCalendarEvent: orNothing(text),
    deleteLocalCalendarEvent: text,
  },
  device: {
    getDeviceInfo: sparseRecord({
      ...all(required(text), 'manufacturer', 'model', 'id'),
      sdkInt: required(number),
    }),
  },
  permissions: { request: text },
  cookies: {},
  files: { getExternalStorageDirectory: text },
  contacts: {
    getContacts: readableOf(sparseRecord({ name: required(text), phones: required(listOf(text)) })),
  },
  clipboard: { getText: text },
  orientation: {},
  systemBars: {},
  audioRoute: {
    getAudioOutputs: listOf(sparseRecord(all(required(text), 'deviceId', 'label'))),
    selectedAudioOutput: text,
  },
  backgroundExecution: {
    initialize: truth,
    enableBackgroundExecution: truth,
    disableBackgroundExecution: truth,
  },
  screenLight: {},
  captureBlocking: {},
  resourceUsage: {
    getResourceUsage: sparseRecord({
      cpuInUseByApp: number,
      ...all(required(number), 'memoryInUseByApp', 'allMemory'),
    }),
  },
  captcha: { show: orNothing(sparseRecord({ validate: required(text) })) },
  fileLog: {},
  crashReports: { initBugly: text },
};
