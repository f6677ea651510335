/** Ends a request; whoever answers it sends the result code and the message for the user. */
export class Refusal extends Error {
  constructor(
    readonly result: number,
    message: string,
    readonly data: object[] = [],
  ) {
    super(message);
  }
}

/** The sign-in does not hold (any more): HTTP 401. */
export class NotSignedIn extends Error {}
