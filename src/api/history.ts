import { userDefault } from '../core/UserDefault';
import { WRONG_INPUT } from './failures';
import { operation } from './operation';
import { MeetingHistoryMemberResultModel, MeetingHistoryResultModel } from './records/history';
import { get } from './transport';

interface Search {
  page: number;
  theme?: string;
  /** The host's name. */
  createuname?: string;
  /** May contain the separators of a displayed number, as in 1234-5678. */
  confid?: string;
}

/** Loads one page of the user's past meetings that match the search, newest first. */
export const httpGetMeetingHistory = operation(
  ({ page, theme, createuname, confid }: Search) =>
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

/** Loads the members of a past meeting, with one entry for each time that they joined. */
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
