import { userDefault } from '../core/UserDefault';
import { operation } from './operation';
import { MeetSetUiModel } from './records/configuration';
import { listOf, record, required } from './records/record';
import { firstItem } from './reply';
import { get, post } from './transport';

const Items = record({ cc: required(listOf(MeetSetUiModel)) });

/** Loads the user's default settings for meetings. */
export const httpGetMeetSettingUI = operation(
  () => get('/psc/v1/querymeetingconfigbytype', { type: 1, userid: userDefault.userid.value }),
  { read: (reply) => firstItem(Items)(reply).cc! },
);

/** Sets all of these items to the same value. */
export const httpUpdateMeetSettingUI = operation(
  ({ items, value }: { items: MeetSetUiModel[]; value: string }) =>
    post('/psc/v1/writemeetinguserconfig', {
      uc: items.map(({ id }) => ({ cid: id, userid: userDefault.userid.value, configvalue: value })),
    }),
);
