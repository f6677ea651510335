/** Error codes of the service. docs/real-servers.md lists those that only the local service uses. */
export enum ResultCode {
  busy = 500,
  badParameters = 100400,
  noSuchMeeting = 303001,
  hostIsAway = 303003,
  passwordNeeded = 303009,
  wrongPassword = 303010,
  locked = 303011,
  removed = 303012,
  full = 303013,
  noSuchGroup = 303053,
  otherGroup = 303055,
  denied = 303403,
  noSuchMember = 303404,
  noMeetingToSignIn = 335302,
  wrongCode = 702502,
  phoneIsTaken = 702562,
}

export const isResult = ({ result }: { result: string }, code: ResultCode) => result === String(code);
