/** Loads something once, when it is first asked for. What has come is there at once; a failure is tried again. */
export function lazily<T>(load: () => Promise<T>): () => Promise<T> {
  let coming: Promise<T> | undefined;
  return () => {
    coming ??= load().catch((error) => {
      coming = undefined;
      throw error;
    });
    return coming;
  };
}
