import { signal } from '@preact/signals';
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

/** What the service is told of the device; `sdkInt` is the system's API level. */
interface Device {
  manufacturer: string;
  model: string;
  sdkInt: number;
  id: string;
}

/** Known once the privacy terms were agreed to; until then nothing is sent. */
export const systemInfoModel = signal<SystemInfoModel | undefined>(undefined);

const BRANDS: [RegExp, string][] = [
  [/HUAWEI|HONOR/i, 'h'],
  [/OPPO/i, 'o'],
  [/VIVO/i, 'v'],
];

const random = (limit: number) => Math.floor(Math.random() * limit);

export function getSystemInfoModel(device: Device): SystemInfoModel {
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
