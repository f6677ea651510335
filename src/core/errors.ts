const SECRETS =
  '\\w*(?:pwd|password|passwd|token|secret)|randomcode|zoomkey|hostkey|livestreamkey|sessionid|arg';
const IN_HEADER = /(\bBearer\s+)[^\s"',;]+/gi;
/** name=value in URLs, forms and cookies. */
const IN_QUERY = new RegExp(`(\\b(?:${SECRETS})=)[^&#;\\s"']*`, 'gi');
/**
 * "name": "value" in JSON, also if the JSON is a string in other JSON and its quotes are escaped. Has no lookbehind,
 * because the application wouldn't start in Safari before version 16.4.
 */
const IN_RECORD = new RegExp(
  `((?:\\\\*["'])?\\b(?:${SECRETS})\\b(?:\\\\*["'])?\\s*:\\s*)(?:(\\\\*["'])(?:|[^]*?[^\\\\])\\2|[^\\s,}\\]]+)`,
  'gi',
);

/** Replaces the values of passwords, verification codes and tokens with "***". */
export function maskSecrets(text: string): string {
  return [IN_HEADER, IN_QUERY, IN_RECORD].reduce((masked, secret) => masked.replace(secret, '$1***'), text);
}

/** Reports an unexpected error to the crash-report service without interrupting the caller. */
export function reportError(error: unknown) {
  queueMicrotask(() => {
    throw error;
  });
}
