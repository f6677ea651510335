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
  /** Shows no notice after a success, because users see the result anyway. */
  isQuiet?: boolean;
  /** The control itself shows that the request is running, as a switch does. */
  hasOwnProgress?: boolean;
  /** The notice after a failure, instead of the service's message. */
  failureText?(error: HttpErrorModel): string;
}

const transfer = ({ actor }: Meeting, action: Transfer, memids: string[]) =>
  participants.httpTransferRoom({ ...actor, action, memids });
const transferFailure = (error: HttpErrorModel) => failureOf('操作失败', error);
const recordingOperation = (action: CloudRecord) => ({
  send: ({ actor }: Meeting) => httpMeetingCloudRecord({ ...actor, action }),
  isQuiet: true,
});

/**
 * Requests about the meeting and its members. They don't change the state of this client. The push messages do that,
 * which the service then sends to all members.
 */
const operations = {
  /** Switches "mute all" on or off. */
  setupAllMute: {
    send: ({ actor, settings }: Meeting, mute: boolean) =>
      participants.httpSetupAllMute({
        ...actor,
        mute,
        is_allow_unmute_self: settings.value.is_allow_unmute_self,
      }),
    failureText: () => '操作失败',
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
  /** Raises or lowers the user's hand. */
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
    isQuiet: true,
  },
  changeMemberName: {
    send: ({ actor }: Meeting, username: string, { memid, mem_type }: MemberRef) =>
      participants.httpChangeMeetingMemberName({ ...actor, memid, mem_type, username }),
    isQuiet: true,
  },
  removeMember: {
    send: ({ actor }: Meeting, { memid, mem_type }: MemberRef, mayRejoin: boolean) =>
      participants.httpRemoveMeetingMember({ ...actor, memid, mem_type, mayRejoin }),
    isQuiet: true,
  },
  closeMemberShare: {
    send: ({ actor }: Meeting, { memid }: MemberRef) =>
      participants.httpCloseMemberShare({ ...actor, memid }),
  },
  moveToWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: MemberRef) =>
      transfer(meeting, Transfer.intoWaitingRoom, [memid]),
    failureText: transferFailure,
  },
  agreeWaitingRoom: {
    send: (meeting: Meeting, { memid = '' }: MemberRef) => transfer(meeting, Transfer.intoMeeting, [memid]),
    failureText: transferFailure,
  },
  agreeAllWaitingRoom: {
    send: (meeting: Meeting, waiting: readonly Member[] = meeting.waitingRoom.waitingMembers.value) =>
      transfer(
        meeting,
        Transfer.intoMeeting,
        waiting.map(({ memid }) => memid),
      ),
    failureText: transferFailure,
  },
  updateMeetingSetting: {
    send: ({ actor }: Meeting, settings: Settings) => httpUpdateMeetingSet({ ...actor, settings }),
    hasOwnProgress: true,
  },
  cloudRecordStart: recordingOperation(CloudRecord.start),
  cloudRecordPause: recordingOperation(CloudRecord.pause),
  cloudRecordContinue: recordingOperation(CloudRecord.resume),
  cloudRecordStop: recordingOperation(CloudRecord.stop),
} satisfies Record<string, Operation>;

type Arguments<Row> = Row extends { send(meeting: Meeting, ...args: infer Args): unknown } ? Args : never;

/** Each operation shows a notice with its result, and returns the result. */
export type Operations = {
  [Name in keyof typeof operations]: (
    ...args: Arguments<(typeof operations)[Name]>
  ) => Promise<Outcome<unknown>>;
};

export function operationsOf(meeting: Meeting): Operations {
  const bound = Object.entries<Operation>(operations).map(([name, operation]) => {
    const { send, isQuiet, hasOwnProgress, failureText } = operation;
    const run = async (...args: never[]) => {
      const request = send(meeting, ...args);
      if (!hasOwnProgress) meeting.events.emit('requestSent', request);
      const outcome = await request;
      if (!outcome.ok) meeting.tell(failureText?.(outcome.error) ?? outcome.error.msg, 'fail');
      else if (!isQuiet) meeting.tell('操作成功', 'complete');
      return outcome;
    };
    return [name, run];
  });
  return Object.fromEntries(bound);
}
