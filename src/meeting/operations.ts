import { failureOf, type HttpErrorModel } from '../api/failures';
import { httpMeetingCloudRecord, httpUpdateMeetingSet } from '../api/meeting';
import type { Outcome } from '../api/operation';
import * as participants from '../api/participants';
import { CloudRecord, type Settings } from '../api/records/meeting';
import { type MemberDataModel, Transfer } from '../api/records/member';
import { failed } from '../core/result';
import type { Meeting } from './Meeting';

type Somebody = Pick<MemberDataModel, 'memid' | 'mem_type'>;

interface Operation {
  send(meeting: Meeting, ...args: never[]): Promise<Outcome<unknown>>;
  /** Nothing is told when it worked: everybody sees it. */
  quiet?: boolean;
  /** Whoever asks shows by themselves that they wait, as a switch does. */
  isShown?: boolean;
  /** What is told when it failed, in place of the service's own words. */
  failure?(error: HttpErrorModel): string;
}

const transfer = ({ at }: Meeting, action: Transfer, memids: string[]) =>
  participants.httpTransferRoom({ ...at, action, memids });
const transferFailure = (error: HttpErrorModel) => failureOf('操作失败', error);
const record = (action: CloudRecord) => ({
  send: ({ at }: Meeting) => httpMeetingCloudRecord({ ...at, action }),
  quiet: true,
});

/**
 * What is asked of the service about the meeting and its members. Nothing changes here by asking: the push channel
 * tells everybody what has changed.
 */
const operations = {
  /** Mutes everybody, or lifts that. */
  setupAllMute: {
    send: ({ at, settings }: Meeting, mute: boolean) =>
      participants.httpSetupAllMute({
        ...at,
        mute,
        is_allow_unmute_self: settings.value.is_allow_unmute_self,
      }),
    failure: () => '操作失败',
  },
  setupMemberAudioStatus: {
    send: ({ at }: Meeting, mute: boolean, { memid }: Somebody) =>
      participants.httpSetupMemberAudioStatus({ ...at, mute, memid }),
  },
  setupMemberVideoStatus: {
    send: ({ at }: Meeting, off: boolean, { memid }: Somebody) =>
      participants.httpSetupMemberVideoStatus({ ...at, off, memid }),
  },
  setupSpotlightedVideo: {
    send: ({ at }: Meeting, isSpotlight: boolean, { memid }: Somebody) =>
      participants.httpSetUpSpotlightVideo({ ...at, isSpotlight, memid }),
  },
  makeHost: {
    send: ({ at }: Meeting, { memid }: Somebody) => participants.httpSetupHost({ ...at, memid }),
  },
  makeCoHost: {
    send: ({ at }: Meeting, { memid }: Somebody) =>
      participants.httpSetupCoHost({ ...at, memid, isCoHost: true }),
  },
  revokeCoHost: {
    send: ({ at }: Meeting, { memid }: Somebody) =>
      participants.httpSetupCoHost({ ...at, memid, isCoHost: false }),
  },
  /** The creator of the meeting becomes its host again. */
  takeBackHost: { send: ({ at }: Meeting) => participants.httpTakeBackHost(at) },
  /** Raises or lowers the own hand. */
  memberHandleUp: {
    send: async ({ at, members }: Meeting, isUp: boolean, reason = ''): Promise<Outcome<unknown>> =>
      members.selfMember.isLeading
        ? failed({ result: '', msg: '只有普通参会人可以举手' })
        : participants.httpHandleUp({ ...at, isUp, reason }),
  },
  memberHandleDown: {
    send: ({ at }: Meeting, { memid }: Somebody) => participants.httpSetMemberHandleDown({ ...at, memid }),
  },
  allMemberHandleDown: { send: ({ at }: Meeting) => participants.httpAllMemberHandleDown(at) },
  changeMyName: {
    send: ({ at }: Meeting, username: string) => participants.httpChangeSelfName({ ...at, username }),
    quiet: true,
  },
  changeMemberName: {
    send: ({ at }: Meeting, username: string, { memid, mem_type }: Somebody) =>
      participants.httpChangeMeetingMemberName({ ...at, memid, mem_type, username }),
    quiet: true,
  },
  removeMember: {
    send: ({ at }: Meeting, { memid, mem_type }: Somebody, mayRejoin: boolean) =>
      participants.httpRemoveMeetingMember({ ...at, memid, mem_type, mayRejoin }),
    quiet: true,
  },
  closeMemberShare: {
    send: ({ at }: Meeting, { memid }: Somebody) => participants.httpCloseMemberShare({ ...at, memid }),
  },
  moveToWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: Somebody) =>
      transfer(meeting, Transfer.intoWaitingRoom, [memid]),
    failure: transferFailure,
  },
  agreeWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: Somebody) => transfer(meeting, Transfer.intoMeeting, [memid]),
    failure: transferFailure,
  },
  agreeAllWaitingRoom: {
    send: (meeting: Meeting) =>
      transfer(
        meeting,
        Transfer.intoMeeting,
        meeting.waitingRoom.waitingMembers.value.map(({ memid }) => memid),
      ),
    failure: transferFailure,
  },
  updateMeetingSetting: {
    send: ({ at }: Meeting, settings: Settings) => httpUpdateMeetingSet({ ...at, settings }),
    isShown: true,
  },
  cloudRecordStart: record(CloudRecord.start),
  cloudRecordPause: record(CloudRecord.pause),
  cloudRecordContinue: record(CloudRecord.resume),
  cloudRecordStop: record(CloudRecord.stop),
} satisfies Record<string, Operation>;

type Arguments<Row> = Row extends { send(meeting: Meeting, ...args: infer Args): unknown } ? Args : never;

/** Each tells the person how it went and answers the same. */
export type Operations = {
  [Name in keyof typeof operations]: (
    ...args: Arguments<(typeof operations)[Name]>
  ) => Promise<Outcome<unknown>>;
};

export function operationsOf(meeting: Meeting): Operations {
  const bound = Object.entries<Operation>(operations).map(([name, { send, quiet, isShown, failure }]) => {
    const run = async (...args: never[]) => {
      const asked = send(meeting, ...args);
      if (!isShown) meeting.events.emit('asked', asked);
      const outcome = await asked;
      if (!outcome.ok) {
        meeting.tell(failure ? failure(outcome.error) : outcome.error.msg, 'fail');
      } else if (!quiet) meeting.tell('操作成功', 'complete');
      return outcome;
    };
    return [name, run];
  });
  return Object.fromEntries(bound);
}
