import { application, hostChannel } from '../host/channels';

/**
 * Ends all that the host app does for a meeting. Called at each start, because the web view's process may have ended
 * during a meeting: then nothing else tells the host app to let the screen go dark, for example.
 */
export function endMeetingServices() {
  hostChannel('backgroundExecution').tell('disableBackgroundExecution');
  hostChannel('screenLight').tell('keep', { on: false });
  hostChannel('captureBlocking').tell('set', { blocked: false });
  application.tell('endShare');
}
