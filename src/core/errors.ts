const SECRETS =
  '\\w*(?:pwd|password|passwd|token|secret)|randomcode|zoomkey|hostkey|livestreamkey|sessionid|arg';
const IN_HEADER = /(\bBearer\s+)[^\s"',;]+/gi;
/** name=value, in addresses, forms and cookies. */
const IN_QUERY = new RegExp(`(\\b(?:${SECRETS})=)[^&#;\\s"']*`, 'gi');
/** "name": "value", also in a text of JSON within another, where each quote has its backslashes. */
const IN_RECORD = new RegExp(
  `((?:\\\\*["'])?\\b(?:${SECRETS})\\b(?:\\\\*["'])?\\s*:\\s*)(?:(\\\\*["'])[^]*?(?<!\\\\)\\2|[^\\s,}\\]]+)`,
  'gi',
);

/** The text with the values of passwords, codes and tokens replaced. */
export function maskSecrets(text: string): string {
  return [IN_HEADER, IN_QUERY, IN_RECORD].reduce((masked, secret) => masked.replace(secret, '$1***'), text);
}

/** Hands an error that nobody can answer to the crash capture, while the caller goes on. */
export function reportError(error: unknown) {
  queueMicrotask(() => {
    throw error;
  });
}
