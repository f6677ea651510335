/** The content type of DTLS handshake records. */
const HANDSHAKE = 22;
/** The lengths of the headers before a handshake message, in bytes. */
const RECORD_HEADER = 13;
const MESSAGE_HEADER = 12;

/**
 * Reassembles the browser's DTLS handshake messages, and removes duplicates. The DTLS library would use incomplete
 * messages, and derive other keys from duplicates, so that the connection fails if packets are lost.
 */
export class Handshake {
  #next = 0;
  /** The received part of the next message. Later parts are ignored, because the browser sends them again. */
  #content = Buffer.alloc(0);
  #last?: Buffer;

  /** Returns the records of a packet that the DTLS library shall process. */
  take(packet: Buffer): Buffer[] {
    const records: Buffer[] = [];
    for (let at = 0; at + RECORD_HEADER <= packet.length; ) {
      const end = at + RECORD_HEADER + packet.readUInt16BE(at + 11);
      const record = packet.subarray(at, end);
      const isPlainHandshake = record[0] === HANDSHAKE && record.readUInt16BE(3) === 0;
      records.push(...(isPlainHandshake ? this.#messagesOf(record) : [record]));
      at = end;
    }
    return records;
  }

  /** Returns each complete message in its own record. */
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

  /** Returns the message if this part completes it. */
  #add(part: Buffer): Buffer | undefined {
    const [length, number, start] = [part.readUIntBE(1, 3), part.readUInt16BE(4), part.readUIntBE(6, 3)];
    const end = start + part.length - MESSAGE_HEADER;
    // the browser repeats its last message if the response was lost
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
