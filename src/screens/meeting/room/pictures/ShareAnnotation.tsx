import { signal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { loadWithRetry } from '../../../../core/loadWithRetry';
import { isLandscape } from '../../../../core/screen';
import type { InRoomController } from '../InRoomController';

type View = typeof import('../../whiteboard/ViewerArtboard').default;

/** Loaded when somebody may draw for the first time. */
const loaded = signal<{ View: View } | undefined>(undefined);

/** Lets the person draw on what is shared, where that is allowed. */
export function ShareAnnotation({ controller }: { controller: InRoomController }) {
  const isAllowed = controller.annotationAllowed.value;
  useEffect(() => {
    if (isAllowed) controller.toolBarsShown.value = true;
  }, [isAllowed, isLandscape.value]);
  useEffect(() => {
    if (!isAllowed || loaded.value) return;
    void loadWithRetry(() => import('../../whiteboard/ViewerArtboard')).then(({ default: View }) => {
      loaded.value = { View };
    });
  }, [isAllowed]);

  const [sharer, picture] = [controller.sharePeer.value, controller.sharedPicture.value];
  if (!isAllowed || !sharer || !picture || !loaded.value) return null;
  const { View } = loaded.value;
  return <View key={sharer.memid} controller={controller} sharer={sharer} picture={picture} />;
}
