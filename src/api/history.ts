import { userDefault } from '../core/UserDefault';
import { WRONG_INPUT } from './failures';
import { operation } from './operation';
import { MeetingHistoryMemberResultModel, MeetingHistoryResultModel } from './records/history';
import { get } from './transport';

interface Wanted {
  page: number;
  theme?: string;
  /** The host's name. */
  createuname?: string;
  /** Also in the groups in which people read it. */
  confid?: string;
}

/** A page of the user's past meetings, the newest first: all of them, or those that match. */
export const httpGetMeetingHistory = operation(
  ({ page, theme, createuname, confid }: Wanted) =>
    get('/psc/v1/query/meeting/history', {
      theme,
      creatorName: createuname,
      confid: confid?.replace(/[-\s]/g, ''),
      pageindex: page,
      rowcount: '30',
      nopage: '1',
      fields: 'theme,start_time,confid,end_time,uuid,creator_name,conf_type,creator',
      sort: '-start_time',
    }),
  {
    check: ({ page }) => (page >= 0 && userDefault.userid.value ? undefined : WRONG_INPUT),
    read: MeetingHistoryResultModel.read,
  },
);

/** Who attended a past meeting, with every stay. */
export const httpGetMeetingHistoryMember = operation(
  (uuid: string | undefined) =>
    get('/psc/v1/query/meeting/history/member', {
      filter: JSON.stringify({ and: [{ cc_conf_member_history: '', conf_uuid: uuid, mem_type: 1 }] }),
      sort: 'create_time',
      fields: 'userid,username,mem_type,role,join_time,left_time,mem_type',
      nopage: 'Y',
    }),
  { check: (uuid) => (uuid ? undefined : WRONG_INPUT), read: MeetingHistoryMemberResultModel.read },
);
