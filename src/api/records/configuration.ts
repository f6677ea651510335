import { all, integer, record, type TypeOf, text } from './record';

/** One default setting: the default of the service and the user's own value. */
export const MeetSetUiModel = record({
  ...all(integer, 'id', 'pid', 'topid'),
  ...all(text, 'type', 'title', 'titletip', 'desc', 'desctip', 'onoff', 'uitype', 'uitext', 'uivalue'),
  ...all(text, 'uitip', 'titlekey', 'defaultvalue', 'userconfigvalue'),
});
export type MeetSetUiModel = TypeOf<typeof MeetSetUiModel>;
