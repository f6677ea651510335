import { BAD_REPLY, WRONG_INPUT } from './failures';
import type { MeetingActor } from './meeting';
import { operation, rawOperation, requireArguments } from './operation';
import { ChatDataModel, InviteMemberModel, MemType, type Transfer } from './records/member';
import { parseReply } from './reply';
import { path, post, put } from './transport';

type MemberTarget = MeetingActor & { memid: string | undefined };
type TypedMemberTarget = MemberTarget & { mem_type: number | undefined };

export const httpSetupMemberAudioStatus = operation(
  ({ uuid, operator, memid, mute }: MemberTarget & { mute: boolean }) =>
    put(path`/cc/v1/conferences/${uuid}/mute`, { operator, mute: Number(mute), mems: [{ memid }] }),
);

export const httpSetupAllMute = operation(
  ({ uuid, mute, ...body }: MeetingActor & { mute: boolean; is_allow_unmute_self: number | undefined }) =>
    put(path`/cc/v1/conferences/${uuid}/mute-all`, { ...body, mute: Number(mute) }),
);

export const httpSetupMemberVideoStatus = operation(
  ({ uuid, operator, memid, off }: MemberTarget & { off: boolean }) =>
    put(path`/cc/v1/conferences/${uuid}/video`, { operator, video_off: Number(off), mems: [{ memid }] }),
);

/** Makes a member the host. */
export const httpSetupHost = operation(({ uuid, operator, memid }: MemberTarget) =>
  put(path`/cc/v1/conferences/${uuid}/host`, { operator, mem: { memid } }),
);

export const httpSetupCoHost = operation(
  ({ uuid, operator, memid, isCoHost }: MemberTarget & { isCoHost: boolean }) =>
    put(path`/cc/v1/conferences/${uuid}/cohost`, { operator, mem: { memid }, action: Number(isCoHost) }),
);

export const httpTakeBackHost = operation(({ uuid, operator }: MeetingActor) =>
  put(path`/cc/v1/conferences/${uuid}/grab-host`, { operator }),
);

export const httpSetUpSpotlightVideo = operation(
  ({ uuid, operator, memid, isSpotlight }: MemberTarget & { isSpotlight: boolean }) =>
    put(path`/cc/v1/conferences/${uuid}/spotlight`, {
      operator,
      is_spotlight: Number(isSpotlight),
      mems: [{ memid }],
    }),
);

/** Raises or lowers the user's hand. */
export const httpHandleUp = operation(
  ({ uuid, operator, isUp, reason }: MeetingActor & { isUp: boolean; reason: string }) =>
    put(path`/cc/v1/conferences/${uuid}/participants/handsup`, {
      memid: operator,
      mem_type: MemType.meeting,
      is_handsup: Number(isUp),
      handsup_reason: reason,
    }),
);

export const httpSetMemberHandleDown = operation(({ uuid, operator, memid }: MemberTarget) =>
  put(path`/cc/v1/conferences/${uuid}/handsdowns`, {
    operator,
    mems: [{ memid, mem_type: MemType.meeting }],
  }),
);

export const httpAllMemberHandleDown = operation(({ uuid, operator }: MeetingActor) =>
  put(path`/cc/v1/conferences/${uuid}/handsdown-all`, { operator, mem_type: MemType.meeting }),
);

export const httpChangeSelfName = operation(
  ({ uuid, operator, username }: MeetingActor & { username: string }) =>
    put(path`/cc/v1/conferences/${uuid}/participants/rename`, {
      memid: operator,
      mem_type: MemType.meeting,
      username,
    }),
);

export const httpChangeMeetingMemberName = operation(
  ({ uuid, operator, memid, mem_type, username }: TypedMemberTarget & { username: string }) =>
    put(path`/cc/v1/conferences/${uuid}/names`, { operator, mems: [{ memid, mem_type, username }] }),
);

export const httpRemoveMeetingMember = operation(
  ({ uuid, operator, memid, mem_type, mayRejoin }: TypedMemberTarget & { mayRejoin: boolean }) =>
    put(path`/cc/v1/conferences/${uuid}/kickout`, {
      operator,
      persistent: Number(!mayRejoin),
      mems: [{ memid, mem_type }],
    }),
);

export const httpCloseMemberShare = operation(({ uuid, operator, memid }: MemberTarget) =>
  put(path`/cc/v1/conferences/${uuid}/trun-share`, { operator, mems: [{ memid }] }),
);

export const httpTransferRoom = operation(
  ({ uuid, operator, action, memids }: MeetingActor & { action: Transfer; memids: string[] }) =>
    put(path`/cc/v1/conferences/${uuid}/transfer-room`, {
      operator,
      action,
      mems: memids.map((memid) => ({ memid })),
    }),
  { check: requireArguments(WRONG_INPUT, 'uuid', 'operator', 'memids') },
);

/** Allows or forbids viewers to draw on a share. */
export const httpMeetingShareViewersEditAnnotation = operation(
  ({ uuid, operator, isAllowed }: MeetingActor & { isAllowed: boolean }) =>
    post(path`/cc/v1/conferences/${uuid}/participants/settings_change`, {
      operator,
      field: 'is_allow_whiteboard_change',
      value: Number(isAllowed),
    }),
);

/**
 * Sends a drawing to the sharing member, or a reply from there to the viewer. It is a raw operation, because the next
 * drawing waits for the result, and other operations return 500 ms later.
 */
export const httpMeetingSharePainting = rawOperation(
  ({ uuid, ...body }: MeetingActor & { target_memid: string; data: string }) =>
    post(path`/cc/v1/conferences/${uuid}/participants/whiteboard_change`, body),
  (reply) => parseReply(reply, () => undefined),
);

export const httpSendChatMsg = operation(
  ({ uuid, message }: { uuid: string | undefined; message: ChatDataModel }) =>
    post(path`/cc/v1/conferences/${uuid}/chat`, ChatDataModel.write(message)),
);

/** Calls a room system by its address, or connects to one that shows a pairing code. */
export const httpInviteSip = operation(
  (call: MeetingActor & { mem_device_type: number; target: string; pairing_code: string }) =>
    post('/cc/v1/conferences/invite-mtc', { ...call }),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator') },
);

export const httpCancelSipInvite = operation(
  (call: MeetingActor & { invite_id: string | undefined }) =>
    post('/cc/v1/conferences/cancel-invite-mtc', { ...call }),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'invite_id') },
);

/** Invites people by phone call. */
export const httpInvite5GVolte = operation(
  ({ uuid, operator, invitees }: MeetingActor & { invitees: InviteMemberModel[] }) =>
    post('/cc/v1/conferences/invite-tel', { operator, uuid, data: invitees.map(InviteMemberModel.write) }),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'invitees') },
);
