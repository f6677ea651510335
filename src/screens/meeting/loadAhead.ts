import { clock } from '../../core/clock';
import { navigation, type Route, type RouteName } from '../../core/navigation';

const SETTLED_AFTER = 1000;
const BREATH = 250;
const RETRY = 3000;

const panels = Object.values(import.meta.glob<Route[]>('./*/routes.ts', { eager: true, import: 'default' }));

/** The room itself comes first, then how to leave it, and what its toolbar opens. */
const names = new Set<RouteName>([
  '/InMeeting',
  '/EndMeeting',
  '/MeetingMember',
  '/MeetingHomeMoreSet',
  '/MeetingShartStart',
  '/MeetingMemberHandle',
]);
for (const { name } of panels.flat()) names.add(name as RouteName);

/** Loads one by one whatever a meeting may open: once somebody wants it, the network may be bad or away. */
export async function loadAhead(abortSignal: AbortSignal) {
  await clock.sleep(SETTLED_AFTER, abortSignal);
  const missing = [...names];
  for (const name of missing) {
    const hasCome = await navigation.prepare(name);
    if (!hasCome) missing.push(name);
    if (!(await clock.sleep(hasCome ? BREATH : RETRY, abortSignal))) return;
  }
}
