import {
  boolean,
  fieldsOf,
  listOf,
  number,
  required,
  type Schema,
  sparseRecord,
  string,
} from '../api/records/record';
import type { HostChannels } from './protocol';

/** The type of a verified result. All fields are optional, and a union of strings is just a string. */
type Loose<T> = T extends string
  ? string
  : T extends number
    ? number
    : T extends readonly (infer Item)[]
      ? Loose<Item>[]
      : T extends object
        ? { [Key in keyof T]?: Loose<T[Key]> }
        : T;
type ResultOf<Method> = Method extends (...given: never) => infer Value ? Value : never;
type ResultSchemas<Methods> = {
  [Name in keyof Methods as undefined extends ResultOf<Methods[Name]> ? never : Name]: Schema<
    Loose<ResultOf<Methods[Name]>>
  >;
};

const orNull = <T>(schema: Schema<T>): Schema<T | null> => ({
  ...schema,
  read: (json) => (json === null ? null : schema.read(json)),
});

/** Verifies the results of the host app's methods. */
export const resultSchemas: { [Name in keyof HostChannels]: ResultSchemas<HostChannels[Name]> } = {
  application: {
    checkDevice: number,
    createLocalCalendarEvent: orNull(string),
    updateLocalCalendarEvent: orNull(string),
    deleteLocalCalendarEvent: string,
  },
  device: {
    getDeviceInfo: sparseRecord({
      ...fieldsOf(required(string), 'manufacturer', 'model', 'id'),
      sdkInt: required(number),
    }),
  },
  permissions: { request: string },
  cookies: {},
  files: { getExternalStorageDirectory: string },
  contacts: {
    getContacts: listOf(sparseRecord({ name: required(string), phones: required(listOf(string)) })),
  },
  clipboard: { getText: string },
  orientation: {},
  systemBars: {},
  audioRoute: {
    getAudioOutputs: listOf(sparseRecord(fieldsOf(required(string), 'deviceId', 'label'))),
    selectedAudioOutput: string,
  },
  backgroundExecution: {
    initialize: boolean,
    enableBackgroundExecution: boolean,
    disableBackgroundExecution: boolean,
  },
  screenLight: {},
  captureBlocking: {},
  resourceUsage: {
    getResourceUsage: sparseRecord({
      cpuInUseByApp: number,
      ...fieldsOf(required(number), 'memoryInUseByApp', 'allMemory'),
    }),
  },
  captcha: { show: orNull(sparseRecord({ validate: required(string) })) },
  fileLog: {},
  crashReports: { initBugly: string },
};
