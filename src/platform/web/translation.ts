/**
 * Shows the changes of texts that the browser has translated. The translation replaces each text node by a `<font>` element,
 * but the renderer still writes into the removed node. After such a change, the node replaces the element, and is
 * translated again.
 */
export function followTranslation() {
  const translations = new MutationObserver((records) => {
    for (const { removedNodes, previousSibling } of records) {
      const [text] = removedNodes;
      const font = previousSibling as HTMLElement | null;
      // in an editor, `<font>` elements are the user's formats
      if (text?.nodeType !== Node.TEXT_NODE || font?.nodeName !== 'FONT' || font.isContentEditable) continue;
      const changes = new MutationObserver(() => {
        changes.disconnect();
        if (!text.isConnected) font.replaceWith(text);
      });
      changes.observe(text, { characterData: true });
    }
  });
  translations.observe(document.body, { childList: true, subtree: true });
}
