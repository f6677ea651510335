import { AppConfig } from '../../../core/AppConfig';
import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';

/** The functions of the page's script, and two that answer: a `frame` for the video and a `picture` to keep. */
export type BoardCall =
  | 'setBackgroundColor'
  | 'setPaintColor'
  | 'setOptions'
  | 'setDrawingTool'
  | 'clear'
  | 'changeObject'
  | 'frame'
  | 'picture';

/** `here`: somebody has drawn on the page, and needs no keys there; `there`: whatever else changed it. */
type Change = 'here' | 'there';

/** What the page tells: a text for other boards, or that it looks different now. */
export type BoardNews = { message: string } | { change: Change };

/** The service's own page on which people draw: all that the application knows of it. */
export interface BoardPage {
  readonly events: Events<{ message: string; change: Change }>;
  call(name: Exclude<BoardCall, 'frame' | 'picture'>, text?: string): void;
  frame(): Promise<ImageBitmap>;
  picture(): Promise<Blob>;
}

const PATIENCE = 5000;

interface Shown {
  memid: string;
  /** Shares the board; the others lay it, transparent, over what they see of it. */
  isOwner: boolean;
}

export function boardAddress({ memid, isOwner }: Shown): URL {
  const look = isOwner ? '&owner=1' : '&bgcolor=rgba(255,255,255,0)&owner=0';
  return new URL(`${AppConfig.web}/mwbv/#/?memid=${encodeURIComponent(memid)}${look}`, location.href);
}

/**
 * The board in a frame that has just loaded it, or nothing when no board answers there. Nobody but a page of that
 * origin gets to hear of the application.
 */
export async function boardIn(frame: HTMLIFrameElement): Promise<BoardPage | undefined> {
  const { port1: port, port2 } = new MessageChannel();
  const events: BoardPage['events'] = new Events();
  const answered = new Promise<true>((answer) => {
    port.onmessage = ({ data }: MessageEvent<BoardNews>) => {
      answer(true);
      if ('message' in data) events.emit('message', data.message);
      else events.emit('change', data.change);
    };
  });
  frame.contentWindow?.postMessage('', new URL(frame.src).origin, [port2]);
  if (!(await Promise.race([answered, clock.sleep(PATIENCE).then(() => false)]))) return undefined;

  const ask = <T>(call: BoardCall) =>
    new Promise<T>((answer) => {
      const reply = new MessageChannel();
      reply.port1.onmessage = ({ data }) => {
        reply.port1.close();
        answer(data);
      };
      port.postMessage({ call }, [reply.port2]);
    });
  return {
    events,
    call: (call, text) => port.postMessage({ call, text }),
    frame: () => ask('frame'),
    picture: () => ask('picture'),
  };
}
