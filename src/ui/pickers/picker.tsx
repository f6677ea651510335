import { type Signal, signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { focusOn } from '../focus/controls';
import { Scope } from '../focus/Scope';
import { openLayer, topPageSignal } from '../overlays/Layers';
import { TitleBand } from '../pages/TitleBand';
import { CancelButton, MyOnlyTextButton } from '../small/buttons';
import styles from './picker.module.css';

interface SheetProps {
  title: string;
  onCancel: () => void;
  onConfirm: () => void;
  children: ComponentChildren;
}

/** The left key leads from the first wheel to 取消, the right key from the last one to 确定. */
function onKeyDown(event: KeyboardEvent) {
  const sheet = event.currentTarget as HTMLElement;
  const wheels = [...sheet.querySelectorAll('[role=spinbutton]')];
  const [cancel, confirm] = sheet.querySelectorAll<HTMLElement>('header button');
  const [last, beside] = event.key === 'ArrowLeft' ? [wheels[0], cancel] : [wheels.pop(), confirm];
  if (!/Left|Right/.test(event.key) || event.target !== last || !beside) return;
  event.preventDefault();
  focusOn(beside);
}

/** A sheet at the lower edge of the screen, with 取消, a title and 确定. A tap outside does nothing. */
export const PickerSheet = ({ title, onCancel, onConfirm, children }: SheetProps) => (
  <Scope class={styles.barrier} role="dialog" aria-modal aria-label={title} onKeyDown={onKeyDown}>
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
 * Opens a sheet with wheels that change `chosen`, which is `initial` at first. Returns the chosen value, or `undefined`
 * if the user cancels.
 */
export function showPicker<T>(
  title: string,
  initial: T,
  renderWheels: (chosen: Signal<T>) => ComponentChildren,
): Promise<T | undefined> {
  const chosen = signal(initial);
  const Content = () => <>{renderWheels(chosen)}</>;
  return openLayer<T>(
    (close) => (
      <PickerSheet title={title} onCancel={() => close()} onConfirm={() => close(chosen.value)}>
        <Content />
      </PickerSheet>
    ),
    topPageSignal(),
  );
}
