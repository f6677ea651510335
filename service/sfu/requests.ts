import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { type ClientRequests, offStatus, SubscribeType } from '../../src/media/protocol';
import type { ProducerSource } from '../../src/sfu/Producer';
import { integer } from '../../src/sfu/records/fields';
import { MediaKind, RtpParameters } from '../../src/sfu/records/rtp';
import { DtlsParameters } from '../../src/sfu/records/transport';
import { producerOptions, routerRtpCapabilities } from './capabilities';
import type { Peer, Publication } from './Peer';
import type { RemoteRelay } from './relay';
import { MediaStatus, type SfuCallbacks } from './SfuCallbacks';

/** The sender of a request, and what the request can use. */
export interface PeerRequest {
  peer: Peer;
  relay: RemoteRelay;
  callbacks: SfuCallbacks;
}

/** An RTCP report can't contain more streams. */
const MAX_PUBLICATIONS = 31;

const AppData = v.looseObject({ mediaStatus: v.optional(MediaStatus, {}) });
const OwnProducer = v.object({ producerId: v.string(), appData: v.optional(AppData, {}) });
const Subscription = { subscribeType: v.enum(SubscribeType), memlist: v.array(v.string()) };

const sourceOf = ({ kind, appData }: Pick<Publication, 'kind' | 'appData'>): ProducerSource =>
  kind === 'audio' ? 'mic' : 'share' in appData ? 'screen' : 'webcam';

/** Returns whether a peer may send this source. If not, tells the service that the source is off. */
function mayPublish({ peer, callbacks }: PeerRequest, publication: Pick<Publication, 'kind' | 'appData'>) {
  const source = sourceOf(publication);
  const isAllowed = callbacks.mayPublish(peer.room.id, peer.id, source);
  if (!isAllowed) callbacks.mediaStatus(peer.room.id, peer.id, offStatus[source]);
  return isAllowed;
}

/** Mutes a peer if the meeting's host has requested that. Also called when a peer publishes a microphone again. */
export function mute({ peer, relay, callbacks }: PeerRequest) {
  if (!callbacks.isMutePending?.(peer.room.id, peer.id)) return;
  for (const { id, kind } of peer.publications.values()) if (kind === 'audio') relay.setPaused(id, true);
  peer.signalling?.notify('producerPaused', {});
}

/** Passes a peer's media status on to the service. */
function updateStatus({ peer, callbacks }: PeerRequest, status: MediaStatus) {
  if (status.audio_status === offStatus.mic.audio_status) callbacks.confirmMute?.(peer.room.id, peer.id);
  callbacks.mediaStatus(peer.room.id, peer.id, status);
}

/** `respond` returns `undefined` to reject the request. */
const request = <Schema extends v.GenericSchema>(
  data: Schema,
  respond: (
    call: PeerRequest,
    data: v.InferOutput<Schema>,
  ) => object | undefined | Promise<object | undefined>,
) => ({ data, respond: respond as (call: PeerRequest, data: unknown) => Promise<object | undefined> });

