import { onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import { hostChannel } from '../host/channels';

/** Without a host app, there is nothing to do, because a browser keeps a page with a running call awake. */
const channel = hostChannel('backgroundExecution', {
  initialize: () => true,
  enableBackgroundExecution: () => true,
  disableBackgroundExecution: () => true,
});

const configuration = {
  'android.notificationTitle': 'Tarsel云会议进行中',
  'android.notificationText': 'Tarsel云会议进行中',
  'android.notificationImportance': 2,
  'android.notificationIconName': 'ic_launcher',
  'android.notificationIconDefType': 'mipmap',
  'android.enableWifiLock': true,
  'android.showBadge': true,
  'android.shouldRequestBatteryOptimizationsOff': false,
};

const RETRY_DELAY_MS = 1000;
let isReady = false;
let isEnabled = false;

/** Throws if the host app rejects the call, for example because its service hasn't started yet. */
async function initialize() {
  isReady ||= await channel.call('initialize', configuration);
}

/** Called at each start. If the host app isn't ready, the next meeting tries again. */
export const initBackgroundExecution = () => void initialize().catch(() => {});

async function enable() {
  await initialize();
  isEnabled ||= isReady && (await channel.call('enableBackgroundExecution'));
}

/** Keeps the meeting running while another application is in front, until `abortSignal` is aborted. */
export async function executeInBackground(abortSignal: AbortSignal) {
  if (isEnabled || abortSignal.aborted) return;
  try {
    await enable();
  } catch {
    if (await clock.sleep(RETRY_DELAY_MS, abortSignal)) await enable().catch(() => {});
  }
  if (!isEnabled) return;
  onAbort(abortSignal, () => {
    isEnabled = false;
    channel.tell('disableBackgroundExecution');
  });
}
