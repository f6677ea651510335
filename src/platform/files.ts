import { logger } from '../core/log';
import { systemInfoModel } from '../core/SystemTool';
import { hasHostApp, hostChannel } from '../host/channels';
import { whileBusy } from '../ui/overlays/busy';
import { showNotice } from '../ui/overlays/notice';
import { requestPermission } from './permission';
import { dataUrl, download } from './web/localFiles';

type Folder = 'download' | '会议纪要';

const log = logger('Files');
const channel = hostChannel('files');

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

const base64 = async (file: Blob) => (await dataUrl(file)).replace(/^[^,]*,/, '');

/** Asks, where it has to be asked for, whether files may be saved. */
const mayStore = async () => !isShared() || requestPermission('storage');

/** Answers where people find the file. */
async function save(folder: Folder, name: string, file: Blob): Promise<string> {
  if (!hasHostApp) {
    download(safe(name), file);
    return `下载/${safe(name)}`;
  }
  const path = `${exportFolder(await channel.call('getExternalStorageDirectory'), folder)}/${safe(name)}`;
  await channel.call('write', { path, content: await base64(file) });
  return path;
}

/**
 * Saves what `make` makes, once people have allowed it. Answers where they find it, or nothing when it is nowhere: then
 * they know why.
 */
export async function exportFile(
  folder: Folder,
  name: string,
  make: () => Promise<Blob | null>,
): Promise<string | undefined> {
  if (!(await mayStore())) return undefined;
  const makeAndSave = async () => {
    const file = await make();
    if (!file?.size) throw new Error('it is empty');
    return save(folder, name, file);
  };
  try {
    return await whileBusy(makeAndSave(), '导出中...');
  } catch (error) {
    log.error(`an export was not written: ${error}`);
    void showNotice('导出失败，请重试', 'fail');
    return undefined;
  }
}

/** Opens a file that was saved; a browser shows by itself what it has downloaded. */
export const openFile = (path: string) => channel.tell('open', { path });

/** Puts a picture among the device's photos, if people allow it. Answers whether it is there. */
export async function saveToGallery(name: string, picture: Blob): Promise<boolean> {
  if (!(await mayStore())) return false;
  try {
    if (hasHostApp) await channel.call('saveToGallery', { name: safe(name), content: await base64(picture) });
    else download(safe(name), picture);
    return true;
  } catch {
    return false;
  }
}
