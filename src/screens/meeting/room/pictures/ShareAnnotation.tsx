import { signal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { loadWithRetry } from '../../../../core/loadWithRetry';
import { isLandscape } from '../../../../core/screen';
import type { InRoomController } from '../InRoomController';

type View = typeof import('../../whiteboard/ViewerArtboard').default;

/** The code of the whiteboard. It is loaded when the user may draw for the first time. */
const loadedView = signal<{ View: View } | undefined>(undefined);

/** The transparent whiteboard over another member's share, if the user may draw on it. */
export function ShareAnnotation({ controller }: { controller: InRoomController }) {
  const isAllowed = controller.annotationAllowed.value;
  useEffect(() => {
    if (isAllowed) controller.toolBarsShown.value = true;
  }, [isAllowed, isLandscape.value]);
  useEffect(() => {
    if (!isAllowed || loadedView.value) return;
    void loadWithRetry(() => import('../../whiteboard/ViewerArtboard')).then(({ default: View }) => {
      loadedView.value = { View };
    });
  }, [isAllowed]);

  const [sharer, video] = [controller.sharePeer.value, controller.shareVideo.value];
  if (!isAllowed || !sharer || !video || !loadedView.value) return null;
  const { View } = loadedView.value;
  return <View key={sharer.memid} controller={controller} sharer={sharer} video={video} />;
}
