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

/** From this API level on, the host app can only write to its own directory, and needs no permission for that. */
const SCOPED_STORAGE_LEVEL = 30;
const usesSharedStorage = () => Number(systemInfoModel.value?.cosversion) < SCOPED_STORAGE_LEVEL;

/** Returns the folder for exported files. `directory` is the host app's own directory. */
export function exportFolder(directory: string, folder: Folder, isShared = usesSharedStorage()): string {
  const root = isShared ? directory.replace(/0\/.*/, '0') : directory;
  return `${root}/mivorayun/${folder}`;
}

/** Removes slashes, because names contain texts of users, and characters that memory cards (FAT) can't store. */
const safeName = (name: string) => name.replace(/[/\\:*?"<>|\p{Cc}]/gu, '');

const toBase64 = async (file: Blob) => (await dataUrl(file)).replace(/^[^,]*,/, '');

/** Requests the permission to save files, if the device needs it. */
const requestStorage = async () => !usesSharedStorage() || requestPermission('storage');

/** Returns the path of the file. */
async function save(folder: Folder, name: string, file: Blob): Promise<string> {
  if (!hasHostApp) {
    download(safeName(name), file);
    return `下载/${safeName(name)}`;
  }
  const directory = await channel.call('getExternalStorageDirectory');
  const path = `${exportFolder(directory, folder)}/${safeName(name)}`;
  await channel.call('write', { path, content: await toBase64(file) });
  return path;
}

/**
 * Requests the permission, then creates a file with `create` and saves it. Returns its path. If that fails, tells the
 * user why and returns `undefined`.
 */
export async function exportFile(
  folder: Folder,
  name: string,
  create: () => Promise<Blob | null>,
): Promise<string | undefined> {
  if (!(await requestStorage())) return undefined;
  const createAndSave = async () => {
    const file = await create();
    if (!file?.size) throw new Error('the file is empty');
    return save(folder, name, file);
  };
  try {
    return await whileBusy(createAndSave(), '导出中...');
  } catch (error) {
    log.error(`export failed: ${error}`);
    void showNotice('导出失败，请重试', 'fail');
    return undefined;
  }
}

/** Opens a saved file. Does nothing without a host app, because browsers have their own list of downloads. */
export const openFile = (path: string) => channel.tell('open', { path });

/** Adds a picture to the device's photos. Returns whether that succeeded. */
export async function saveToGallery(name: string, picture: Blob): Promise<boolean> {
  if (!(await requestStorage())) return false;
  try {
    if (hasHostApp)
      await channel.call('saveToGallery', { name: safeName(name), content: await toBase64(picture) });
    else download(safeName(name), picture);
    return true;
  } catch {
    return false;
  }
}
