import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { reportError } from '../../core/errors';
import { acceptLink, acceptLinkOfAddress } from '../../core/invitation';
import { logger } from '../../core/log';
import { navigation } from '../../core/navigation';
import { networkCheck } from '../../core/network';
import type { KeyValueStore } from '../../core/Setting';
import { DeviceClass, deviceClass, isPhone, watchScreen } from '../../core/screen';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { allowOrientation } from '../../platform/orientation';
import { watchSession } from '../../platform/servedMedia';
import { watchTheme } from '../../platform/theme';
import { start } from './services';

const STEP_TIMEOUT_MS = 2000;
/** A host that does not answer keeps nobody from the first page; what it says later still counts. */
const inTime = (answered: Promise<void>) => Promise.race([answered, clock.sleep(STEP_TIMEOUT_MS)]);

/** Asks the host what kind of device this is; without a sensible answer the last one holds. */
async function resetDevice() {
  const answer = await application.call('checkDevice').catch(() => undefined);
  if (Object.values(DeviceClass).includes(answer as DeviceClass))
    userDefault.deviceType.value = answer as number;
  else logger('StartUp').warning('the host did not say what kind of device this is');
  deviceClass.value = userDefault.deviceType.value as DeviceClass;
  allowOrientation({ landscape: !isPhone.value, portrait: isPhone.value });
}

/** Everything that the first page stands on. What needs the consent is started by `startServices`. */
export async function startUp(store: KeyValueStore) {
  userDefault.open(store);
  userDefault.isShowInviteAlert.value = false;
  userDefault.isInMeetingHttp.value = false;
  deviceClass.value = userDefault.deviceType.value as DeviceClass;
  await inTime(resetDevice());
  watchScreen(() => {
    if (!navigation.has('/InMeeting')) void resetDevice();
  });
  watchTheme();
  watchSession();
  networkCheck();
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) userDefault.isInBackground.value = true;
    else EventBus.emit('resumed');
  });
  application.on('link', acceptLink);
  acceptLinkOfAddress();
  if (!userDefault.isFirstStart.value) await inTime(startServices().catch(reportError));
}

let started: Promise<void> | undefined;

/** Once the privacy terms were agreed to: crash reports, the log, the captcha, what the service asks of a device. */
export function startServices(): Promise<void> {
  started ??= start();
  return started;
}