/** All requests of the clients. */
export const requests = {
  getRouterRtpCapabilities: request(v.object({}), () => routerRtpCapabilities),

  /** Replaces the previous transport of the same direction, with all its streams. */
  createWebRtcTransport: request(v.object({ producing: v.boolean() }), (call, { producing }) => {
    const { peer, relay, callbacks } = call;
    const direction = producing ? 'send' : 'receive';
    const ended = producing ? [...peer.publications.values()] : [];
    peer.room.closeTransport(peer, direction);
    for (const one of ended) callbacks.mediaStatus(peer.room.id, peer.id, offStatus[sourceOf(one)]);
    const id = randomUUID();
    peer.transports.set(direction, id);
    peer.room.update();
    return relay.openTransport(id, peer.isFirefox);
  }),

  connectWebRtcTransport: request(
    v.object({ transportId: v.string(), dtlsParameters: DtlsParameters }),
    ({ peer, relay }, { transportId, dtlsParameters }) => {
      if (!peer.owns(transportId)) return undefined;
      relay.connectTransport(transportId, dtlsParameters);
      return {};
    },
  ),

  restartIce: request(v.object({ transportId: v.string() }), ({ peer, relay }, { transportId }) =>
    peer.owns(transportId) ? relay.restartIce(transportId) : undefined,
  ),

  join: request(
    v.object({ displayName: v.string(), device: v.object({ name: v.string() }), appData: AppData }),
    (call, { displayName, device, appData }) => {
      const { peer, callbacks } = call;
      Object.assign(peer, { displayName, device: { ...peer.device, ...device } });
      peer.room.add(peer);
      callbacks.joined(peer.room.id, peer.id);
      updateStatus(call, appData.mediaStatus);
      const others = [...peer.room.peers.values()].filter((other) => other !== peer);
      return { peers: others.map(({ record }) => record) };
    },
  ),

  produce: request(
    v.object({
      transportId: v.string(),
      kind: MediaKind,
      rtpParameters: RtpParameters,
      appData: v.optional(AppData, {}),
    }),
    (call, { transportId, kind, rtpParameters, appData }) => {
      const { peer, relay } = call;
      const options = producerOptions(kind, rtpParameters);
      if (!options || peer.transports.get('send') !== transportId) return undefined;
      if (peer.publications.size >= MAX_PUBLICATIONS) return undefined;
      if (!mayPublish(call, { kind, appData })) return undefined;
      const cname = rtpParameters.rtcp.cname || peer.id;
      const id = peer.room.publish(peer, { kind, cname, appData });
      relay.produce(id, transportId, options);
      updateStatus(call, appData.mediaStatus);
      if (kind === 'audio') mute(call);
      return { id };
    },
  ),

  pauseProducer: request(OwnProducer, (call, data) => setPaused(call, data, true)),
  resumeProducer: request(OwnProducer, (call, data) => setPaused(call, data, false)),

  closeProducer: request(OwnProducer, (call, { producerId, appData }) => {
    const { peer } = call;
    const publication = peer.publications.get(producerId);
    if (!publication) return undefined;
    peer.room.closePublication(publication);
    updateStatus(call, appData.mediaStatus);
    return { status: 0 };
  }),

  subscribeProduce: request(
    v.object({ ...Subscription, spatialLayer: integer }),
    ({ peer }, { subscribeType, memlist, spatialLayer }) => {
      const subscribed = peer.subscriptions(subscribeType);
      for (const id of memlist) subscribed.set(id, subscribed.get(id) ?? spatialLayer);
      peer.room.update();
      return { result: 0 };
    },
  ),

  unsubscribeProduce: request(v.object(Subscription), ({ peer }, { subscribeType, memlist }) => {
    for (const id of memlist) peer.subscriptions(subscribeType).delete(id);
    peer.room.update();
    return { result: 0 };
  }),

  setConsumerPreferredLayers: request(
    v.object({ consumerId: v.string(), spatialLayer: integer }),
    ({ peer, relay }, { consumerId, spatialLayer }) => {
      const publication = peer.delivery(consumerId)?.publication;
      if (publication?.type === undefined) return undefined;
      peer.subscriptions(publication.type).set(publication.owner.id, spatialLayer);
      relay.preferLayer(consumerId, spatialLayer);
      return {};
    },
  ),

  getProducerStats: request(v.object({ producerId: v.string() }), async ({ peer, relay }, { producerId }) => {
    const stats = peer.publications.has(producerId) && (await relay.producerStats(producerId));
    return stats ? [stats] : undefined;
  }),

  getConsumerStats: request(v.object({ consumerId: v.string() }), async ({ peer, relay }, { consumerId }) => {
    const stats = peer.delivery(consumerId) && (await relay.consumerStats(consumerId));
    return stats ? [stats] : undefined;
  }),

  changeDisplayName: request(v.object({ displayName: v.string() }), ({ peer }, { displayName }) => {
    peer.displayName = displayName;
    return {};
  }),

  leave: request(v.object({ status: integer }), ({ peer, callbacks }, { status }) => {
    peer.end();
    callbacks.left(peer.room.id, peer.id, status);
    return {};
  }),
} satisfies Record<keyof ClientRequests, unknown>;

function setPaused(call: PeerRequest, data: v.InferOutput<typeof OwnProducer>, paused: boolean) {
  const { peer, relay } = call;
  const publication = peer.publications.get(data.producerId);
  if (!publication || !(paused || mayPublish(call, publication))) return undefined;
  relay.setPaused(data.producerId, paused);
  updateStatus(call, data.appData.mediaStatus);
  return {};
}
