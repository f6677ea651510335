import { WebSocket } from 'ws';
import { ConferenceType } from '../src/api/records/meeting';
import type { MemberDataModel } from '../src/api/records/member';
import type { PushMessage } from './Store';
import { signallingUrl } from './sfu/testing';

// biome-ignore lint/suspicious/noExplicitAny: replies are what a test is about to check
type Json = any;

/** What a service offers below `/dev/`: with a body it is told something, else asked. */
export async function dev(service: { url: string }, path: string, body?: object): Promise<Json> {
  const response = await fetch(`${service.url}/dev/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  return response.json();
}

/** Sample user `as` of a service, with a push socket; remembers what was pushed. */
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

  /** `request` as in "PUT /path". */
  async call(request: string, body?: object): Promise<Json> {
    const [method = '', path = ''] = request.split(' ');
    const response = await fetch(this.service.url + path, {
      method,
      headers: { authorization: `Bearer ${this.token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return response.json();
  }

  /** A request about the meeting this person is in: "PUT mute". */
  act(request: string, body: object = {}): Promise<Json> {
    const [method, path] = request.split(' ');
    return this.call(`${method} /cc/v1/conferences/${this.uuid}/${path}`, { operator: this.memid, ...body });
  }

  /** The same about its breakout groups: "POST set". */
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
      await this.call('POST /cc/v1/running/report_device_info', {}); // without media nothing else shows that it came
    }
    return reply;
  }

  join = (confid: string, more: object = {}) =>
    this.enter('POST /cc/v1/conferences/join', { confid, ...more });
  create = (meeting: object = {}) => this.enter('POST /cc/v1/conferences', meeting);

  /** Where its sound and pictures go. */
  async mediaAddress(): Promise<string> {
    const { memid, uuid } = this;
    const { data } = await this.call('POST /zc/v1/join-conference', {
      memid,
      uuid,
      conf_type: ConferenceType.video,
    });
    return signallingUrl(data[0].wss_url, uuid, memid);
  }

  /** The meeting this person is in. */
  meeting = async (): Promise<Json> => (await this.call(`GET /cc/v1/conferences/${this.uuid}`)).data[0];

  /** Everybody in the meeting this person is in. */
  members = async (): Promise<MemberDataModel[]> =>
    (await this.call(`GET /cc/v1/conferences/${this.uuid}/participants`)).data[0].memlist;

  /** The one of this name. */
  member = async (name: string) => (await this.members()).find(({ username }) => username === name)!;

  notice(minfo: 'join' | 'leave') {
    this.socket.send(JSON.stringify({ touuid: this.uuid, tomemtype: 1, tomemid: this.memid, minfo }));
  }

  /** What was pushed since the last time, in order. */
  async pushed(): Promise<PushMessage[]> {
    await new Promise((done) => {
      this.socket.once('pong', done);
      this.socket.ping(); // answered after everything that was sent before
    });
    return this.#events.splice(0);
  }
}
