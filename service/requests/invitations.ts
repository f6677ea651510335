import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { DeviceStatus, DeviceType } from '../../src/api/records/member';
import { notify } from '../announce';
import { addMember, scheduleInMeeting } from '../attendance';
import { botPresence } from '../bots';
import { integer, optionalText, text } from '../input';
import { type MemberRequest, memberRoute, Rank } from '../rights';
import { newMember } from '../rooms';
import type { Member } from '../Store';
import { findUser } from './accounts';

const CONFERENCES_PATH = '/cc/v1/conferences';
const RINGING_MS = 3000;

/** Adds a bot for a phone or a room system that accepts the call. */
function acceptCall({ server, meeting }: MemberRequest<unknown>, username: string, given: Partial<Member>) {
  const guest = newMember({ id: 0, utel: given.usertel ?? '' }, username, {
    ...given,
    userid: '',
    audio_status: DeviceStatus.on,
  });
  addMember(server, meeting, guest, botPresence());
}

export const invitationRoutes = [
  // users with an account accept the call, and other numbers can't be reached
  memberRoute(
    `POST ${CONFERENCES_PATH}/invite-tel`,
    Rank.attendee,
    { uuid: text, data: v.pipe(v.array(v.object({ username: text, usertel: text })), v.minLength(1)) },
    (request) => {
      const { server, meeting, me, input } = request;
      for (const { usertel, username } of input.data) {
        scheduleInMeeting(server, meeting, RINGING_MS, () => {
          const user = findUser(server.store, usertel);
          if (user)
            acceptCall(request, user.username, { usertel, mem_device_type: DeviceType.phoneWithVideo });
          else
            notify(server, meeting, [me], 'tel_invite.fail', {
              called: usertel,
              fail_reason: `${username}无法接通`,
            });
        });
      }
    },
  ),

  // room systems accept the call, unless their address ends with ".invalid"
  memberRoute(
    `POST ${CONFERENCES_PATH}/invite-mtc`,
    Rank.attendee,
    { uuid: text, mem_device_type: integer, target: optionalText, pairing_code: optionalText },
    (request) => {
      const { server, meeting, me, input } = request;
      const { target, pairing_code, mem_device_type } = input;
      const invite_id = randomUUID();
      const cancel = server.later(RINGING_MS, () => {
        server.calls.delete(invite_id);
        if (!server.store.meetings.has(meeting.uuid)) return;
        const reached = !target.endsWith('.invalid');
        const event = reached ? 'user.invite_mtc_success' : 'user.invite_mtc_fail';
        if (reached)
          acceptCall(request, target || `会议室 ${pairing_code}`, {
            mem_device_type: mem_device_type || DeviceType.sip,
          });
        notify(server, meeting, [me], event, { invite_id, invite_memid: me.memid });
      });
      server.calls.set(invite_id, cancel);
      return { data: [{ invite_id }] };
    },
  ),

  memberRoute(
    `POST ${CONFERENCES_PATH}/cancel-invite-mtc`,
    Rank.attendee,
    { uuid: text, invite_id: text },
    ({ server, input }) => {
      server.calls.get(input.invite_id)?.();
      server.calls.delete(input.invite_id);
    },
  ),
];
