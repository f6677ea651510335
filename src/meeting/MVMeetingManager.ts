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
import { failed } from '../core/result';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { Engine } from '../media/Engine';
import { RoomClientRepository } from '../media/RoomClientRepository';
import type { MediaOptions } from './Meeting';
import { MeetingSession } from './MeetingSession';
import { sendPresence, webSocketManager } from './push/WebSocketManager';

/** The join reply, or nothing when the person has given up meanwhile. */
type Joined = Promise<Outcome<CreateMeetSucModel> | undefined>;

/**
 * The ways into a meeting, and the meeting in which the person is. A join ends without a trace when its `abortSignal`
 * ends before the service has answered.
 */
class MVMeetingManager {
  readonly #attempts = new Attempts();
  readonly #stay = signal<MeetingSession>();
  /** The latest meeting, also after it is over. */
  readonly latest = computed(() => this.#stay.value?.switcher.room.value);
  /** The meeting in which the person is, or on the way into it. */
  readonly current = computed(() =>
    this.latest.value?.stage.value.name === 'over' ? undefined : this.latest.value,
  );

  /** Joins by number. */
  joinMeeting(
    who: Parameters<typeof httpJoinMeeting>[0],
    media: MediaOptions,
    abortSignal?: AbortSignal,
  ): Joined {
    return this.#join(httpJoinMeeting(who), media, abortSignal);
  }

  /** Joins a scheduled meeting that is running. */
  joinBeHostMeeting(
    who: Parameters<typeof httpJoinBeHostMeeting>[0],
    media: MediaOptions,
    abortSignal?: AbortSignal,
  ): Joined {
    return this.#join(httpJoinBeHostMeeting(who), media, abortSignal);
  }

  /** Creates a meeting and enters it. When it runs already, the reply holds its `confid`, to join by. */
  createMeeting(meeting: CreateMeetModel, abortSignal?: AbortSignal): Joined {
    return this.#begin(httpCreateMeeting(meeting), abortSignal);
  }

  /** The same with a scheduled meeting. */
  startOrderMeeting(reserve_id: string, abortSignal?: AbortSignal): Joined {
    return this.#begin(httpStartOrderMeeting({ reserve_id }), abortSignal);
  }

  async #join(
    coming: ReturnType<typeof httpJoinMeeting>,
    media: MediaOptions,
    abortSignal?: AbortSignal,
  ): Joined {
    const reply = await this.#wanted(coming, abortSignal);
    if (reply?.ok && awaitsHost(reply.value)) {
      const data = CreateMeetSucModel.write(reply.value);
      return failed({ result: String(ResultCode.hostIsAway), msg: '主持人未加入会议', data });
    }
    if (reply?.ok) this.#enter(reply.value, media);
    return reply;
  }

  async #begin(coming: ReturnType<typeof httpCreateMeeting>, abortSignal?: AbortSignal): Joined {
    const reply = await this.#wanted(coming, abortSignal);
    if (reply?.ok && !reply.value.confid) {
      this.#enter(reply.value, {
        muteOnJoin: userDefault.joinMeetMute.value,
        videoOffOnJoin: !userDefault.joinMeetVideoOpen.value,
      });
    }
    return reply;
  }

  #wanted(coming: ReturnType<typeof httpJoinMeeting>, abortSignal?: AbortSignal): Joined {
    webSocketManager.openSocket();
    return unlessAborted(
      anySignal(abortSignal, this.#attempts.next()),
      coming,
      (late) => late.ok && sendPresence(late.value, 'leave'),
    );
  }

  #enter(reply: CreateMeetSucModel, media: MediaOptions) {
    this.current.value?.leaveMeeting('');
    const meetingSession = new MeetingSession(() => new RoomClientRepository(new Engine()));
    const leave = () => meetingSession.switcher.room.value?.leaveMeeting('');
    session.signal.addEventListener('abort', leave, { signal: meetingSession.signal });
    void meetingSession.switcher.enter(reply, { ...media, goal: { to: 'meeting' } });
    this.#stay.value = meetingSession;
  }
}

/** Nobody but the creator may enter, and the host is not there. */
const awaitsHost = ({ conf: { settings, creator } = {} }: CreateMeetSucModel) =>
  needsHost(settings) && creator !== undefined && creator !== userDefault.userid.value;

export const meetingManager = new MVMeetingManager();
