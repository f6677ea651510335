import { WebSocket } from 'ws';
import { ConferenceType } from '../src/api/records/meeting';
import { type MemberDataModel, MemType } from '../src/api/records/member';
import type { PushMessage } from './Store';
import { signallingUrl } from './sfu/testing';

// biome-ignore lint/suspicious/noExplicitAny: tests check the responses
type Json = any;

/** Sends a request to a path below `/dev/`: POST if there is a body, otherwise GET. */
export async function dev(service: { url: string }, path: string, body?: object): Promise<Json> {
  const response = await fetch(`${service.url}/dev/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  return response.json();
}

/** A signed-in sample user with a push connection, but without the application. */
export class Person {
  #events: PushMessage[] = [];
  memid = '';
  uuid = '';
  token: string;

  private constructor(
    private service: { url: string },
    readonly user: Json,
    readonly socket: WebSocket,
  ) {
    this.token = user.token;
    socket.on('message', (data) => this.#events.push(...JSON.parse(String(data))));
  }

  static async signIn(service: { url: string }, as: number): Promise<Person> {
    const user = await dev(service, `user?as=${as}`);
    const address = `${service.url.replace('http', 'ws')}/wss?token=${user.token}&userid=${user.id}`;
    const socket = new WebSocket(address);
    const person = new Person(service, user, socket);
    await new Promise((open, fail) => socket.once('open', open).once('error', fail));
    return person;
  }

  static signInAll<Numbers extends number[]>(service: { url: string }, ...numbers: Numbers) {
    const people = numbers.map((as) => Person.signIn(service, as));
    return Promise.all(people) as Promise<{ [Index in keyof Numbers]: Person }>;
  }

  /** Sends a request, such as "PUT /path". */
  async call(request: string, body?: object): Promise<Json> {
    const [method = '', path = ''] = request.split(' ');
    const response = await fetch(this.service.url + path, {
      method,
      headers: { authorization: `Bearer ${this.token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return response.json();
  }

  /** Sends a request about the current meeting, such as "PUT mute". */
  act(request: string, body: object = {}): Promise<Json> {
    const [method, path] = request.split(' ');
    return this.call(`${method} /cc/v1/conferences/${this.uuid}/${path}`, { operator: this.memid, ...body });
  }

  /** Sends a request about the groups of the current meeting, such as "POST set". */
  groups(request: string, body: object): Promise<Json> {
    const [method, path] = request.split(' ');
    const uuid = `group/${this.uuid}`;
    return this.call(`${method} /cc/v1/conferences/${uuid}/${path}`, { operator: this.memid, ...body });
  }

  async enter(request: string, body: object = {}): Promise<Json> {
    const reply = await this.call(request, body);
    const [entry] = reply.data ?? [];
    if (entry?.token) {
      this.token = entry.token;
      this.memid = entry.mem.memid;
      this.uuid = entry.conf.uuid;
      // otherwise the service would wait for the media connection
      await this.call('POST /cc/v1/running/report_device_info', {});
    }
    return reply;
  }

  join = (confid: string, more: object = {}) =>
    this.enter('POST /cc/v1/conferences/join', { confid, ...more });
  create = (meeting: object = {}) => this.enter('POST /cc/v1/conferences', meeting);

  /** Returns the URL of the media room. */
  async mediaAddress(): Promise<string> {
    const { memid, uuid } = this;
    const { data } = await this.call('POST /zc/v1/join-conference', {
      memid,
      uuid,
      conf_type: ConferenceType.video,
    });
    return signallingUrl(data[0].wss_url, uuid, memid);
  }

  /** Returns the record of the current meeting. */
  meeting = async (): Promise<Json> => (await this.call(`GET /cc/v1/conferences/${this.uuid}`)).data[0];

  /** Returns the member list of the current meeting. */
  members = async (): Promise<MemberDataModel[]> =>
    (await this.call(`GET /cc/v1/conferences/${this.uuid}/participants`)).data[0].memlist;

  /** Returns the member with this name. */
  member = async (name: string) => (await this.members()).find(({ username }) => username === name)!;

  notice(minfo: 'join' | 'leave', tomemtype = MemType.meeting) {
    this.socket.send(JSON.stringify({ touuid: this.uuid, tomemtype, tomemid: this.memid, minfo }));
  }

  /** Returns the push messages since the last call. */
  async pushed(): Promise<PushMessage[]> {
    await new Promise((done) => {
      this.socket.once('pong', done);
      this.socket.ping(); // the pong arrives after all earlier messages
    });
    return this.#events.splice(0);
  }
}
