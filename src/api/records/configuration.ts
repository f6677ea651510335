import { fieldsOf, integer, record, string, type TypeOf } from './record';

/** One default setting: the default of the service and the user's own value. */
export const MeetSetUiModel = record({
  ...fieldsOf(integer, 'id', 'pid', 'topid'),
  ...fieldsOf(string, 'type', 'title', 'titletip', 'desc', 'desctip', 'onoff', 'uitype', 'uitext', 'uivalue'),
  ...fieldsOf(string, 'uitip', 'titlekey', 'defaultvalue', 'userconfigvalue'),
});
export type MeetSetUiModel = TypeOf<typeof MeetSetUiModel>;
