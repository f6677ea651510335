/*
 * Lets the host and co-hosts control a running meeting: its settings, muting everybody, the cloud
 * recording and its end. The minimum rank is declared with each route, and a handler adds a check
 * of its own where the right depends on the input. Changes of settings, including muting, go
 * through `changeSettings`, while the recording is a small state machine driven by the table
 * `recordingActions`.
 */
import * as v from 'valibot';
import { CloudRecord, RecordingState } from '../../src/api/records/meeting';
import { Role } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { broadcastMeetingEvent } from '../announce';
import { changeSettings, endMeeting, groupSettings } from '../attendance';
import { flag, integer } from '../input';
import { Refusal } from '../Refusal';
import { memberRoute, Rank } from '../rights';
import { defaultSettings, mainMeetingOf } from '../rooms';

const MEETING_PATH = '/cc/v1/conferences/:uuid';
/**
 * Derived from the defaults, so a setting added there is accepted here without further changes.
 * Each field is optional, because clients send just what they want to change.
 */
const settingFields = v.entriesFromList(
  Object.keys(defaultSettings) as (keyof typeof defaultSettings)[],
  v.optional(v.pipe(integer, v.minValue(0))),
);

/** The settings that only the host may change. */
const hostSettings = ['share_priviledge_type', ...groupSettings];

const { off, on, paused } = RecordingState;

/**
 * The actions on the cloud recording, with the states in which they are possible, the next state and the push message.
 */
const recordingActions = {
  [CloudRecord.start]: { from: [off], to: on, event: 'conf.cloud_recording_started' },
  [CloudRecord.pause]: { from: [on], to: paused, event: 'conf.cloud_recording_paused' },
  [CloudRecord.resume]: { from: [paused], to: on, event: 'conf.cloud_recording_resumed' },
  [CloudRecord.stop]: { from: [on, paused], to: off, event: 'conf.cloud_recording_stoped' },
};

export const controlRoutes = [
  memberRoute(
    `PUT ${MEETING_PATH}/settings`,
    Rank.coHost,
    settingFields,
    ({ server, meeting, me, input }) => {
      // Drops keys that aren't settings and settings that weren't sent, so that an absent field
      // can't overwrite a current value with undefined.
      const settings = Object.fromEntries(
        Object.entries(input).filter(([key, value]) => key in settingFields && value !== undefined),
      );
      if (!Object.keys(settings).length) throw new Refusal(ResultCode.badParameters, '没有可修改的设置');
      // One host setting is enough to refuse the whole request. As this precedes `changeSettings`,
      // a co-host who mixes allowed and forbidden settings changes none of them.
      if (me.role !== Role.host && hostSettings.some((key) => key in settings)) {
        throw new Refusal(ResultCode.denied, '只有主持人可以操作');
      }
      changeSettings(server, meeting, settings);
    },
  ),

  memberRoute(
    `PUT ${MEETING_PATH}/mute-all`,
    Rank.coHost,
    { mute: flag, is_allow_unmute_self: v.optional(flag) },
    ({ server, meeting, input }) => {
      // If the client leaves out the permission to unmute, the current one is passed on and so
      // stays as it is.
      const { is_allow_unmute_self = meeting.settings.is_allow_unmute_self } = input;
      changeSettings(server, meeting, { is_mute_all: input.mute, is_allow_unmute_self });
    },
  ),

  memberRoute(
    `POST ${MEETING_PATH}/cloud-recording`,
    Rank.coHost,
    { action: v.enum(CloudRecord) },
    ({ server, meeting, me, input }) => {
      const { from, to, event } = recordingActions[input.action];
      // A meeting that has no status yet is compared as 0. For example, pausing is possible from
      // `on`, so a second pause finds `paused` and is refused with 303030.
      if (!from.includes(meeting.cloud_recording_status ?? 0)) {
        throw new Refusal(
          303030,
          input.action === CloudRecord.start ? '本场会议正在录制' : '当前录制状态不支持此操作',
        );
      }
      // The status belongs to the room of the request, which may be a group, whereas the mark for
      // the history is set on the main meeting. No action here clears that mark, so it outlasts
      // the stop.
      meeting.cloud_recording_status = to;
      mainMeetingOf(server.store, meeting).recorded = true;
      broadcastMeetingEvent(server, meeting, event, { memid: me.memid });
    },
  ),

  memberRoute(`POST ${MEETING_PATH}/dismiss`, Rank.host, {}, ({ server, meeting }) =>
    endMeeting(server, meeting),
  ),
];
