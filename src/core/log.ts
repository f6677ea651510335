import { maskSecrets } from './errors';

type LogLevel = 'INFO' | 'WARNING' | 'ERROR' | 'SEVERE';
export type LogSink = (level: LogLevel, module: string, text: string) => void;

let sink: LogSink = () => {};

/** Sets where log lines are written. Lines before that are lost. */
export function logTo(newSink: LogSink) {
  sink = newSink;
}

/**
 * Returns the log of one module. Don't log anything that a user has written. Passwords and tokens are masked in case a line
 * contains them.
 */
export function logger(module: string) {
  const write = (level: LogLevel) => (text: string) => sink(level, module, maskSecrets(text));
  return {
    info: write('INFO'),
    warning: write('WARNING'),
    error: write('ERROR'),
    severe: write('SEVERE'),
  };
}
