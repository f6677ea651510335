import { randomBytes } from 'node:crypto';
import type { RemoteInfo } from 'node:dgram';
import { classes, Message, methods, parseMessage } from 'werift';
import type { IceParameters } from '../../../src/sfu/records/transport';

/** An ICE-lite agent. It only responds to the browser's connectivity checks. */
export class IceLite {
  /** The newest first. Older ones stay valid until the browser uses the new ones. */
  #credentials = [newCredentials()];

  get parameters() {
    return this.#credentials[0]!;
  }

  restart(): IceParameters {
    this.#credentials = [newCredentials(), this.parameters];
    return this.parameters;
  }

  /**
   * Returns the response to a connectivity check, or `undefined` for other packets. `isNominated`: the browser has
   * selected this address.
   */
  respond(packet: Buffer, from: RemoteInfo): { response: Buffer; isNominated: boolean } | undefined {
    const user: unknown = parseMessage(packet)?.getAttributeValue('USERNAME');
    const used = this.#credentials.findIndex(({ usernameFragment }) =>
      String(user).startsWith(`${usernameFragment}:`),
    );
    const password = this.#credentials[used] && Buffer.from(this.#credentials[used].password);
    const check = password && parseMessage(packet, password);
    if (!check || check.messageMethod !== methods.BINDING || check.messageClass !== classes.REQUEST) return;
    this.#credentials.length = used + 1;
    const response = new Message(methods.BINDING, classes.RESPONSE, check.transactionId)
      .setAttribute('XOR-MAPPED-ADDRESS', [from.address, from.port])
      .addMessageIntegrity(password)
      .addFingerprint();
    return { response: response.bytes, isNominated: check.attributesKeys.includes('USE-CANDIDATE') };
  }
}

const newCredentials = (): IceParameters => ({
  usernameFragment: randomBytes(8).toString('hex'),
  password: randomBytes(16).toString('hex'),
  iceLite: true,
});
