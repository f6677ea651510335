import { randomBytes } from 'node:crypto';
import type { RemoteInfo } from 'node:dgram';
import { classes, Message, methods, parseMessage } from 'werift';
import type { IceParameters } from '../../../src/sfu/records/transport';

/** The lite side of ICE: it only answers the far side's checks. */
export class IceLite {
  /** The newest first. The ones before stay good until the far side uses the new ones. */
  #credentials = [newCredentials()];

  get parameters() {
    return this.#credentials[0]!;
  }

  restart(): IceParameters {
    this.#credentials = [newCredentials(), this.parameters];
    return this.parameters;
  }

  /** Answers a check, if it is one of ours; `chosen` says whether the far side settled on this address. */
  answer(packet: Buffer, from: RemoteInfo): { answer: Buffer; chosen: boolean } | undefined {
    const user: unknown = parseMessage(packet)?.getAttributeValue('USERNAME');
    const used = this.#credentials.findIndex(({ usernameFragment }) =>
      String(user).startsWith(`${usernameFragment}:`),
    );
    const password = this.#credentials[used] && Buffer.from(this.#credentials[used].password);
    const check = password && parseMessage(packet, password);
    if (!check || check.messageMethod !== methods.BINDING || check.messageClass !== classes.REQUEST) return;
    this.#credentials.length = used + 1;
    const answer = new Message(methods.BINDING, classes.RESPONSE, check.transactionId)
      .setAttribute('XOR-MAPPED-ADDRESS', [from.address, from.port])
      .addMessageIntegrity(password)
      .addFingerprint();
    return { answer: answer.bytes, chosen: check.attributesKeys.includes('USE-CANDIDATE') };
  }
}

const newCredentials = (): IceParameters => ({
  usernameFragment: randomBytes(8).toString('hex'),
  password: randomBytes(16).toString('hex'),
  iceLite: true,
});
