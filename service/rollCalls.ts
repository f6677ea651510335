import type { Extends } from '../src/api/records/rollCall';
import { clock } from '../src/core/clock';
import { toWire } from '../src/core/dates';
import { sampleContact } from './contacts';
import type { Member, RollCall } from './Store';

type Attendee = Pick<Member, 'userid' | 'username' | 'usertel'>;

/** Who has to sign in. The field is `ctype`. */
enum Audience {
  people = 0,
  viewers = 1,
  both = 2,
}

const answersTo = ({ username, usertel }: Attendee): Record<string, string> => ({
  姓名: username,
  联系方式: usertel,
  单位: '晨星科技',
  职务: '工程师',
});

/** Fills in the fields of a roll call. Some users send them in another order, or without the last one. */
function filledIn(fields: Extends[], person: Attendee, index: number): Extends[] {
  const filled = fields.map(({ text }) => ({ text, value: answersTo(person)[text ?? ''] ?? '已确认' }));
  if (index % 3 === 1) return filled.reverse();
  return index % 5 === 4 ? filled.slice(0, -1) : filled;
}

/** Adds the answer of one user to a roll call. */
export function signInTo(
  rollCall: RollCall,
  who: 'normal_user' | 'live_user',
  person: Attendee,
  at = clock.now(),
) {
  const list = rollCall.answers[who];
  list.push({
    id: String(list.length + 1),
    ctype: who === 'live_user' ? '1' : '0',
    dt_ctime: toWire(new Date(at)),
    extends: filledIn(rollCall.extends, person, list.length),
    userid: person.userid,
    username: person.username,
    mid: rollCall.id,
    meetingno: rollCall.confid,
  });
}

/** Adds answers of sample users, one for each of the last seconds, if the roll call is for them. */
export function fillRollCall(rollCall: RollCall, { people, viewers }: { people: number; viewers: number }) {
  const groups = [
    { who: 'normal_user', count: rollCall.ctype === Audience.viewers ? 0 : people },
    { who: 'live_user', count: rollCall.ctype === Audience.people ? 0 : viewers },
  ] as const;
  for (const { who, count } of groups) {
    const first = rollCall.answers[who].length;
    for (let index = 0; index < count; index++) {
      const { name: username, phones } = sampleContact(first + index + (who === 'live_user' ? 2500 : 0));
      const person = { userid: `${who}-${first + index}`, username, usertel: phones[0] ?? '' };
      signInTo(rollCall, who, person, clock.now() - (count - index) * 1000);
    }
  }
}
