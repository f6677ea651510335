import { type ArgsOf, type Given, navigation, type ResultOf, type RouteName } from '../../core/navigation';
import { isPhone } from '../../core/screen';
import { allowOrientation } from '../../platform/orientation';
import type { InRoomController } from './room/InRoomController';

/** A phone shows the room as people hold it, and everything else upright. */
export function setLandscapeAllowed(landscape: boolean) {
  if (isPhone.value) allowOrientation({ landscape, portrait: true });
}

/** Opens a page over the room, and answers its result. */
export async function openPanel<Name extends RouteName>(
  controller: Pick<InRoomController, 'abortSignal'>,
  name: Name,
  ...given: Given<ArgsOf<Name>>
): Promise<ResultOf<Name> | undefined> {
  setLandscapeAllowed(false);
  const result = await navigation.open(name, ...given);
  if (!controller.abortSignal.aborted) setLandscapeAllowed(true);
  return result;
}

/** What follows from each result. A panel that answers nothing changes nothing. */
type Follow<Name extends RouteName> = { [Result in ResultOf<Name> & string]: () => unknown };

/** Opens a panel and does what its result names. */
export async function openActionPanel<Name extends RouteName>(
  controller: Pick<InRoomController, 'abortSignal'>,
  name: Name,
  follow: Follow<Name>,
  ...given: Given<ArgsOf<Name>>
) {
  const result = await openPanel(controller, name, ...given);
  if (typeof result === 'string') await follow[result as ResultOf<Name> & string]?.();
}
