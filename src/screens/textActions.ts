import { saveClipboardContent } from '../platform/clipboard';
import { type Action, showActionSheet } from '../ui/overlays/actionSheet';
import { showNotice } from '../ui/overlays/notice';
import { openLink } from '../ui/web/MyWebViewPage';

/** Copies a text and says whether that went well. */
export async function copyText(text: string) {
  const isCopied = await saveClipboardContent(text);
  await (isCopied ? showNotice('已成功复制到剪切板', 'complete') : showNotice('复制失败', 'fail'));
}

/** Offers what can be done with something that stands in a text and was tapped. */
const offer = (text: string, ...actions: Action[]) =>
  void showActionSheet(text, [...actions, { title: '复制', run: () => void copyText(text) }]);

export const clickedUrlAction = (url: string) =>
  offer(url, { title: '打开', run: () => openLink(/^https?:\/\//i.test(url) ? url : `https://${url}`) });

export const clickedEmailAction = (email: string) => offer(email);

export const clickedTelAction = (tel: string) =>
  offer(tel, { title: '拨打', run: () => location.assign(`tel:${tel}`) });
