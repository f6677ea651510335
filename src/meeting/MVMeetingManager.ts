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
import { Attempts, endsWith, ifWanted } from '../core/lifetime';
import { failed } from '../core/result';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { Engine } from '../media/Engine';
import { RoomClientRepository } from '../media/RoomClientRepository';
import type { Devices } from './Meeting';
import { announce, webSocketManager } from './push/WebSocketManager';
import { Stay } from './Stay';

/** The join reply, or nothing when the person has given up meanwhile. */
type Joined = Promise<Outcome<CreateMeetSucModel> | undefined>;

/**
 * The ways into a meeting, and the meeting in which the person is. A join ends without a trace when its `life`
 * ends before the service has answered.
 */
class MVMeetingManager {
  readonly #attempts = new Attempts();
  readonly #stay = signal<Stay>();
  /** The latest meeting, also after it is over. */
  readonly latest = computed(() => this.#stay.value?.way.room.value);
  /** The meeting in which the person is, or on the way into it. */
  readonly current = computed(() =>
    this.latest.value?.stage.value.name === 'over' ? undefined : this.latest.value,
  );

  /** Joins by number. */
  joinMeeting(who: Parameters<typeof httpJoinMeeting>[0], media: Devices, life?: AbortSignal): Joined {
    return this.#join(httpJoinMeeting(who), media, life);
  }

  /** Joins a scheduled meeting that is running. */
  joinBeHostMeeting(
    who: Parameters<typeof httpJoinBeHostMeeting>[0],
    media: Devices,
    life?: AbortSignal,
  ): Joined {
    return this.#join(httpJoinBeHostMeeting(who), media, life);
  }

  /** Creates a meeting and enters it. When it runs already, the reply holds its `confid`, to join by. */
  createMeeting(meeting: CreateMeetModel, life?: AbortSignal): Joined {
    return this.#begin(httpCreateMeeting(meeting), life);
  }

  /** The same with a scheduled meeting. */
  startOrderMeeting(reserve_id: string, life?: AbortSignal): Joined {
    return this.#begin(httpStartOrderMeeting({ reserve_id }), life);
  }

  async #join(coming: ReturnType<typeof httpJoinMeeting>, media: Devices, life?: AbortSignal): Joined {
    const reply = await this.#wanted(coming, life);
    if (reply?.ok && awaitsHost(reply.value)) {
      const data = CreateMeetSucModel.write(reply.value);
      return failed({ result: String(ResultCode.hostIsAway), msg: '主持人未加入会议', data });
    }
    if (reply?.ok) this.#enter(reply.value, media);
    return reply;
  }

  async #begin(coming: ReturnType<typeof httpCreateMeeting>, life?: AbortSignal): Joined {
    const reply = await this.#wanted(coming, life);
    if (reply?.ok && !reply.value.confid) {
      this.#enter(reply.value, {
        muteOnJoin: userDefault.joinMeetMute.value,
        videoOffOnJoin: !userDefault.joinMeetVideoOpen.value,
      });
    }
    return reply;
  }

  #wanted(coming: ReturnType<typeof httpJoinMeeting>, life?: AbortSignal): Joined {
    webSocketManager.openSocket();
    return ifWanted(
      endsWith(life, this.#attempts.next()),
      coming,
      (late) => late.ok && announce(late.value, 'leave'),
    );
  }

  #enter(reply: CreateMeetSucModel, media: Devices) {
    this.current.value?.leaveMeeting('');
    const stay = new Stay(() => new RoomClientRepository(new Engine()));
    const leave = () => stay.way.room.value?.leaveMeeting('');
    session.signal.addEventListener('abort', leave, { signal: stay.signal });
    void stay.way.enter(reply, { ...media, goal: { to: 'meeting' } });
    this.#stay.value = stay;
  }
}

/** Nobody but the creator may enter, and the host is not there. */
const awaitsHost = ({ conf: { settings, creator } = {} }: CreateMeetSucModel) =>
  needsHost(settings) && creator !== undefined && creator !== userDefault.userid.value;

export const meetingManager = new MVMeetingManager();
