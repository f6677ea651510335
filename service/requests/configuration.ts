/*
 * Answers requests for a user's personal settings and meeting templates, and takes two kinds of
 * client reports. The settings that a user has changed are kept in the user's `configuration` map
 * by item id, and the shared item list is merged in on reading, so that the map holds no defaults.
 * Templates are read from the store in two steps: the rule list leaves out `details`, and a second
 * request fetches them for chosen ids.
 */
import * as v from 'valibot';
import { MeetSetUiModel } from '../../src/api/records/configuration';
import { TDetails, TemplateHttpModel } from '../../src/api/records/template';
import { ResultCode } from '../../src/api/resultCodes';
import { count, filter, text } from '../input';
import { markArrived } from '../presence';
import { Refusal } from '../Refusal';
import { route } from '../router';

/** The configuration items of all users, with their defaults. */
const configurationItems = [
  { id: 10, titlekey: 'is_enable_waiting_room', title: '使用等待室', defaultvalue: '0' },
  { id: 15, titlekey: 'pmi_password', title: '会议密码', defaultvalue: '' },
  { id: 16, titlekey: 'is_enable_pmi', title: '使用个人会议号', defaultvalue: '1' },
  { id: 20, titlekey: 'is_open_participant_video_when_join', title: '入会时视频开启', defaultvalue: '1' },
  { id: 27, titlekey: 'participant_join_mute_type', title: '成员入会静音', defaultvalue: '0' },
  { id: 36, titlekey: 'is_play_audio_when_join', title: '成员进入时播放提示音', defaultvalue: '0' },
];

/**
 * The picklist admits just the ids of the list above, so no unknown key can get into a user's map.
 */
const itemValue = v.object({
  cid: v.picklist(configurationItems.map(({ id }) => id)),
  userid: text,
  configvalue: text,
});

export const configurationRoutes = [
  route('GET /psc/v1/querymeetingconfigbytype', {}, ({ user }) => {
    // The default and the user's value stay separate: for item 10, a user without a stored choice
    // gets `defaultvalue` '0' and `userconfigvalue` ''.
    const cc = configurationItems.map((item) =>
      MeetSetUiModel.write({ type: '1', ...item, userconfigvalue: user.configuration.get(item.id) ?? '' }),
    );
    return { data: [{ cc }] };
  }),

  route('POST /psc/v1/writemeetinguserconfig', { uc: v.array(itemValue) }, ({ user, input: { uc } }) => {
    // Checks the whole list before the first write, so that a list with one foreign `userid`
    // changes nothing. `userid` arrives as text, hence the conversion of the numeric id.
    if (uc.some(({ userid }) => userid !== String(user.id)))
      throw new Refusal(ResultCode.denied, '只能修改自己的设置');
    // If a `cid` occurs twice, the later value wins.
    for (const { cid, configvalue } of uc) user.configuration.set(cid, configvalue);
  }),

  // the service doesn't store quality samples
  route('POST /psc/v1/createqos', {}, () => {}),
  route('POST /cc/v1/running/report_device_info', {}, ({ server, claims }) => {
    if (claims.memid) markArrived(server, claims.memid);
  }),
];

/** A filter of which one condition has to match. */
const anyOf = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ or: v.array(v.object({ ruleid: v.pipe(v.string(), v.transform(Number)) })) }),
);

export const templateRoutes = [
  route('GET /sso/v1/rule', { filter }, ({ server, user }) => ({
    data: server.store.templates
      .filter(({ userid }) => userid === user.id)
      .map((template) => TemplateHttpModel.write({ ...template, details: undefined })),
  })),

  route(
    'GET /sso/v1/ruledetails',
    { filter: anyOf, rowcount: v.optional(count) },
    ({ server, user, input }) => {
      // The schema has already turned the ids into numbers: `{"or":[{"ruleid":"7"}]}` gives `[7]`,
      // which can be compared with template ids.
      const wanted = input.filter.or.map(({ ruleid }) => ruleid);
      // Ids of other users' templates are skipped silently instead of being refused.
      const own = server.store.templates.filter(
        ({ userid, id }) => userid === user.id && wanted.includes(id ?? 0),
      );
      return { data: own.flatMap(({ details = [] }) => details.map((group) => TDetails.write(group))) };
    },
  ),
];
