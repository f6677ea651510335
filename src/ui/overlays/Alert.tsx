import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import { clock } from '../../core/clock';
import { Scope } from '../focus/Scope';
import styles from './Alert.module.css';
import barrier from './barrier.module.css';
import { openLayer } from './Layers';

/** What an alert was closed for is done this long afterwards, when the page below is in front again. */
const AFTER_CLOSING = 500;

/** The questions that wait for an answer or for what follows it, and to whom they belong. */
const asked = new Map<string, AbortSignal | undefined>();

/**
 * Opens an alert; a tap outside doesn't close it. Answers a moment after closing, nothing when nobody answered. Until
 * then the same question is not asked again: who presses a button twice gets no second answer.
 */
export async function openAlert<T>(
  question: object,
  ...layer: Parameters<typeof openLayer<T>>
): Promise<T | undefined> {
  const [, owner] = layer;
  const key = JSON.stringify(question);
  if (asked.has(key) && !asked.get(key)?.aborted) return undefined;
  asked.set(key, owner);
  const answer = await openLayer<T>(...layer);
  if (answer !== undefined) await clock.sleep(clock.pause(AFTER_CLOSING));
  if (asked.get(key) === owner) asked.delete(key);
  return answer;
}

interface AlertButton {
  text: string;
  press: () => void;
  /** The one that Enter presses at once. */
  main?: boolean;
  /** Pressing it does nothing for now. */
  idle?: boolean;
  color?: string;
}

interface Props {
  title?: string;
  content?: ComponentChildren;
  buttons: AlertButton[];
  children?: ComponentChildren;
}

/**
 * The box of all alerts: a title, a message, what the kind adds, and the buttons, two side by side, more below each
 * other. The main button has the focus unless a field above asks for it.
 */
export function Alert({ title, content, buttons, children }: Props) {
  const id = useId();
  return (
    <Scope
      class={barrier.barrier}
      role="alertdialog"
      aria-modal
      aria-labelledby={title ? `${id}-title` : `${id}-text`}
      aria-describedby={`${id}-text`}
    >
      <div class={styles.alert}>
        <div class={styles.body}>
          {title && (
            <h2 id={`${id}-title`} class={styles.title}>
              {title}
            </h2>
          )}
          {content && <p id={`${id}-text`}>{content}</p>}
          {children}
        </div>
        <div class={`${styles.buttons} ${buttons.length > 2 ? styles.stacked : ''}`}>
          {buttons.map(({ text, press, main, idle, color }) => (
            <button
              key={text}
              type="button"
              class={main ? styles.main : undefined}
              style={{ color }}
              data-autofocus={main ? '' : undefined}
              data-harm={(main && buttons.length > 1) || undefined}
              aria-disabled={idle}
              onClick={() => idle || press()}
            >
              {text}
            </button>
          ))}
        </div>
      </div>
    </Scope>
  );
}
