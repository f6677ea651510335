import { computed } from '@preact/signals';
import { BAD_REPLY, isNetworkError } from '../api/failures';
import type { Outcome } from '../api/operation';
import { httpCancelSipInvite, httpInvite5GVolte, httpInviteSip } from '../api/participants';
import type { InviteMemberModel, MemberDataModel } from '../api/records/member';
import type { Envelope } from '../api/reply';
import { clock } from '../core/clock';
import { failed, ok } from '../core/result';
import type { Meeting } from './Meeting';
import type { Member } from './Member';

/** A person who is being called by phone, until they join. */
export interface Invitee {
  username: string;
  usertel: string;
  inviteState: 'calling' | 'failed';
  inviteMsg: string;
}

export interface RoomCall {
  inviteId: string;
  system: RoomSystem;
  target: string;
  /** The members when the call began. */
  present: readonly Member[];
}

export enum RoomSystem {
  pairing = 0,
  sip = 4,
  h323 = 5,
}

/** How long to wait for the result of a call, because push messages can get lost. */
const CALL_TIMEOUT_MS = 60_000;

const OFFLINE = { result: '002', msg: '邀请失败，对方不在线' };

/** Calls to phones, and to room systems over SIP or H.323. */
export class Invitations {
  /**
   * Results that arrived before the response to the request: whether the room system has answered, by invitation id.
   */
  readonly #earlyResults = new Map<string, boolean>();

  readonly invitedPhoneMembers = computed(() => this.meeting.roomState.invitees.value);
  /** The room system that is being called. */
  readonly roomCall = computed(() => this.meeting.roomState.roomCall.value);

  constructor(private readonly meeting: Meeting) {}

  get #invitees() {
    return this.meeting.roomState.invitees;
  }

  /** Calls people by phone. Failed calls stay in the list. */
  async invite5GVolte(invitees: InviteMemberModel[]): Promise<Outcome<unknown>> {
    const before = this.#invitees.value;
    this.#invitees.value = invitees.reduce(withCall, before);
    const calls = this.#invitees.value.filter((invitee) => !before.includes(invitee));
    clock.after(
      CALL_TIMEOUT_MS,
      () => this.#fail((invitee) => calls.includes(invitee), ''),
      this.meeting.meetingSession.signal,
    );
    const outcome = await httpInvite5GVolte({ ...this.meeting.actor, invitees });
    if (!outcome.ok) for (const { usertel } of invitees) this.failed(usertel, outcome.error.msg);
    return outcome;
  }

  recallAll5GVoLTEMember() {
    const again = this.#invitees.value.filter(({ inviteState }) => inviteState === 'failed');
    if (again.length) void this.invite5GVolte(again.map(({ username, usertel }) => ({ username, usertel })));
  }

  delete5GVoLTEMember(...tels: string[]) {
    if (!this.#invitees.value.some(({ usertel }) => tels.includes(usertel))) return;
    this.#invitees.value = this.#invitees.value.filter(({ usertel }) => !tels.includes(usertel));
  }

  /** A call has failed. It may have been made from another room. */
  failed(tel: string | undefined, inviteMsg: string) {
    this.#fail(({ usertel }) => usertel === tel, inviteMsg);
  }

  #fail(matches: (invitee: Invitee) => boolean, inviteMsg: string) {
    for (const { invitees } of this.meeting.meetingSession.roomStates) {
      invitees.value = invitees.value.map((invitee) =>
        matches(invitee) ? { ...invitee, inviteState: 'failed', inviteMsg } : invitee,
      );
    }
  }

  /** Ends the calls to people who have joined. The push message about a call may be lost. */
  removeArrived(records: readonly MemberDataModel[]) {
    this.delete5GVoLTEMember(...records.flatMap(({ usertel }) => usertel || []));
    const call = this.roomCall.value;
    const hasAnswered = ({ memid, mem_device_type }: MemberDataModel) =>
      mem_device_type === call?.system && !call?.present.some((one) => one.memid === memid);
    if (records.some(hasAnswered)) this.#end((one) => one === call);
  }

  /** Calls a room system at its address. `roomCall` is set until it answers, or the call fails or is cancelled. */
  async inviteOutGoing(mem_device_type: RoomSystem, target: string): Promise<Outcome<undefined>> {
    const { actor, members, roomState, meetingSession } = this.meeting;
    const present = members.memberList.value;
    this.#earlyResults.clear();
    const reply = await httpInviteSip({ ...actor, mem_device_type, target, pairing_code: '' });
    if (!reply.ok) return reply;
    const inviteId = readInviteId(reply.value);
    if (!inviteId) return failed(BAD_REPLY);
    const hasAnswered = this.#earlyResults.get(inviteId) ?? this.#earlyResults.get('');
    if (hasAnswered === false) return failed(OFFLINE);
    if (hasAnswered === undefined) {
      const call = { inviteId, system: mem_device_type, target, present };
      roomState.roomCall.value = call;
      clock.after(CALL_TIMEOUT_MS, () => this.#end((one) => one === call), meetingSession.signal);
    }
    return ok(undefined);
  }

  /** Pairs with a room system by the code on its screen. */
  inviteInCome(code: string) {
    const pairing_code = code.toUpperCase();
    return httpInviteSip({
      ...this.meeting.actor,
      mem_device_type: RoomSystem.pairing,
      target: '',
      pairing_code,
    });
  }

  async cancelSipInvite(): Promise<Outcome<unknown>> {
    const call = this.roomCall.value;
    const outcome = await httpCancelSipInvite({ ...this.meeting.actor, invite_id: call?.inviteId ?? '' });
    // if the service rejects this, the call has already ended
    if (outcome.ok || !isNetworkError(outcome.error)) this.#end((one) => one === call);
    return outcome;
  }

  /** The result of a call to a room system. Without an id, it is the current call. */
  roomSystemAnswered(inviteId = '', hasAnswered: boolean) {
    this.#earlyResults.set(inviteId, hasAnswered);
    const wasCalling = this.#end((call) => !inviteId || call.inviteId === inviteId);
    if (wasCalling && !hasAnswered) this.meeting.tell(OFFLINE.msg, 'fail');
  }

  /** Ends matching calls of all rooms. Returns whether there were any. */
  #end(matches: (call: RoomCall) => boolean): boolean {
    const calls = [...this.meeting.meetingSession.roomStates].map(({ roomCall }) => roomCall);
    const ended = calls.filter(({ value }) => value && matches(value));
    for (const call of ended) call.value = undefined;
    return ended.length > 0;
  }
}

/** Adds a person who is being called to the list, or updates them. A known name isn't replaced by a phone number. */
function withCall(list: readonly Invitee[], { username = '', usertel = '' }: InviteMemberModel) {
  const known = list.find((invitee) => invitee.usertel === usertel);
  const calling = { usertel, inviteState: 'calling', inviteMsg: '' } as const;
  if (!known) return [...list, { username, ...calling }];
  const name = username && username !== usertel ? username : known.username;
  return list.map((invitee) => (invitee === known ? { username: name, ...calling } : invitee));
}

function readInviteId({ data }: Envelope): string | undefined {
  const [row] = Array.isArray(data) ? data : [];
  const id = (row as { invite_id?: unknown } | undefined)?.invite_id;
  return typeof id === 'string' && id ? id : undefined;
}
