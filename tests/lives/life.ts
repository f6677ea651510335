import { type Choice, choices } from '../../service/choices';
import { signToken } from '../../service/tokens';
import { GroupMode } from '../../src/api/records/meeting';
import { Dice, loadDice } from './Dice';
import { act } from './deeds';
import { strike } from './mishaps';
import { ALWAYS_OPEN, Person, type World } from './Person';
import { Service } from './Service';
import { Story } from './Story';
import { leftOver, wrongs } from './truth';
import { WorldTime } from './WorldTime';
import { watch } from './watch';

/** The key of all tokens is made by true chance, before the dice of the first life are loaded. */
signToken({ user: 0, session: '' });

/** How long all have their moods. What is wrong is seen best in the end, and only a long life has long absences. */
const MOODY = [30_000, 60_000, 180_000];
/** Long enough for those who are called back from a group, and take their time. */
const HEALTHY = 95_000;
/** What is wrong for a moment only was just changing. */
const UNDER_WAY = 2000;
/** Then the service misses also those whom it has not heard leave. */
const ABSENCE = 125_000;
/** How long the SFU may remember whom it has lost. */
const MEMORIES = [0, 5000, 60_000, 120_000];

/**
 * Some people live in a meeting while the service, its SFU and the networks have their moods, unless it `isCalm`; then
 * all is well for a minute. Answers their story, with what was wrong then. `without` leaves out what is named there. What the
 * service does otherwise falls by lot, unless it is `chosen`.
 */
export async function live(
  seed: number,
  open: World['open'],
  isCalm = false,
  without: ReadonlySet<string> = new Set(),
  chosen?: readonly Choice[],
) {
  const dice = new Dice(seed, 'life');
  loadDice(seed);
  const time = new WorldTime();
  const story = new Story(time, without);
  const memory = dice.pick(MEMORIES);
  const lot = new Dice(seed, 'choices');
  const all = lot.below(2) ? (Object.keys(choices) as Choice[]) : [];
  const dealt = all.filter((choice) => !lot.below(4) && story.happens(choice));
  const otherwise = new Set(chosen ?? dealt);
  const service = new Service(seed, time, story, { memory, otherwise });
  const isMoody = () => dice.below(2) === 0 && !isCalm;
  const climate = { requests: isMoody(), pushes: isMoody(), network: isMoody(), sfu: isMoody() };
  story.tell(`the SFU remembers for ${memory / 1000} s`);
  for (const choice of otherwise) story.tell(choices[choice]);
  story.tell(
    `moody: ${
      Object.entries(climate)
        .flatMap(([what, is]) => (is ? what : []))
        .join(', ') || 'nothing'
    }`,
  );

  const password = dice.below(5) ? '' : '2468';
  const settings = {
    is_allow_group_meeting: 1,
    is_allow_group_return: dice.below(2),
    is_allow_group_select: dice.below(2),
    is_allow_kickout_rejoin: 1,
  };
  const instant = dice.below(4) ? undefined : { confid: '60000001', settings };
  const world: World = { seed, time, story, service, open, instant };
  /** Sets up the meeting of the sample data, also after its host has ended it and the service has created it again. */
  const prepare = () => {
    for (const room of service.site.world.meetings.values())
      if (room.confid === ALWAYS_OPEN && !room.group.master_uuid && !room.settings.is_allow_group_meeting)
        Object.assign(room, { password, settings: { ...room.settings, ...settings } });
  };

  const people: Person[] = [];
  const come = async (user: number, device = '') => {
    const person = new Person(world, user, device);
    people.push(person);
    const coming = person.begin(device);
    await time.advance(1000);
    await coming;
  };
  const count = 2 + dice.below(4);
  for (let user = 1; user <= count; user++) await come(user);
  if (!dice.below(4)) await come(2, '二');
  service.tells = (session, message) => {
    for (const person of people) person.hear(session, message);
  };

  const isWell = !Object.values(climate).includes(true);
  const stopWatching = watch(world, people, isWell);

  async function step(name: string, event: (dice: Dice) => string | undefined) {
    prepare();
    const own = new Dice(seed, name);
    const done = story.happens(name) && event(own);
    if (done) story.tell(`[${name}] ${done}`);
    return own;
  }
  for (const person of people) {
    await step(`${person.name} comes`, (dice) => {
      const done = act(person, password, dice);
      return done && `${person.name}: ${done}`;
    });
    await time.advance(dice.below(3) ? 2500 : 100);
  }
  await step('groups', (dice) => {
    const host = people.find(({ isInside, meeting }) => isInside && meeting!.selfMember.isHost);
    if (!host || dice.below(2)) return undefined;
    void host.meeting!.groups.createMeetingGroup(2, GroupMode.automatic, true);
    return `${host.name} creates groups`;
  });

  story.tell('==== moody');
  service.climate = climate;
  const end = time.elapsed() + new Dice(seed, 'moody').pick(MOODY);
  for (let turn = 1; time.elapsed() < end; turn++) {
    const own = await step(`deed ${turn}`, (dice) => {
      const person = dice.pick(people);
      const done = act(person, password, dice);
      return done && `${person.name}: ${done}`;
    });
    if (!dice.below(6))
      await step(`mishap ${turn}`, (dice) => strike(service, dice.pick(people), dice, climate));
    // some users act at nearly the same time
    await time.advance(own.below(4) ? 500 + own.below(3500) : own.below(300));
  }

  story.tell('==== healthy');
  service.climate = { requests: false, pushes: false };
  service.silentUntil = 0;
  service.site.sfu.failures = [];
  for (const { network } of people) network.mend();
  // they go on talking: silence would give reason to look for what was missed
  for (let word = 1; word <= 10; word++) {
    for (const { meeting, isInside } of people)
      if (isInside) void meeting!.chat.sendChatMessage(`${word}`, 1);
    await time.advance(HEALTHY / 10);
  }
  const before = wrongs(service, people);
  await time.advance(UNDER_WAY);
  for (const text of wrongs(service, people)) if (before.includes(text)) story.wrong(text);

  const rooms = people.map(({ meeting }) => meeting);
  for (const { meeting, name, isInside } of people)
    if (isInside) void meeting!.chat.sendChatMessage(`the last word of ${name}`, 1);
  await time.advance(10_000);
  // who goes elsewhere meanwhile, as when a discussion has ended, writes and reads in two rooms
  const listening = people.filter(({ meeting }, at) => meeting === rooms[at]);
  for (const text of unread(listening)) story.wrong(text);

  stopWatching();

  for (const person of people) person.leave();
  await time.advance(ABSENCE);
  for (const text of leftOver(service, people)) story.wrong(text);
  return story;
}

/** Whoever hasn't read each last word of their room once, or has read what was for others. */
function unread(people: readonly Person[]) {
  const inside = people.filter(
    ({ isInside, place, meeting }) => isInside && place?.room.uuid === meeting?.uuid,
  );
  return inside.flatMap(({ name, meeting }) => {
    const texts = meeting!.chat.meetingChatList.peek().map(({ content }) => content?.msg?.trim() ?? '');
    const { userid } = meeting!.selfMember;
    const foreign = texts.filter((text) => text.startsWith('only for') && !text.includes(userid));
    const wrong = inside.flatMap((other) => {
      if (other.meeting!.uuid !== meeting!.uuid) return [];
      const count = texts.filter((text) => text === `the last word of ${other.name}`).length;
      return count === 1 ? [] : `${name} has read ${other.name} ${count} times`;
    });
    return foreign.length ? [...wrong, `${name} has read what was for others`] : wrong;
  });
}
