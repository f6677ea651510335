import { maskSecrets } from './errors';

type LogLevel = 'INFO' | 'WARNING' | 'ERROR' | 'SEVERE';
export type LogSink = (level: LogLevel, module: string, text: string) => void;

let sink: LogSink = () => {};

/** Where log lines go; until then they go nowhere. */
export function logTo(newSink: LogSink) {
  sink = newSink;
}

/**
 * The log of one module. A line names events, numbers and sizes, never what people wrote;
 * passwords and tokens are masked all the same.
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
