import { computed, signal } from '@preact/signals';
import {
  httpCreateMeeting,
  httpJoinBeHostMeeting,
  httpJoinMeeting,
  httpStartOrderMeeting,
} from '../api/meeting';
import type { Outcome } from '../api/operation';
import { needsHost } from '../api/records/entry';
import { type CreateMeetModel, CreateMeetSucModel } from '../api/records/meeting';
import { ResultCode } from '../api/resultCodes';
import { Attempts, anySignal, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { failed } from '../core/result';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { Engine } from '../media/Engine';
import { RoomClientRepository } from '../media/RoomClientRepository';
import type { MediaOptions } from './Meeting';
import { MeetingSession } from './MeetingSession';
import type { MessageDataModel } from './push/message';
import { sendPresence, webSocketManager } from './push/WebSocketManager';
import { REQUEST_TIMEOUT_MS, withTimeout } from './retry';

/** An older join reply is out of date, because the device has slept during the request. */
const MAX_REPLY_AGE_MS = 60_000;

/** Sends a request to join or create a meeting. */
type SendJoin = () => Promise<Outcome<CreateMeetSucModel>>;
/** The join reply, or `undefined` if the user has cancelled the join. */
type JoinResult = Promise<Outcome<CreateMeetSucModel> | undefined>;

/**
 * Joins and creates meetings, and has the current one. If `abortSignal` is aborted before the service has responded,
 * the user doesn't become a member.
 */
class MVMeetingManager {
  readonly #attempts = new Attempts();
  /**
   * Resolves when the service has responded to the latest join request, or has had enough time to handle it. The next
   * request waits for that, even if the user has cancelled the latest one. Otherwise the service might handle them in
   * the wrong order, and the user would end up in the meeting that they have cancelled.
   */
  #previousRequest: Promise<unknown> = Promise.resolve();
  readonly #meetingSession = signal<MeetingSession>();
  /** The current or last meeting. */
  readonly latest = computed(() => this.#meetingSession.value?.switcher.room.value);
  /** The meeting that the user is in or joining. */
  readonly current = computed(() =>
    this.latest.value?.stage.value.name === 'over' ? undefined : this.latest.value,
  );

  /** Joins a meeting by its number. */
  joinMeeting(
    who: Parameters<typeof httpJoinMeeting>[0],
    media: MediaOptions,
    abortSignal?: AbortSignal,
  ): JoinResult {
    return this.#join(() => httpJoinMeeting(who), media, abortSignal);
  }

  /** Joins a scheduled meeting that is running. */
  joinBeHostMeeting(
    who: Parameters<typeof httpJoinBeHostMeeting>[0],
    media: MediaOptions,
    abortSignal?: AbortSignal,
  ): JoinResult {
    return this.#join(() => httpJoinBeHostMeeting(who), media, abortSignal);
  }

  /**
   * Creates a meeting and joins it. If it is already running, the reply has its `confid`, and the caller joins by that
   * number.
   */
  createMeeting(meeting: CreateMeetModel, abortSignal?: AbortSignal): JoinResult {
    return this.#create(() => httpCreateMeeting(meeting), abortSignal);
  }

  /** Starts a scheduled meeting and joins it. */
  startOrderMeeting(reserve_id: string, abortSignal?: AbortSignal): JoinResult {
    return this.#create(() => httpStartOrderMeeting({ reserve_id }), abortSignal);
  }

  async #join(send: SendJoin, media: MediaOptions, abortSignal?: AbortSignal): JoinResult {
    const sentAt = clock.now();
    const previous = this.current.value;
    const early = new EarlyMessages(!previous);
    const reply = await this.#unlessCancelled(send, abortSignal);
    early.stop();
    // The service may have removed the new member since it handled the request, because the device has slept, or because
    // the client has joined a room of the current meeting. Example: after a late response, it has already brought the
    // user back there.
    const hasJoinedRoom = this.current.value !== undefined && this.current.value !== previous;
    const isStale = clock.now() - sentAt > MAX_REPLY_AGE_MS || hasJoinedRoom;
    if (reply?.ok && isStale) return this.#join(send, media, abortSignal);
    if (reply?.ok && awaitsHost(reply.value)) {
      // otherwise the service would list the user as a member until it notices that they are missing
      sendPresence(reply.value, 'leave');
      const data = CreateMeetSucModel.write(reply.value);
      return failed({ result: String(ResultCode.hostIsAway), msg: '主持人未加入会议', data });
    }
    if (reply?.ok) this.#enter(reply.value, media);
    if (reply?.ok) this.#meetingSession.peek()?.receive(early.messagesFor(reply.value));
    return reply;
  }

  async #create(send: SendJoin, abortSignal?: AbortSignal): JoinResult {
    const reply = await this.#unlessCancelled(send, abortSignal);
    if (reply?.ok && !reply.value.confid) {
      this.#enter(reply.value, {
        muteOnJoin: userDefault.joinMeetMute.value,
        videoOffOnJoin: !userDefault.joinMeetVideoOpen.value,
      });
    }
    return reply;
  }

  #unlessCancelled(send: SendJoin, abortSignal?: AbortSignal): JoinResult {
    webSocketManager.openSocket();
    const attempt = anySignal(abortSignal, this.#attempts.next());
    const sendInOrder = async () => {
      await this.#previousRequest;
      if (attempt.aborted) return undefined;
      const response = send();
      this.#previousRequest = withTimeout(REQUEST_TIMEOUT_MS, session.signal, response);
      return response;
    };
    return unlessAborted(attempt, sendInOrder(), (reply) => reply?.ok && sendPresence(reply.value, 'leave'));
  }

  #enter(reply: CreateMeetSucModel, media: MediaOptions) {
    this.current.value?.leaveMeeting('');
    const createRoomClient = () => new RoomClientRepository(new Engine());
    const meetingSession = new MeetingSession(createRoomClient, this.#meetingSession.peek());
    const leave = () => meetingSession.switcher.room.value?.leaveMeeting('');
    session.signal.addEventListener('abort', leave, { signal: meetingSession.signal });
    void meetingSession.switcher.enter(reply, { ...media, goal: { to: 'meeting' } });
    this.#meetingSession.value = meetingSession;
  }
}

/**
 * Push messages that arrive during a join request. The service may send some of them to the new member before it
 * responds, for example if the host removes them at once.
 */
class EarlyMessages {
  readonly #messages: MessageDataModel[] = [];
  readonly stop = webSocketManager.events.on('messages', (messages) => this.#messages.push(...messages));

  /** `isOnlyMeeting`: the user is in no other meeting, so messages that name no room are for the new member. */
  constructor(private readonly isOnlyMeeting: boolean) {}

  /**
   * Returns the messages for the new member. Those with a sequence number are left out, because the records that are
   * loaded after the join include them.
   */
  messagesFor({ conf }: CreateMeetSucModel) {
    return this.#messages.filter(({ uuid, payload, seq, mem_seq }) => {
      const target = payload?.conf as CreateMeetSucModel['conf'];
      const room = uuid ?? target?.uuid;
      const isForMember = room === undefined ? this.isOnlyMeeting : room === conf?.uuid;
      return isForMember && seq === undefined && mem_seq === undefined;
    });
  }
}

/** Whether the user has to wait for the host. The creator doesn't. */
const awaitsHost = ({ conf: { settings, creator } = {} }: CreateMeetSucModel) =>
  needsHost(settings) && creator !== undefined && creator !== userDefault.userid.value;

export const meetingManager = new MVMeetingManager();
