import type { LogSink } from '../core/log';
import { addToLog, hostChannel } from '../host/channels';

/** What a plain browser keeps of the log, newest last. */
export const logLines: string[] = [];

const channel = hostChannel('fileLog', {
  logThis: ({ subTag, logMessage, level }) =>
    addToLog(logLines, `${new Date().toISOString()} ${level} ${subTag}: ${logMessage}`),
});

/** Writes log lines through the device's file-log service. */
export const logThis: LogSink = (level, subTag, logMessage) =>
  channel.tell('logThis', { tag: 'Mivora', subTag, logMessage, level });
