import { RecordingState } from '../../src/api/records/meeting';
import { tracksReceived } from './Browser';
import { media } from './ExpectedMedia';
import type { FaultyService } from './FaultyService';
import { findErrors } from './finalChecks';
import type { SimulatedUser } from './SimulatedUser';
import type { Simulation } from './Simulation';

/** An error that ends sooner was only a change in progress. */
const TOLERANCE_MS = 4000;
/** If a push message gets lost, the client notices it within this time. */
const PUSH_TOLERANCE_MS = 60_000;
/** Without faults, a client notices a change within this time even if it got no push message about it. */
const CORRECTION_TIMEOUT_MS = 45_000;

/**
 * Finds violations of privacy: others receive a device that is off, or users are recorded without notice. Each comes
 * with the time for which it is tolerated.
 */
function* findPrivacyErrors(
  { recordedSince, silentUntil }: FaultyService,
  users: readonly SimulatedUser[],
  now: number,
): Generator<[error: string, toleranceMs: number]> {
  for (const user of users) {
    const { name, meeting, place } = user;
    // an offline client can't know what the host has changed
    if (
      !meeting ||
      user.device.time.isAsleep ||
      user.device.network.isInterrupted('service') ||
      silentUntil > now
    )
      continue;
    const stage = meeting.stage.peek().name;
    const { wanted } = meeting.roomClient.engine.own;
    const isOn = { mic: wanted.mic.peek(), camera: wanted.webcam.peek(), screen: wanted.screen.peek() };
    const receivedTracks = users.flatMap((other) =>
      other === user ? [] : tracksReceived(user.device.browser, other.device.browser),
    );
    for (const what of media) {
      const isCaptured = [...user.device.browser.tracks].some((track) => track.what === what);
      const isOff = stage === 'inMeeting' ? !isOn[what] : stage !== 'connecting';
      // the client keeps a muted microphone open
      if (isCaptured && isOff && what !== 'mic')
        yield [`${name} is ${stage} with the ${what} off, but captures it`, TOLERANCE_MS];
      if (!receivedTracks.some((one) => one.what === what)) continue;
      if (stage === 'waitingRoom' || stage === 'over')
        yield [`${name} is ${stage}, but sends the ${what}`, TOLERANCE_MS];
      if (stage === 'inMeeting' && !isOn[what])
        yield [`${name} has the ${what} off, but sends it`, TOLERANCE_MS];
      if (what === 'mic' && user.isMuted) yield [`${name} was muted, but sends audio`, PUSH_TOLERANCE_MS];
    }
    if (stage !== 'inMeeting' || place?.room.uuid !== meeting.uuid) continue;
    user.acceptRecording();
    const { uuid, cloud_recording_status } = place.room;
    if (cloud_recording_status === RecordingState.on && recordedSince.get(uuid)! > user.toldOfRecordingAt)
      yield [`${name} is recorded without notice`, PUSH_TOLERANCE_MS];
  }
}

/**
 * Checks the state every second, until the returned function is called. Privacy is always checked. Without faults,
 * each application also has to show the state of the service soon after each change.
 */
export function startLiveChecks(
  { time, log, service }: Simulation,
  users: readonly SimulatedUser[],
  hasFaults: boolean,
) {
  /** When each current error began. Infinity for those that have been reported. */
  const since = new Map<string, number>();
  let isOver = false;
  const check = () => {
    const found = new Map<string, number>(findPrivacyErrors(service, users, time.elapsed()));
    // only one push message tells the client, and it may get lost
    const forbiddenCameras = users.filter(
      ({ isCameraForbidden, meeting }) => isCameraForbidden && meeting?.own.isOpenCamera.peek(),
    );
    for (const { name } of hasFaults ? [] : forbiddenCameras)
      found.set(`${name} sends the camera that the host has switched off`, TOLERANCE_MS);
    const stateErrors = hasFaults ? [] : findErrors(service, users);
    const missingMessages = hasFaults ? [] : users.flatMap((user) => user.expectedMessages.findMissing(user));
    for (const text of stateErrors)
      found.set(`${text}, for ${CORRECTION_TIMEOUT_MS / 1000} s`, CORRECTION_TIMEOUT_MS);
    for (const text of missingMessages) found.set(text, TOLERANCE_MS);
    for (const text of since.keys()) if (!found.has(text)) since.delete(text);
    for (const [text, toleranceMs] of found) {
      const begun = since.get(text) ?? time.elapsed();
      if (time.elapsed() - begun >= toleranceMs) log.error(text);
      since.set(text, time.elapsed() - begun >= toleranceMs ? Number.POSITIVE_INFINITY : begun);
    }
  };
  void (async () => {
    for (; !isOver; await time.sleep(1000)) check();
  })();
  return () => {
    isOver = true;
  };
}
