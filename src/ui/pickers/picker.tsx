import { type Signal, signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { openLayer, pageOnTop } from '../above/Layers';
import { focusOn } from '../focus/controls';
import { Scope } from '../focus/Scope';
import { TitleBand } from '../pages/TitleBand';
import { MyOnlyTextButton } from '../small/buttons';
import styles from './picker.module.css';

interface Props<T> {
  title: string;
  chosen: Signal<T>;
  /** The wheels, which read and write what is chosen. */
  draw: (chosen: Signal<T>) => ComponentChildren;
  close: (answer?: T) => void;
}

/** Left of the first wheel lies 取消, right of the last one 确定. */
function leaveAside(event: KeyboardEvent) {
  const sheet = event.currentTarget as HTMLElement;
  const wheels = [...sheet.querySelectorAll('[role=spinbutton]')];
  const [cancel, confirm] = sheet.querySelectorAll<HTMLElement>('header button');
  const [last, beside] = event.key === 'ArrowLeft' ? [wheels[0], cancel] : [wheels.pop(), confirm];
  if (!/Left|Right/.test(event.key) || event.target !== last || !beside) return;
  event.preventDefault();
  focusOn(beside);
}

const Picker = <T,>({ title, chosen, draw, close }: Props<T>) => (
  <Scope class={styles.barrier} role="dialog" aria-modal aria-label={title} onKeyDown={leaveAside}>
    <div class={styles.sheet}>
      <header class={styles.bar}>
        <TitleBand
          title={title}
          left={
            <MyOnlyTextButton class={styles.cancel} onClick={() => close()}>
              取消
            </MyOnlyTextButton>
          }
          right={<MyOnlyTextButton onClick={() => close(chosen.value)}>确定</MyOnlyTextButton>}
        />
      </header>
      {draw(chosen)}
    </div>
  </Scope>
);

/**
 * Lets people choose on wheels from below, beginning with `first`. Answers what is chosen when they press 确定, and
 * nothing when they leave it; a tap beside doesn't.
 */
export function showPicker<T>(
  title: string,
  first: T,
  draw: Props<T>['draw'],
  owner: AbortSignal | undefined = pageOnTop(),
): Promise<T | undefined> {
  const chosen = signal(first);
  return openLayer<T>((close) => <Picker title={title} chosen={chosen} draw={draw} close={close} />, owner);
}
