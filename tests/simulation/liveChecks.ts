import { RecordingState } from '../../src/api/records/meeting';
import { received } from './Browser';
import { media } from './ExpectedMedia';
import type { FaultyService } from './FaultyService';
import { findErrors } from './finalChecks';
import type { SimulatedUser } from './SimulatedUser';
import type { Simulation } from './Simulation';

/** What is wrong for a shorter time was just changing. */
const TOLERANCE_MS = 4000;
/** What the service tells may get lost, and is asked for each half a minute. */
const PUSH_TOLERANCE_MS = 60_000;
/** If there are no faults, the client corrects within this time what no push message has told it. */
const CORRECTION_TIMEOUT_MS = 45_000;

/** What users would never forgive: others get what is off, or they are recorded unknowingly. */
function* exposures(
  { recordedSince, silentUntil }: FaultyService,
  users: readonly SimulatedUser[],
  now: number,
): Generator<[what: string, longest: number]> {
  for (const user of users) {
    const { name, meeting, place } = user;
    // nobody can know what the service doesn't answer
    if (!meeting || user.device.time.isAsleep || user.device.network.isAway('service') || silentUntil > now)
      continue;
    const stage = meeting.stage.peek().name;
    const { wanted } = meeting.roomClient.engine.own;
    const isOn = { mic: wanted.mic.peek(), camera: wanted.webcam.peek(), screen: wanted.screen.peek() };
    const got = users.flatMap((other) =>
      other === user ? [] : received(user.device.browser, other.device.browser),
    );
    for (const what of media) {
      const isCaptured = [...user.device.browser.tracks].some((track) => track.what === what);
      const isOff = stage === 'inMeeting' ? !isOn[what] : stage !== 'connecting';
      // the client keeps a muted microphone open
      if (isCaptured && isOff && what !== 'mic')
        yield [`${name} is ${stage} with the ${what} off, and it is captured`, TOLERANCE_MS];
      if (!got.some((one) => one.what === what)) continue;
      if (stage === 'waitingRoom' || stage === 'over')
        yield [`${name} is ${stage}, and sends ${what}`, TOLERANCE_MS];
      if (stage === 'inMeeting' && !isOn[what])
        yield [`${name} has the ${what} off, and sends it`, TOLERANCE_MS];
      if (what === 'mic' && user.isMuted) yield [`${name} was muted, and is heard`, PUSH_TOLERANCE_MS];
    }
    if (stage !== 'inMeeting' || place?.room.uuid !== meeting.uuid) continue;
    user.acceptRecording();
    const { uuid, cloud_recording_status } = place.room;
    if (cloud_recording_status === RecordingState.on && recordedSince.get(uuid)! > user.toldOfRecordingAt)
      yield [`${name} is recorded, and doesn't know`, PUSH_TOLERANCE_MS];
  }
}

/** Checks the state every second until it is stopped. Unless the simulation `hasFaults`, every error has to end soon. */
export function startLiveChecks(
  { time, log, service }: Simulation,
  users: readonly SimulatedUser[],
  hasFaults: boolean,
) {
  const since = new Map<string, number>();
  let isOver = false;
  const look = () => {
    const found = new Map<string, number>(exposures(service, users, time.elapsed()));
    const wrong = hasFaults ? [] : findErrors(service, users);
    const missed = hasFaults ? [] : users.flatMap((user) => user.expectedMessages.findMissing(user));
    for (const text of wrong) found.set(`${text}, for long`, CORRECTION_TIMEOUT_MS);
    for (const text of missed) found.set(text, TOLERANCE_MS);
    for (const text of since.keys()) if (!found.has(text)) since.delete(text);
    for (const [text, longest] of found) {
      const begun = since.get(text) ?? time.elapsed();
      if (time.elapsed() - begun >= longest) log.error(text);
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
