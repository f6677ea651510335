/** Wraps `load` so that it runs at the first call, and later calls share its result. After an error, the next call retries. */
export function lazily<T>(load: () => Promise<T>): () => Promise<T> {
  let result: Promise<T> | undefined;
  return () => {
    result ??= load().catch((error) => {
      result = undefined;
      throw error;
    });
    return result;
  };
}
