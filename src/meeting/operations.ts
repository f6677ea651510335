import { failureOf, type HttpErrorModel } from '../api/failures';
import { httpMeetingCloudRecord, httpUpdateMeetingSet } from '../api/meeting';
import type { Outcome } from '../api/operation';
import * as participants from '../api/participants';
import { CloudRecord, type Settings } from '../api/records/meeting';
import { type MemberDataModel, Transfer } from '../api/records/member';
import { failed } from '../core/result';
import type { Meeting } from './Meeting';
import type { Member } from './Member';

type MemberRef = Pick<MemberDataModel, 'memid' | 'mem_type'>;

interface Operation {
  send(meeting: Meeting, ...args: never[]): Promise<Outcome<unknown>>;
  /** Nothing is told when it worked: everybody sees it. */
  quiet?: boolean;
  /** Whoever asks shows by themselves that they wait, as a switch does. */
  isShown?: boolean;
  /** What is told when it failed, in place of the service's own words. */
  failure?(error: HttpErrorModel): string;
}

const transfer = ({ actor }: Meeting, action: Transfer, memids: string[]) =>
  participants.httpTransferRoom({ ...actor, action, memids });
const transferFailure = (error: HttpErrorModel) => failureOf('操作失败', error);
const record = (action: CloudRecord) => ({
  send: ({ actor }: Meeting) => httpMeetingCloudRecord({ ...actor, action }),
  quiet: true,
});

/**
 * What is asked of the service about the meeting and its members. Nothing changes here by asking: the push channel
 * tells everybody what has changed.
 */
const operations = {
  /** Mutes everybody, or lifts that. */
  setupAllMute: {
    send: ({ actor, settings }: Meeting, mute: boolean) =>
      participants.httpSetupAllMute({
        ...actor,
        mute,
        is_allow_unmute_self: settings.value.is_allow_unmute_self,
      }),
    failure: () => '操作失败',
  },
  setupMemberAudioStatus: {
    send: ({ actor }: Meeting, mute: boolean, { memid }: MemberRef) =>
      participants.httpSetupMemberAudioStatus({ ...actor, mute, memid }),
  },
  setupMemberVideoStatus: {
    send: ({ actor }: Meeting, off: boolean, { memid }: MemberRef) =>
      participants.httpSetupMemberVideoStatus({ ...actor, off, memid }),
  },
  setupSpotlightedVideo: {
    send: ({ actor }: Meeting, isSpotlight: boolean, { memid }: MemberRef) =>
      participants.httpSetUpSpotlightVideo({ ...actor, isSpotlight, memid }),
  },
  makeHost: {
    send: ({ actor }: Meeting, { memid }: MemberRef) => participants.httpSetupHost({ ...actor, memid }),
  },
  makeCoHost: {
    send: ({ actor }: Meeting, { memid }: MemberRef) =>
      participants.httpSetupCoHost({ ...actor, memid, isCoHost: true }),
  },
  revokeCoHost: {
    send: ({ actor }: Meeting, { memid }: MemberRef) =>
      participants.httpSetupCoHost({ ...actor, memid, isCoHost: false }),
  },
  /** The creator of the meeting becomes its host again. */
  takeBackHost: { send: ({ actor }: Meeting) => participants.httpTakeBackHost(actor) },
  /** Raises or lowers the own hand. */
  memberHandleUp: {
    send: async ({ actor, members }: Meeting, isUp: boolean, reason = ''): Promise<Outcome<unknown>> =>
      members.selfMember.isLeading
        ? failed({ result: '', msg: '只有普通参会人可以举手' })
        : participants.httpHandleUp({ ...actor, isUp, reason }),
  },
  memberHandleDown: {
    send: ({ actor }: Meeting, { memid }: MemberRef) =>
      participants.httpSetMemberHandleDown({ ...actor, memid }),
  },
  allMemberHandleDown: { send: ({ actor }: Meeting) => participants.httpAllMemberHandleDown(actor) },
  changeMyName: {
    send: ({ actor }: Meeting, username: string) => participants.httpChangeSelfName({ ...actor, username }),
    quiet: true,
  },
  changeMemberName: {
    send: ({ actor }: Meeting, username: string, { memid, mem_type }: MemberRef) =>
      participants.httpChangeMeetingMemberName({ ...actor, memid, mem_type, username }),
    quiet: true,
  },
  removeMember: {
    send: ({ actor }: Meeting, { memid, mem_type }: MemberRef, mayRejoin: boolean) =>
      participants.httpRemoveMeetingMember({ ...actor, memid, mem_type, mayRejoin }),
    quiet: true,
  },
  closeMemberShare: {
    send: ({ actor }: Meeting, { memid }: MemberRef) =>
      participants.httpCloseMemberShare({ ...actor, memid }),
  },
  moveToWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: MemberRef) =>
      transfer(meeting, Transfer.intoWaitingRoom, [memid]),
    failure: transferFailure,
  },
  agreeWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: MemberRef) => transfer(meeting, Transfer.intoMeeting, [memid]),
    failure: transferFailure,
  },
  agreeAllWaitingRoom: {
    send: (meeting: Meeting, waiting: readonly Member[] = meeting.waitingRoom.waitingMembers.value) =>
      transfer(
        meeting,
        Transfer.intoMeeting,
        waiting.map(({ memid }) => memid),
      ),
    failure: transferFailure,
  },
  updateMeetingSetting: {
    send: ({ actor }: Meeting, settings: Settings) => httpUpdateMeetingSet({ ...actor, settings }),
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
