/**
 * Behaviours that another meeting service may have. Each can be switched on for a running local service, so that tests
 * find client code that works only with our own service.
 */
export const variantDescriptions = {
  latestJoinOnly: 'The service pushes messages only on the connection that sent "join" last.',
  oneConnection:
    'The service allows one push connection for each sign-in, and closes the old one before it accepts the new one.',
  finalLeave:
    'A "leave" on the push connection removes the member from that room, even after a later "join". A join request adds them again.',
  emptyUuid: 'Push messages to a single member have an empty "uuid".',
  sharedSid: 'All push messages have the same "sid".',
  allSettings: 'When a setting changes, the service pushes all settings of the meeting.',
  changedChatText: 'The service changes the text of chat messages, for example to trim it or to mask words.',
  newMemid:
    'An admitted member gets a new "memid". The service rejects requests for the member list from the waiting room.',
  unlistedWaiting: 'The member list that waiting members get lacks themselves.',
  lateWaiting:
    'The member list that waiting members get lacks themselves until they have sent "join" for the waiting room.',
  ownLeaving: 'A member who is moved to another room also gets the push message that they have left.',
  shortMemberToken: 'The token of a member expires when they are no longer in the meeting.',
  shortSignIn:
    'A sign-in expires after two minutes. Then the service accepts its token only for the renewal.',
  endedShare:
    'When another member takes over the share, the service ends the previous share itself, without "require.stop_share".',
  finalMediaLeave:
    'A "leave" with status 8 to the SFU removes the member from the room. A join request adds them again.',
  exclusivePeer:
    'The SFU rejects a member who is still connected. After "leave" it takes 300 ms to close their connections.',
  latePeerClosed: 'The SFU sends "peerClosed" 500 ms late, so it can arrive after the member has returned.',
  lostSubscriptions: 'When a member leaves the media room, the SFU removes the subscriptions to them.',
  finalOffers: "The SFU offers each stream only once, even if the client's response was lost in an outage.",
  reusedStreamIds: 'The SFU gives a new stream the "mid" and the SSRC of an ended one.',
  pausedMicrophones: 'The SFU can pause a microphone, but rejects "closeProducer" for it.',
  lateLists: 'The lists of scheduled meetings show each change 20 s late.',
  reversedSeries: 'The meetings of a series are listed in reverse order.',
  reusedReserveId: 'If the next meeting of a series is cancelled, the following one gets its "reserve_id".',
  newReserveId: 'A scheduled meeting gets a new "reserve_id" with each change.',
  noStartTime: 'The error "the host isn\'t in the meeting" has a meeting without "start_time".',
  otherCodes: 'Users who are no longer members, or were removed, get other result codes.',
  sparseRecords: 'Records lack the fields that are 0 or empty.',
};
export type Variant = keyof typeof variantDescriptions;
/** The variants that are switched on. */
export type Variants = ReadonlySet<Variant>;

/** Reads a comma-separated list of names. */
export function parseVariants(text = ''): Variant[] {
  const names = text.split(',').filter(Boolean);
  const unknown = names.filter((name) => !(name in variantDescriptions));
  if (unknown.length)
    throw new Error(`no variant is named ${unknown}, but ${Object.keys(variantDescriptions).join(', ')}`);
  return names as Variant[];
}
