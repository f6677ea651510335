import type { Server } from 'node:http';
import { Push } from './Push';
import { pushHost, sfuHost } from './presence';
import type { OrderedReply } from './router';
import { sampleWorld } from './sample';
import { Sfu } from './sfu';

/** One running service: what it knows, and the ways to reach people. */
export class Site {
  url = '';
  world = sampleWorld();
  orderedReplies: OrderedReply[] = [];
  push: Push;
  sfu: Sfu;

  constructor(server: Server) {
    this.push = new Push(server, pushHost(this));
    this.sfu = new Sfu(server, sfuHost(this));
  }

  async close() {
    for (const { giveUp } of this.world.presence.values()) giveUp?.();
    this.push.close();
    await this.sfu.close();
  }
}
