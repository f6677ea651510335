/** Thrown to reject a request. The response has the result code and the message for the user. */
export class Refusal extends Error {
  constructor(
    readonly result: number,
    message: string,
    readonly data: object[] = [],
  ) {
    super(message);
  }
}

/** Thrown if the token is invalid or no longer valid. The response has the status 401. */
export class NotSignedIn extends Error {}
