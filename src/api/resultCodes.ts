/** Error codes of the service. The client doesn't react to those at the end. */
export enum ResultCode {
  busy = 500,
  noSuchMeeting = 303001,
  hostIsAway = 303003,
  passwordNeeded = 303009,
  wrongPassword = 303010,
  removed = 303012,
  denied = 303403,
  noMeetingToSignIn = 335302,
  wrongCode = 702502,
  phoneIsTaken = 702562,

  badParameters = 100400,
  locked = 303011,
  full = 303013,
  noSuchGroup = 303053,
  otherGroup = 303055,
  noSuchMember = 303404,
}

export const isResult = ({ result }: { result: string }, code: ResultCode) => result === String(code);
