import { type ArgsOf, type Given, navigation, type ResultOf, type RouteName } from '../../core/navigation';
import { isPhone } from '../../core/screen';
import { allowOrientation } from '../../platform/orientation';
import type { InRoomController } from './room/InRoomController';

/** Allows or forbids landscape on a phone, where only the room may be shown in landscape. */
export function setLandscapeAllowed(landscape: boolean) {
  if (isPhone.value) allowOrientation({ landscape, portrait: true });
}

/** Opens a page over the room and returns its result. */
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

/** What to do for each result of a panel. */
type ResultHandlers<Name extends RouteName> = { [Result in ResultOf<Name> & string]: () => unknown };

/** Opens a panel and runs the handler for its result. */
export async function openActionPanel<Name extends RouteName>(
  controller: Pick<InRoomController, 'abortSignal'>,
  name: Name,
  handlers: ResultHandlers<Name>,
  ...given: Given<ArgsOf<Name>>
) {
  const result = await openPanel(controller, name, ...given);
  if (typeof result === 'string') await handlers[result as ResultOf<Name> & string]?.();
}
