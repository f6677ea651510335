import { atEnd } from '../core/lifetime';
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

/** Keeps the meeting running until `life` ends, also while the application is not in front. */
export async function executeInBackground(life: AbortSignal) {
  isReady ||= await agreed(channel.call('initialize', configuration));
  if (!isReady || isEnabled || life.aborted) return;
  isEnabled = await agreed(channel.call('enableBackgroundExecution'));
  if (!isEnabled) return;
  atEnd(life, () => {
    isEnabled = false;
    channel.tell('disableBackgroundExecution');
  });
}
