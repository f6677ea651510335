import { logger, logTo } from '../../core/log';
import { getSystemInfoModel, systemInfoModel } from '../../core/SystemTool';
import { initBackgroundExecution } from '../../platform/backgroundExecution';
import { initCaptchaPlugin } from '../../platform/captcha';
import { getDeviceInfo } from '../../platform/device';
import { endMeetingServices } from '../../platform/endMeetingServices';
import { logThis } from '../../platform/fileLog';
import { captureCrashes } from './crashCapture';

/** Starts the services that need the user's consent to the privacy terms. */
export async function start() {
  captureCrashes();
  logTo(logThis);
  logger('LogManager.init()').info('LogManager初始化完成');
  initBackgroundExecution();
  endMeetingServices();
  initCaptchaPlugin();
  try {
    systemInfoModel.value = getSystemInfoModel(await getDeviceInfo());
  } catch (error) {
    logger('Services').warning(`the host app didn't return device information: ${error}`);
  }
}
