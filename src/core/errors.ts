const SECRETS =
  'pwd|password|passwd|token|satoken|apptoken|randomcode|zoomsecret|zaktoken|zoomkey|hostkey|pushToken|sessionid|arg';
const IN_QUERY = new RegExp(`([?&](?:${SECRETS})=)[^&#\\s"']*`, 'gi');
const IN_RECORD = new RegExp(
  `(["']?\\b(?:${SECRETS})\\b["']?\\s*:\\s*)("(?:[^"\\\\]|\\\\.)*"|'[^']*'|[^\\s,}\\]]+)`,
  'gi',
);

/** The text with the values of passwords, codes and tokens replaced. */
export function maskSecrets(text: string): string {
  return text.replace(IN_QUERY, '$1***').replace(IN_RECORD, '$1***');
}

/** Hands an error that nobody can answer to the crash capture, while the caller goes on. */
export function reportError(error: unknown) {
  queueMicrotask(() => {
    throw error;
  });
}
