import { WebSocket } from 'ws';
import type { Service } from './Service';
import type { PushMessage } from './World';

// biome-ignore lint/suspicious/noExplicitAny: replies are what a test is about to check
type Json = any;

/** Sample user `as` of a service, with a push socket; remembers what was pushed. */
export class Person {
  events: PushMessage[] = [];
  memid = '';
  uuid = '';
  token: string;
  #waiting = new Set<() => void>();

  private constructor(
    private service: Service,
    readonly user: Json,
    readonly socket: WebSocket,
  ) {
    this.token = user.token;
    socket.on('message', (data) => {
      this.events.push(...JSON.parse(String(data)));
      for (const look of this.#waiting) look();
    });
  }

  static async signIn(service: Service, as: number): Promise<Person> {
    const user = await (await fetch(`${service.url}/dev/user?as=${as}`)).json();
    const address = `${service.url.replace('http', 'ws')}/wss?token=${user.token}&userid=${user.id}`;
    const socket = new WebSocket(address);
    await new Promise((open, fail) => socket.once('open', open).once('error', fail));
    return new Person(service, user, socket);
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

  async join(confid: string, more: object = {}): Promise<Json> {
    const reply = await this.call('POST /cc/v1/conferences/join', { confid, ...more });
    this.#entered(reply.data?.[0]);
    return reply;
  }

  async create(meeting: object = {}): Promise<Json> {
    const reply = await this.call('POST /cc/v1/conferences', meeting);
    this.#entered(reply.data[0]);
    return reply;
  }

  #entered(entry: Json) {
    if (!entry?.token) return;
    this.token = entry.token;
    this.memid = entry.mem.memid;
    this.uuid = entry.conf.uuid;
  }

  notice(minfo: 'join' | 'leave') {
    this.socket.send(JSON.stringify({ touuid: this.uuid, tomemtype: 1, tomemid: this.memid, minfo }));
  }

  /** The next event of this name that was not asked for before. */
  async event(name: string): Promise<PushMessage> {
    let found: PushMessage | undefined;
    await new Promise<void>((done, fail) => {
      const look = () => {
        const index = this.events.findIndex(({ event }) => event === name);
        if (index < 0) return;
        [found] = this.events.splice(index, 1);
        this.#waiting.delete(look);
        clearTimeout(late);
        done();
      };
      const late = setTimeout(() => {
        const seen = this.events.map(({ event }) => event).join(', ');
        fail(new Error(`${this.user.username} never got ${name}, but: ${seen}`));
      }, 2000);
      this.#waiting.add(look);
      look();
    });
    return found!;
  }
}
