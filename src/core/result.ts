/** The result of an operation that can fail. Exceptions are only for bugs. */
export type Result<T, E> = { ok: true; value: T } | { ok: false; error: E };

export const ok = <T>(value: T) => ({ ok: true, value }) as const;
export const failed = <E>(error: E) => ({ ok: false, error }) as const;

/** Whether a function that should apply a change has returned `false` or a failed result. */
export const isRejected = (result: unknown) =>
  result === false || (result as { ok?: boolean } | undefined)?.ok === false;
