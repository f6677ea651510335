import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { isRejected } from '../../core/result';
import { showBusyIfSlow } from '../overlays/busy';
import { Panel } from '../pages/Panel';
import { CancelButton, MyOnlyTextButton } from '../small/buttons';
import { CheckBox } from '../small/CheckBox';
import { Icon } from '../small/Icon';
import styles from './ChoicePanel.module.css';
import { SectionList } from './SectionList';
import type { Key, Section } from './sections';

export interface Option {
  id: Key;
  title: string;
  /** Shown below the list while this option is ticked. */
  note?: string;
}

interface Props<T extends Option> {
  page: Pick<Page, 'close' | 'onBack'>;
  title: string;
  subtitle?: string;
  sections: readonly Section<T>[];
  /** Shown instead of an empty list. */
  empty?: ComponentChildren;
  /** The options that are ticked. If this changes, it replaces what the user has ticked. */
  chosen?: readonly Key[];
  /** The user can tick several options. */
  several?: boolean;
  /** Called before an option is ticked. `false` or a failed result rejects it. */
  choose?: (option: T) => unknown;
  /**
   * The title of the button that calls `onDone`. Without it, closing the page calls `onDone` if the user has ticked
   * anything.
   */
  confirm?: string;
  /** Gets the ticked options and closes the page. */
  onDone: (chosen: readonly T[]) => void;
  /** Shown below the list while no option is ticked. */
  note?: string;
  isSheet?: boolean;
}

/** A panel in which the user ticks one or several options. */
export function ChoicePanel<T extends Option>(props: Props<T>) {
  const { page, title, subtitle, sections, empty, several, choose, confirm, onDone } = props;
  const options = sections.flatMap(({ items }) => items);
  const initial = options.filter(({ id }) => props.chosen?.includes(id));
  const chosen = useSignal<readonly T[]>(initial);
  const hasPicked = useRef(false);
  useEffect(() => {
    chosen.value = initial;
  }, [props.chosen?.join()]);
  const note = chosen.value[0]?.note ?? props.note;
  const isChoosing = useRef(false);

  const pick = async (option: T) => {
    if (isChoosing.current) return;
    isChoosing.current = true;
    try {
      const answer = choose?.(option);
      if (answer instanceof Promise) void showBusyIfSlow(answer);
      if (isRejected(await answer)) return;
    } finally {
      isChoosing.current = false;
    }
    const others = chosen.value.filter(({ id }) => id !== option.id);
    const wasChosen = several && others.length < chosen.value.length;
    chosen.value = several ? [...others, ...(wasChosen ? [] : [option])] : [option];
    hasPicked.current = true;
  };
  const isUnchanged =
    chosen.value.length === initial.length && chosen.value.every(({ id }) => props.chosen?.includes(id));
  const leave = () => {
    if (confirm || !hasPicked.current) page.close();
    else onDone(chosen.value);
    return true;
  };
  page.onBack = leave;

  const row = (option: T) => {
    const isChosen = chosen.value.some(({ id }) => id === option.id);
    const name = <span class={styles.name}>{option.title}</span>;
    return several ? (
      <CheckBox class={styles.option} checked={isChosen} onChange={() => pick(option)}>
        {name}
      </CheckBox>
    ) : (
      <button
        type="button"
        class={styles.option}
        aria-pressed={isChosen}
        data-autofocus={isChosen ? '' : undefined}
        onClick={() => pick(option)}
      >
        {name}
        {isChosen && <Icon icon={Check} />}
      </button>
    );
  };
  return (
    <Panel
      page={{ close: leave }}
      title={title}
      subtitle={subtitle}
      isSheet={props.isSheet}
      back={leave}
      leading={confirm ? <CancelButton onClick={leave} /> : undefined}
      actions={
        confirm && (
          <MyOnlyTextButton disabled={isUnchanged} onClick={() => onDone(chosen.value)}>
            {confirm}
          </MyOnlyTextButton>
        )
      }
    >
      {options.length ? (
        <SectionList
          sections={sections}
          keyOf={({ id }) => id}
          rowHeight={several ? 60 : 44}
          lineFrom={several ? 50 : 16}
          row={row}
        />
      ) : (
        empty
      )}
      {note && <p class={styles.note}>{note}</p>}
    </Panel>
  );
}
