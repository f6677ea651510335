import { signal } from '@preact/signals';
import type { DeviceInfo } from '../host/protocol';
import { AppConfig } from './AppConfig';
import { clock } from './clock';
import { formatToDigital, formatToNormal } from './dates';
import { userDefault } from './UserDefault';

/** What this client and device say about themselves to the service. */
interface SystemInfoModel {
  cbrand: string;
  cversion: string;
  expireat: string;
  apptoken: string;
  cmodel: string;
  cosversion: string;
  costype: string;
  machineid: string;
}

/** Known once the privacy terms were agreed to; until then nothing is sent. */
export const systemInfoModel = signal<SystemInfoModel | undefined>(undefined);

const BRANDS: [RegExp, string][] = [
  [/HUAWEI|HONOR/i, 'h'],
  [/OPPO/i, 'o'],
  [/VIVO/i, 'v'],
];

const random = (limit: number) => Math.floor(Math.random() * limit);

export function getSystemInfoModel(device: DeviceInfo): SystemInfoModel {
  const tag =
    userDefault.androidCBrand.value ||
    (BRANDS.find(([maker]) => maker.test(device.manufacturer))?.[1] ?? 'm');
  return {
    cbrand: `${tag}-${device.manufacturer}`,
    cversion: AppConfig.version,
    expireat: formatToNormal(new Date(clock.now() + 30 * 86_400_000)),
    apptoken: String(random(999_999)),
    cmodel: device.model,
    cosversion: String(device.sdkInt),
    costype: '15',
    machineid: device.id,
  };
}

/** The code that every request is stamped with. */
export const getSidCode = () =>
  `15${formatToDigital(new Date(clock.now()))}${Array.from({ length: 6 }, () => random(8)).join('')}`;
