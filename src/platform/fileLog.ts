import type { LogSink } from '../core/log';
import { addToLog, hostChannel } from '../host/channels';

/** The latest log lines in a browser without a host app, newest last. */
export const logLines: string[] = [];

const channel = hostChannel('fileLog', {
  logThis: ({ subTag, logMessage, level }) =>
    addToLog(logLines, `${new Date().toISOString()} ${level} ${subTag}: ${logMessage}`),
});

/** Passes log lines to the host app, which writes them to a file. */
export const logThis: LogSink = (level, subTag, logMessage) =>
  channel.tell('logThis', { tag: 'Mivora', subTag, logMessage, level });
