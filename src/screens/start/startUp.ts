import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { reportError } from '../../core/errors';
import { acceptLink, acceptLinkOfPage, keepInvitation } from '../../core/invitation';
import { logger } from '../../core/log';
import { navigation } from '../../core/navigation';
import { networkCheck } from '../../core/network';
import type { KeyValueStore } from '../../core/Setting';
import { DeviceClass, deviceClass, isPhone, watchScreen } from '../../core/screen';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { allowOrientation } from '../../platform/orientation';
import { syncCookies } from '../../platform/protectedFiles';
import { watchTheme } from '../../platform/theme';
import { start } from './services';

const STEP_TIMEOUT_MS = 2000;
/** Waits for a step at most 2 s, in case the host app doesn't respond. The step still finishes later. */
const withTimeout = (step: Promise<void>) => Promise.race([step, clock.sleep(STEP_TIMEOUT_MS)]);

/** Updates the device class from the host app. Without a valid response, the stored one is used. */
async function resetDevice() {
  const response = await application.call('checkDevice').catch(() => undefined);
  if (Object.values(DeviceClass).includes(response as DeviceClass))
    userDefault.deviceType.value = response as number;
  else logger('StartUp').warning('the host app returned no valid device class');
  deviceClass.value = userDefault.deviceType.value as DeviceClass;
  allowOrientation({ landscape: !isPhone.value, portrait: isPhone.value });
}

/** Prepares everything that the first page needs. */
export async function startUp(store: KeyValueStore) {
  userDefault.open(store);
  userDefault.isShowInviteAlert.value = false;
  userDefault.isInMeetingHttp.value = false;
  deviceClass.value = userDefault.deviceType.value as DeviceClass;
  await withTimeout(resetDevice());
  watchScreen(() => {
    if (!navigation.has('/InMeeting')) void resetDevice();
  });
  watchTheme();
  syncCookies();
  networkCheck();
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) userDefault.isInBackground.value = true;
    else EventBus.emit('resumed');
  });
  keepInvitation(sessionStorage);
  application.on('link', acceptLink);
  acceptLinkOfPage();
  if (!userDefault.isFirstStart.value) await withTimeout(startServices().catch(reportError));
}

let started: Promise<void> | undefined;

/**
 * Starts crash reports, the log file, the captcha and device information once, after the user has agreed to the privacy
 * terms.
 */
export function startServices(): Promise<void> {
  started ??= start();
  return started;
}
