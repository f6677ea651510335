import { openActionPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

/** Opens the controls of the running count-down, or the set-up of a new one. */
export function gotoCountDown(controller: InRoomController) {
  const { countDown } = controller;
  if (!countDown.state.value) {
    return openActionPanel(controller, '/CreateCountDown', { startCountDown: () => countDown.start() });
  }
  return openActionPanel(
    controller,
    '/MeetingCountDown',
    {
      continueCountDown: () => countDown.resume(),
      pauseCountDown: () => countDown.pause(),
      finishCountDown: () => countDown.finish(),
    },
    { countDown },
  );
}
