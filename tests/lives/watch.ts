import { RecordingState } from '../../src/api/records/meeting';
import { Role } from '../../src/api/records/member';
import { received } from './Browser';
import { media, type Person, type World } from './Person';
import type { Service } from './Service';
import { wrongs } from './truth';

/** What is wrong for a shorter time was just changing. */
const MOMENT = 4000;
/** What the service tells may get lost, and is asked for each half a minute. */
const LATEST_NEWS = 60_000;
/** If there are no faults, the client corrects within this time what no push message has told it. */
const LATEST_LOOK = 45_000;

/** What people would never forgive: others get what is off, or they are recorded unknowingly. */
function* exposures(
  { recordedSince, silentUntil }: Service,
  people: readonly Person[],
  now: number,
): Generator<[what: string, longest: number]> {
  for (const person of people) {
    const { name, meeting, place, mutedAt, mutedWithAllAt, turnedOnAt } = person;
    // nobody can know what the service doesn't answer
    if (!meeting || person.time.isAsleep || person.network.isAway('service') || silentUntil > now) continue;
    const stage = meeting.stage.peek().name;
    const { wanted } = meeting.roomClient.engine.own;
    const isOn = { mic: wanted.mic.peek(), camera: wanted.webcam.peek(), screen: wanted.screen.peek() };
    const got = people.flatMap((other) => (other === person ? [] : received(person.browser, other.browser)));
    for (const what of media) {
      const isCaptured = [...person.browser.tracks].some((track) => track.what === what);
      const isOff = stage === 'inMeeting' ? !isOn[what] : stage !== 'connecting';
      // the client keeps a muted microphone open
      if (isCaptured && isOff && what !== 'mic')
        yield [`${name} is ${stage} with the ${what} off, and it is captured`, MOMENT];
      if (!got.some((one) => one.what === what)) continue;
      if (stage === 'waitingRoom' || stage === 'over')
        yield [`${name} is ${stage}, and sends ${what}`, MOMENT];
      if (stage === 'inMeeting' && !isOn[what]) yield [`${name} has the ${what} off, and sends it`, MOMENT];
      const isMuted = place?.room.settings.is_mute_all ? mutedWithAllAt : person.isMutedByHost ? mutedAt : -1;
      if (what === 'mic' && isMuted > turnedOnAt.mic && place?.member.role === Role.attendee)
        yield [`${name} was muted, and is heard`, LATEST_NEWS];
    }
    if (stage !== 'inMeeting' || place?.room.uuid !== meeting.uuid) continue;
    person.readNotice();
    const { uuid, cloud_recording_status } = place.room;
    if (cloud_recording_status === RecordingState.on && recordedSince.get(uuid)! > person.toldOfRecordingAt)
      yield [`${name} is recorded, and doesn't know`, LATEST_NEWS];
  }
}

/** Checks the state every second until it is stopped. With `isWell` there are no faults, so any error has to end soon. */
export function watch({ time, story, service }: World, people: readonly Person[], isWell: boolean) {
  const since = new Map<string, number>();
  let isOver = false;
  const look = () => {
    const found = new Map<string, number>(exposures(service, people, time.elapsed()));
    const wrong = isWell ? wrongs(service, people) : [];
    const missed = isWell ? people.flatMap((person) => person.told.missed(person)) : [];
    for (const text of wrong) found.set(`${text}, for long`, LATEST_LOOK);
    for (const text of missed) found.set(text, MOMENT);
    for (const text of since.keys()) if (!found.has(text)) since.delete(text);
    for (const [text, longest] of found) {
      const begun = since.get(text) ?? time.elapsed();
      if (time.elapsed() - begun >= longest) story.wrong(text);
      since.set(text, time.elapsed() - begun >= longest ? Number.POSITIVE_INFINITY : begun);
    }
  };
  void (async () => {
    for (; !isOver; await time.sleep(1000)) look();
  })();
  return () => {
    isOver = true;
  };
}
