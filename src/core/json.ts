/** Parses JSON. Returns `undefined` if it is missing or invalid. The type isn't verified. */
export function readJson<T>(text: string | undefined): T | undefined {
  try {
    return text ? (JSON.parse(text) as T) : undefined;
  } catch {
    return undefined;
  }
}
