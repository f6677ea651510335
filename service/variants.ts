/**
 * What the service does not do, and another one may: each row can be turned round for one running service. What the
 * application shows and does should be as good with either.
 */
export const variantDescriptions = {
  joinedLine: 'It pushes only to the line that was the last to say "join".',
  oneLine: 'It allows one push line, and closes the older before the newer is open.',
  finalLeave:
    '"leave" on the push line ends the membership in that room, whatever was said since; who asks to join returns.',
  emptyUuid: 'What it pushes to one person has "" as "uuid".',
  sameSid: 'All that it pushes for one request has the same "sid".',
  wholeSettings: 'It pushes all settings of a meeting whenever one has changed.',
  changedWords: 'It changes the words of a chat message, as one that trims or masks them does.',
  newMemid: 'Whoever is let in gets a new memid, and those who wait are refused the list of members.',
  unlistedWaiting: 'Those who wait get the list of members, and are not on it.',
  endedToken: "A member's token ends with their place in the meeting.",
  endedSignIn: 'A sign-in lasts two minutes. After that, its token can only be renewed.',
  endedShare: 'It ends a share that is taken over, and sends no "require.stop_share".',
  leftMembership: 'The SFU\'s "leave" with status 8 ends the membership; who asks to join returns.',
  keptPeer:
    'The SFU rejects the join of a member whom it still has. "leave" closes all their connections 300 ms after its response.',
  lateEnd: 'The SFU tells half a second late that somebody has gone: perhaps after their return.',
  endedWatch: 'When a member leaves its room, the SFU forgets who had subscribed to them.',
  pausedMicrophones: 'The SFU knows microphones only on and paused, and refuses "closeProducer" for them.',
  lateLists: 'The lists of scheduled meetings show each change 20 seconds late.',
  reversedSeries: 'The list of a series begins with its last meeting.',
  reusedReserveId: 'If the next meeting of a series is cancelled, the following one gets its "reserve_id".',
  newReserveId: 'A scheduled meeting gets a new "reserve_id" with each change.',
  noStartTime: 'The error "the host isn\'t in the meeting" has a meeting without "start_time".',
};
export type Variant = keyof typeof variantDescriptions;
/** Those that are turned round. */
export type Variants = ReadonlySet<Variant>;

/** Reads names with commas between them. */
export function parseVariants(text = ''): Variant[] {
  const names = text.split(',').filter(Boolean);
  const unknown = names.filter((name) => !(name in variantDescriptions));
  if (unknown.length)
    throw new Error(`no variant is named ${unknown}, but ${Object.keys(variantDescriptions).join(', ')}`);
  return names as Variant[];
}
