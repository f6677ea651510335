/** What an operation answers: failures are values, exceptions are for bugs. */
export type Result<T, E> = { ok: true; value: T } | { ok: false; error: E };

export const ok = <T>(value: T) => ({ ok: true, value }) as const;
export const failed = <E>(error: E) => ({ ok: false, error }) as const;

/** Whether who was asked to take a new value says no: by `false` or a failed result. */
export const isRejected = (answer: unknown) =>
  answer === false || (answer as { ok?: boolean } | undefined)?.ok === false;
