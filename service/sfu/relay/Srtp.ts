import { type DtlsSocket, type RtpHeader, SrtcpSession, SrtpSession } from 'werift';

/** The key lengths of the SRTP profiles AES128-CM-SHA1-80 (1) and AEAD-AES128-GCM (7), in bytes. */
const KEY_LENGTHS = { 1: { key: 16, salt: 14 }, 7: { key: 16, salt: 12 } };
export const SRTP_PROFILES: (keyof typeof KEY_LENGTHS)[] = [7, 1];

/** Returns the sequence number without rollovers that is closest to `near`. */
export const extendSequence = (near: number, sequence: number) => near + (((sequence - near) << 16) >> 16);

/** Encrypts and decrypts the packets of one transport. */
export class Srtp {
  #rtp: SrtpSession;
  #rtcp: SrtcpSession;
  #sent = new Map<number, number>();
  #received = new Map<number, number>();

  constructor(dtls: DtlsSocket) {
    const profile = dtls.srtp.srtpProfile as keyof typeof KEY_LENGTHS;
    const { key, salt } = KEY_LENGTHS[profile];
    const { localKey, localSalt, remoteKey, remoteSalt } = dtls.extractSessionKeys(key, salt);
    const keys = {
      localMasterKey: localKey,
      localMasterSalt: localSalt,
      remoteMasterKey: remoteKey,
      remoteMasterSalt: remoteSalt,
    };
    this.#rtp = new SrtpSession({ profile, keys });
    this.#rtcp = new SrtcpSession({ profile, keys });
  }

  /** Returns the highest sequence number that was sent with this SSRC, without rollovers. */
  highestSent = (ssrc: number) => this.#sent.get(ssrc) ?? 0;

  encryptRtp(header: RtpHeader, payload: Buffer): Buffer {
    const index = findIndex(this.#sent, header.ssrc, header.sequenceNumber);
    advance(this.#sent, header.ssrc, index);
    return this.#rtp.localContext.cipher.encryptRtp(header, payload, rollovers(index));
  }

  /** Throws if the packet doesn't come from the browser of this transport. */
  decryptRtp(packet: Buffer): { header: RtpHeader; payload: Buffer } {
    const ssrc = packet.readUInt32BE(8);
    const index = findIndex(this.#received, ssrc, packet.readUInt16BE(2));
    const [plain, header] = this.#rtp.remoteContext.cipher.decryptRtp(packet, rollovers(index));
    advance(this.#received, ssrc, index);
    return { header, payload: plain.subarray(header.payloadOffset, plain.length - header.paddingSize) };
  }

  encryptRtcp = (packet: Buffer): Buffer => this.#rtcp.encrypt(packet);
  decryptRtcp = (packet: Buffer): Buffer => this.#rtcp.decrypt(packet);
}

const rollovers = (index: number) => Math.floor(index / 0x10000);

const findIndex = (indexes: Map<number, number>, ssrc: number, sequence: number) =>
  Math.max(0, extendSequence(indexes.get(ssrc) ?? sequence, sequence));

function advance(indexes: Map<number, number>, ssrc: number, index: number) {
  if (index >= (indexes.get(ssrc) ?? 0)) indexes.set(ssrc, index);
}
