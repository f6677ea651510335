import { unloadWithoutAsking } from '../core/unload';
import { saveClipboardContent } from '../platform/clipboard';
import { type Action, showActionSheet } from '../ui/overlays/actionSheet';
import { showNotice } from '../ui/overlays/notice';
import { openLink } from '../ui/web/MyWebViewPage';

/** Copies text to the clipboard, and shows a notice with the result. */
export async function copyText(text: string) {
  const isCopied = await saveClipboardContent(text);
  await (isCopied ? showNotice('已成功复制到剪切板', 'complete') : showNotice('复制失败', 'fail'));
}

/** Shows the actions for a link, an e-mail address or a phone number that the user has tapped in a text. */
const showActions = (text: string, ...actions: Action[]) =>
  void showActionSheet(text, [...actions, { title: '复制', run: () => void copyText(text) }]);

export const clickedUrlAction = (url: string) =>
  showActions(url, {
    title: '打开',
    run: () => openLink(/^https?:\/\//i.test(url) ? url : `https://${url}`),
  });

export const clickedEmailAction = (email: string) => showActions(email);

export const clickedTelAction = (tel: string) =>
  showActions(tel, { title: '拨打', run: () => unloadWithoutAsking(() => location.assign(`tel:${tel}`)) });
