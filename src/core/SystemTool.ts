import { signal } from '@preact/signals';
import { AppConfig } from './AppConfig';
import { clock } from './clock';
import { formatToDigital, formatToNormal } from './dates';
import { userDefault } from './UserDefault';

/** Describes this client and its device in requests. */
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

interface Device {
  manufacturer: string;
  model: string;
  /** Android's API level. */
  sdkInt: number;
  id: string;
}

/** `undefined` until the user has accepted the privacy terms. */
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

/** Returns a new id for the header `sid` of a request. */
export const getSidCode = () =>
  `15${formatToDigital(new Date(clock.now()))}${Array.from({ length: 6 }, () => random(8)).join('')}`;
