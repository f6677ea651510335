import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { DeviceStatus, DeviceType } from '../../src/api/records/member';
import { tell } from '../announce';
import { enter, laterIn } from '../attendance';
import { guestPresence } from '../guests';
import { optionalText, text, whole } from '../input';
import { type MemberCall, memberRoute, Rank } from '../rights';
import { newMember } from '../rooms';
import type { Member } from '../World';
import { findUser } from './accounts';

const path = '/cc/v1/conferences';
const ringing = 3000;

/** Somebody who is called and has no sign-in of their own. */
function answers({ site, meeting }: MemberCall<unknown>, username: string, given: Partial<Member>) {
  const guest = newMember({ id: 0, utel: given.usertel ?? '' }, username, {
    ...given,
    userid: '',
    audio_status: DeviceStatus.on,
  });
  enter(site, meeting, guest, guestPresence());
}

export const invitationRoutes = [
  // Everybody with an account here picks up, other numbers cannot be reached.
  memberRoute(
    `POST ${path}/invite-tel`,
    Rank.attendee,
    { uuid: text, data: v.pipe(v.array(v.object({ username: text, usertel: text })), v.minLength(1)) },
    (call) => {
      const { site, meeting, me, input } = call;
      for (const { usertel, username } of input.data) {
        laterIn(site, meeting, ringing, () => {
          const user = findUser(site.world, usertel);
          if (user) answers(call, user.username, { usertel, mem_device_type: DeviceType.phoneWithVideo });
          else
            tell(site, meeting, [me], 'tel_invite.fail', {
              called: usertel,
              fail_reason: `${username}无法接通`,
            });
        });
      }
    },
  ),

  // Room systems answer, but for addresses that end in ".invalid".
  memberRoute(
    `POST ${path}/invite-mtc`,
    Rank.attendee,
    { uuid: text, mem_device_type: whole, target: optionalText, pairing_code: optionalText },
    (call) => {
      const { site, meeting, me, input } = call;
      const { target, pairing_code, mem_device_type } = input;
      const invite_id = randomUUID();
      const cancel = site.later(ringing, () => {
        site.calls.delete(invite_id);
        if (!site.world.meetings.has(meeting.uuid)) return;
        const reached = !target.endsWith('.invalid');
        const event = reached ? 'user.invite_mtc_success' : 'user.invite_mtc_fail';
        if (reached)
          answers(call, target || `会议室 ${pairing_code}`, {
            mem_device_type: mem_device_type || DeviceType.sip,
          });
        tell(site, meeting, [me], event, { invite_id, invite_memid: me.memid });
      });
      site.calls.set(invite_id, cancel);
      return { data: [{ invite_id }] };
    },
  ),

  memberRoute(
    `POST ${path}/cancel-invite-mtc`,
    Rank.attendee,
    { uuid: text, invite_id: text },
    ({ site, input }) => {
      site.calls.get(input.invite_id)?.();
      site.calls.delete(input.invite_id);
    },
  ),
];
