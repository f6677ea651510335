import type { LogSink } from '../core/log';
import { hostChannel } from '../host/channels';

const KEPT = 2000;

/** What a plain browser keeps of the log, newest last. */
export const logLines: string[] = [];

const channel = hostChannel('fileLog', {
  logThis: ({ subTag, logMessage, level }: { subTag: string; logMessage: string; level: string }) => {
    logLines.push(`${new Date().toISOString()} ${level} ${subTag}: ${logMessage}`);
    if (logLines.length > KEPT) logLines.splice(0, KEPT / 2);
  },
});

/** Writes log lines through the device's file-log service. */
export const logThis: LogSink = (level, subTag, logMessage) =>
  channel.tell('logThis', { tag: 'Mivora', subTag, logMessage, level });
