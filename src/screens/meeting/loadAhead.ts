import { clock } from '../../core/clock';
import { navigation, type Route, type RouteName } from '../../core/navigation';

const START_DELAY_MS = 1000;
const NEXT_DELAY_MS = 250;
const RETRY_DELAY_MS = 3000;

const panels = Object.values(import.meta.glob<Route[]>('./*/routes.ts', { eager: true, import: 'default' }));

/** The most important pages first: the room, leaving it, and the panels of its toolbar. */
const names = new Set<RouteName>([
  '/InMeeting',
  '/EndMeeting',
  '/MeetingMember',
  '/MeetingHomeMoreSet',
  '/MeetingShartStart',
  '/MeetingMemberHandle',
]);
for (const { name } of panels.flat()) names.add(name as RouteName);

/** Preloads all pages of a meeting one after the other, because the network may be down when the user opens them. */
export async function loadAhead(abortSignal: AbortSignal) {
  await clock.sleep(START_DELAY_MS, abortSignal);
  const remaining = [...names];
  for (const name of remaining) {
    const isLoaded = await navigation.prepare(name);
    if (!isLoaded) remaining.push(name);
    if (!(await clock.sleep(isLoaded ? NEXT_DELAY_MS : RETRY_DELAY_MS, abortSignal))) return;
  }
}
