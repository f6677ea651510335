import { logger } from '../core/log';
import { systemInfoModel } from '../core/SystemTool';
import { hasHost, hostChannel } from '../host/channels';
import { requestPermission } from './permission';
import { dataUrl, download } from './web/localFiles';

type Folder = 'download' | '会议纪要';

const log = logger('Files');
/** A browser shows by itself what it has downloaded. */
const channel = hostChannel('files', { open: () => undefined });

/** From this API level on, the storage that is used is the application's own. */
const OWN_STORAGE = 30;
const isShared = () => Number(systemInfoModel.value?.cosversion) < OWN_STORAGE;

/** Where exports go: below the root of the shared storage, or below the application's own directory. */
export function exportFolder(directory: string, folder: Folder, shared = isShared()): string {
  const root = shared ? directory.replace(/0\/.*/, '0') : directory;
  return `${root}/mivorayun/${folder}`;
}

/** Names hold what other people wrote: none leads to another folder. */
const safe = (name: string) => name.replace(/[/\\\p{Cc}]/gu, '');

const base64 = async (file: Blob) => (await dataUrl(file)).replace(/^.*,/, '');

/** Asks, where it has to be asked for, whether files may be saved. */
export const mayStore = async () => !isShared() || requestPermission('storage');

/** Saves an export. Answers where people find it, or nothing when it could not be written. */
export async function saveFile(folder: Folder, name: string, file: Blob): Promise<string | undefined> {
  if (!hasHost) {
    download(safe(name), file);
    return `下载/${safe(name)}`;
  }
  try {
    const path = `${exportFolder(await channel.call('getExternalStorageDirectory'), folder)}/${safe(name)}`;
    await channel.call('write', { path, content: await base64(file) });
    return path;
  } catch (error) {
    log.error(`an export was not written: ${error}`);
    return undefined;
  }
}

/** Opens a file that was saved. */
export const openFile = (path: string) => channel.tell('open', { path });

/** Puts a picture among the device's photos, if people allow it. Answers whether it is there. */
export async function saveToGallery(name: string, picture: Blob): Promise<boolean> {
  if (!(await mayStore())) return false;
  try {
    if (hasHost) await channel.call('saveToGallery', { name: safe(name), content: await base64(picture) });
    else download(safe(name), picture);
    return true;
  } catch {
    return false;
  }
}
