import { choose } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

/** Handles the speaking count-down that runs, or sets up a new one. */
export function gotoCountDown(room: InRoomController) {
  const { countDown } = room;
  if (!countDown.state.value) {
    return choose(room, '/CreateCountDown', { startCountDown: () => countDown.start() });
  }
  return choose(
    room,
    '/MeetingCountDown',
    {
      continueCountDown: () => countDown.resume(),
      pauseCountDown: () => countDown.pause(),
      finishCountDown: () => countDown.finish(),
    },
    { countDown },
  );
}
