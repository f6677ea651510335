import { type Signal, signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { focusOn } from '../focus/controls';
import { Scope } from '../focus/Scope';
import { openLayer, pageOnTop } from '../overlays/Layers';
import { TitleBand } from '../pages/TitleBand';
import { CancelButton, MyOnlyTextButton } from '../small/buttons';
import styles from './picker.module.css';

interface SheetProps {
  title: string;
  onCancel: () => void;
  onConfirm: () => void;
  children: ComponentChildren;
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

/** 取消, a title and 确定 above what there is to choose from; a tap beside it does nothing. */
export const PickerSheet = ({ title, onCancel, onConfirm, children }: SheetProps) => (
  <Scope class={styles.barrier} role="dialog" aria-modal aria-label={title} onKeyDown={leaveAside}>
    <div class={styles.sheet}>
      <header class={styles.bar}>
        <TitleBand
          title={title}
          left={<CancelButton class={styles.cancel} onClick={onCancel} />}
          right={<MyOnlyTextButton onClick={onConfirm}>确定</MyOnlyTextButton>}
        />
      </header>
      {children}
    </div>
  </Scope>
);

/**
 * Lets people choose from below, beginning with `first`; `draw` shows the wheels, which read and write what is
 * chosen. Answers that when they press 确定, and nothing when they leave it.
 */
export function showPicker<T>(
  title: string,
  first: T,
  draw: (chosen: Signal<T>) => ComponentChildren,
): Promise<T | undefined> {
  const chosen = signal(first);
  const Choices = () => <>{draw(chosen)}</>;
  return openLayer<T>(
    (close) => (
      <PickerSheet title={title} onCancel={() => close()} onConfirm={() => close(chosen.value)}>
        <Choices />
      </PickerSheet>
    ),
    pageOnTop(),
  );
}
