import { application, hostChannel } from '../host/channels';

/**
 * Ends everything that the host app does for a meeting. Called at each start, because the web view's process may have
 * ended during a meeting. Otherwise the screen would stay on, for example.
 */
export function endMeetingServices() {
  hostChannel('backgroundExecution').tell('disableBackgroundExecution');
  hostChannel('screenLight').tell('keep', { on: false });
  hostChannel('captureBlocking').tell('set', { blocked: false });
  application.tell('endShare');
}
