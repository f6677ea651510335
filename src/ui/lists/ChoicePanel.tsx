import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { isRejected } from '../../core/result';
import { ifSlow } from '../overlays/busy';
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
  /** Stands below the list while this one is chosen. */
  note?: string;
}

interface Props<T extends Option> {
  page: Pick<Page, 'close' | 'onBack'>;
  title: string;
  subtitle?: string;
  sections: readonly Section<T>[];
  /** In place of the list when there is nothing to choose from. */
  empty?: ComponentChildren;
  /** Which are ticked at first, and again when that changes elsewhere. */
  chosen?: readonly Key[];
  several?: boolean;
  /** Asked before a tick moves; answering `false` or a failed result refuses. */
  choose?: (option: T) => unknown;
  /** The button that hands over what is chosen. Without it whoever leaves does so, if they have chosen anything. */
  confirm?: string;
  /** Closes the page with its result. */
  onDone: (chosen: readonly T[]) => void;
  /** Stands below the list until something is chosen. */
  note?: string;
  isSheet?: boolean;
}

/** Chooses one or several of a list, however long that is. */
export function ChoicePanel<T extends Option>(props: Props<T>) {
  const { page, title, subtitle, sections, empty, several, choose, confirm, onDone } = props;
  const options = sections.flatMap(({ items }) => items);
  const before = options.filter(({ id }) => props.chosen?.includes(id));
  const chosen = useSignal<readonly T[]>(before);
  const hasPicked = useRef(false);
  useEffect(() => {
    chosen.value = before;
  }, [props.chosen?.join()]);
  const note = chosen.value[0]?.note ?? props.note;
  const isAsking = useRef(false);

  const pick = async (option: T) => {
    if (isAsking.current) return;
    isAsking.current = true;
    try {
      const taken = choose?.(option);
      if (taken instanceof Promise) void ifSlow(taken);
      if (isRejected(await taken)) return;
    } finally {
      isAsking.current = false;
    }
    const others = chosen.value.filter(({ id }) => id !== option.id);
    const isOff = several && others.length < chosen.value.length;
    chosen.value = several ? [...others, ...(isOff ? [] : [option])] : [option];
    hasPicked.current = true;
  };
  const isAsBefore =
    chosen.value.length === before.length && chosen.value.every(({ id }) => props.chosen?.includes(id));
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
          <MyOnlyTextButton disabled={isAsBefore} onClick={() => onDone(chosen.value)}>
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
