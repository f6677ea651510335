import { onAbort } from '../core/abortSignals';
import { hostChannel } from '../host/channels';

/** A plain browser goes on by itself. */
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

const agreed = (answer: Promise<boolean>) => answer.catch(() => false);

let isReady = false;
let isEnabled = false;

/** Keeps the meeting running until `abortSignal` ends, also while the application is not in front. */
export async function executeInBackground(abortSignal: AbortSignal) {
  isReady ||= await agreed(channel.call('initialize', configuration));
  if (!isReady || isEnabled || abortSignal.aborted) return;
  isEnabled = await agreed(channel.call('enableBackgroundExecution'));
  if (!isEnabled) return;
  onAbort(abortSignal, () => {
    isEnabled = false;
    channel.tell('disableBackgroundExecution');
  });
}
