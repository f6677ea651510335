import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test } from 'vitest';
import { Peer } from '../../../../media/Peer';
import type { Member } from '../../../../meeting/Member';
import type { Consumer } from '../../../../sfu/Consumer';
import { Layers } from '../../../../ui/overlays/Layers';
import type { InRoomController } from '../InRoomController';
import { RtcShareVideoView } from './RtcShareVideoView';

test('offers to reload a share that failed to load, until its video arrives', async () => {
  const peer = new Peer('li');
  const roomClient = { getMember: () => peer, shareViews: { add: async () => false } };
  const controller = {
    meeting: { roomClient },
    shareVideo: signal(undefined),
  } as unknown as InRoomController;
  render(
    <>
      <div style={{ height: '100px' }}>
        <RtcShareVideoView controller={controller} sharer={{ memid: 'li', username: '李四' } as Member} />
      </div>
      <Layers />
    </>,
    document.body,
  );
  const isAsking = () => document.querySelector('[role=alertdialog]') !== null;
  await expect.poll(isAsking).toBe(true);
  const [track] = document.createElement('canvas').captureStream().getVideoTracks();
  peer.screenConsumer.value = { track } as Consumer;
  await expect.poll(isAsking).toBe(false);
  render(null, document.body);
});
