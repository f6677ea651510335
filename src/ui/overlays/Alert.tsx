import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import { clock } from '../../core/clock';
import { Scope } from '../focus/Scope';
import styles from './Alert.module.css';
import barrier from './barrier.module.css';
import { openLayer } from './Layers';

/**
 * The delay between the closing of an alert and its result, so that the user sees the page behind it before it changes.
 */
const RESULT_DELAY_MS = 500;

/** The `abortSignal` of each open alert, by its question. Also contains closed alerts whose result is still delayed. */
const openAlerts = new Map<string, AbortSignal | undefined>();

/**
 * Opens an alert. A tap outside doesn't close it. Returns the result half a second after closing, or `undefined` if the
 * user hasn't answered. While the same `question` is open, it isn't opened again, and the second caller gets
 * `undefined`.
 */
export async function openAlert<T>(
  question: object,
  ...layer: Parameters<typeof openLayer<T>>
): Promise<T | undefined> {
  const [, owner] = layer;
  const key = JSON.stringify(question);
  if (openAlerts.has(key) && !openAlerts.get(key)?.aborted) return undefined;
  openAlerts.set(key, owner);
  const answer = await openLayer<T>(...layer);
  if (answer !== undefined) await clock.sleep(clock.pause(RESULT_DELAY_MS));
  if (openAlerts.get(key) === owner) openAlerts.delete(key);
  return answer;
}

interface AlertButton {
  text: string;
  press: () => void;
  /** Has the focus at first, so that Enter presses it. */
  main?: boolean;
  isDisabled?: boolean;
  color?: string;
}

interface Props {
  title?: string;
  content?: ComponentChildren;
  buttons: AlertButton[];
  children?: ComponentChildren;
}

/**
 * The frame of all alerts: title, text, `children` and buttons. Two buttons are side by side, more are in a column. The
 * main button has the focus, unless `children` has a control with `data-autofocus`.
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
          {buttons.map(({ text, press, main, isDisabled, color }) => (
            <button
              key={text}
              type="button"
              class={main ? styles.main : undefined}
              style={{ color }}
              data-autofocus={main ? '' : undefined}
              data-harm={(main && buttons.length > 1) || undefined}
              aria-disabled={isDisabled}
              onClick={() => isDisabled || press()}
            >
              {text}
            </button>
          ))}
        </div>
      </div>
    </Scope>
  );
}
