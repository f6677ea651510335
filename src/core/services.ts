import { initCaptchaPlugin } from '../platform/captcha';
import { getDeviceInfo } from '../platform/device';
import { logThis } from '../platform/fileLog';
import { captureCrashes } from './crashCapture';
import { logger, logTo } from './log';
import { getSystemInfoModel, systemInfoModel } from './SystemTool';

/** What waits until the privacy terms were agreed to. */
export async function start() {
  captureCrashes();
  logTo(logThis);
  logger('LogManager.init()').info('LogManager初始化完成');
  initCaptchaPlugin();
  try {
    systemInfoModel.value = getSystemInfoModel(await getDeviceInfo());
  } catch (error) {
    logger('Services').warning(`the host says nothing of the device: ${error}`);
  }
}
