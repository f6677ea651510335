/** The kind of DTLS records that a handshake is made of. */
const HANDSHAKE = 22;
/** Before a message come the headers of its record and of itself. */
const RECORD_HEADER = 13;
const MESSAGE_HEADER = 12;

/**
 * Gives the DTLS stack each message of the far side's handshake whole, once and in its place. It would make a message of
 * whatever parts have come, and other keys of one that comes again: such a connection never comes about.
 */
export class Handshake {
  #next = 0;
  /** What has come of the next message. What comes too early comes again. */
  #content = Buffer.alloc(0);
  #last?: Buffer;

  /** Answers what the stack is to get of a packet. */
  take(packet: Buffer): Buffer[] {
    const records: Buffer[] = [];
    for (let at = 0; at + RECORD_HEADER <= packet.length; ) {
      const end = at + RECORD_HEADER + packet.readUInt16BE(at + 11);
      const record = packet.subarray(at, end);
      const isReadable = record[0] === HANDSHAKE && record.readUInt16BE(3) === 0;
      records.push(...(isReadable ? this.#messagesOf(record) : [record]));
      at = end;
    }
    return records;
  }

  /** Each in a record of its own. */
  #messagesOf(record: Buffer): Buffer[] {
    const messages: Buffer[] = [];
    for (let at = RECORD_HEADER; at + MESSAGE_HEADER <= record.length; ) {
      const end = at + MESSAGE_HEADER + record.readUIntBE(at + 9, 3);
      const message = this.#add(record.subarray(at, end));
      if (message) {
        const header = Buffer.from(record.subarray(0, RECORD_HEADER));
        header.writeUInt16BE(message.length, 11);
        messages.push(Buffer.concat([header, message]));
      }
      at = end;
    }
    return messages;
  }

  /** Answers the message that is whole with this part. */
  #add(part: Buffer): Buffer | undefined {
    const [length, number, start] = [part.readUIntBE(1, 3), part.readUInt16BE(4), part.readUIntBE(6, 3)];
    const end = start + part.length - MESSAGE_HEADER;
    // who repeats their last message has not heard the answer
    if (number === this.#next - 1 && end === length) return this.#last;
    if (number !== this.#next || start > this.#content.length) return undefined;
    if (end > this.#content.length)
      this.#content = Buffer.concat([this.#content.subarray(0, start), part.subarray(MESSAGE_HEADER)]);
    if (this.#content.length < length) return undefined;
    const header = Buffer.from(part.subarray(0, MESSAGE_HEADER));
    header.writeUIntBE(0, 6, 3);
    header.writeUIntBE(length, 9, 3);
    this.#last = Buffer.concat([header, this.#content]);
    this.#content = Buffer.alloc(0);
    this.#next++;
    return this.#last;
  }
}
