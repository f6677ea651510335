import { computed, useSignal } from '@preact/signals';
import { Download, Toolbox } from 'lucide';
import { useEffect, useRef } from 'preact/hooks';
import { whileTrue } from '../../../core/abortSignals';
import { navigation } from '../../../core/navigation';
import { isLandscape, isPad } from '../../../core/screen';
import { Draggable } from '../../../ui/moving/Draggable';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import type { Artboard } from './Artboard';
import { drawingTools } from './choices';
import styles from './ShareToolWidget.module.css';
import { Item, useToolPanels } from './toolPanels';

/** The position of the toolbar at first and after a rotation. It is above the toolbar of the room. */
const defaultPosition = () => ({ x: 0, y: !isLandscape.value ? 0.52 : isPad.value ? 0.4 : 0.75 });

/** The toolbar of a whiteboard: a movable button that expands to a bar. */
export function ShareToolWidget({ board }: { board: Artboard }) {
  const position = useSignal(defaultPosition());
  const isExpanded = useSignal(false);
  /** The label of the open panel. */
  const opened = useSignal<string | undefined>(undefined);
  /** The button that opened the panel. It gets the focus back. */
  const opener = useRef<HTMLElement>(undefined);
  const close = () => {
    if (opened.value) opener.current?.focus();
    opened.value = undefined;
  };
  const toggle = () => {
    isExpanded.value = !isExpanded.value;
    opened.value = undefined;
  };

  useEffect(() => {
    position.value = defaultPosition();
  }, [isLandscape.value]);
  useEffect(() => {
    const isOpen = computed(() => opened.value !== undefined);
    const stepBack = () => {
      close();
      return true;
    };
    return whileTrue(isOpen, (meanwhile) => navigation.onBack(stepBack, meanwhile));
  }, []);

  const panels = useToolPanels(board, close);
  const at = panels.findIndex(({ label }) => label === opened.value);
  const panel = panels[at];
  const isPanelAbove = position.value.y > 0.5;
  const toolbox = (
    <MyOnlyIconButton
      icon={Toolbox}
      label="工具箱"
      class={styles.toolbox}
      aria-expanded={isExpanded.value}
      data-autofocus
      onClick={toggle}
    />
  );
  if (!isExpanded.value) return <Draggable position={position}>{toolbox}</Draggable>;
  return (
    <Draggable position={position} isFixed>
      <div class={`${styles.bar} ${isPanelAbove ? styles.above : ''}`} role="toolbar" aria-label="批注工具">
        {toolbox}
        <Item
          {...drawingTools.select}
          isOn={board.toolType.value === 'select'}
          onClick={() => {
            close();
            if (board.toolType.value !== 'select') board.pick('select');
          }}
        />
        {panels.map(({ icon, label, isOn }) => (
          <MyOnlyIconButton
            key={label}
            icon={icon}
            label={label}
            class={`${styles.item} ${isOn ? styles.chosen : ''}`}
            aria-expanded={label === opened.value}
            onClick={({ currentTarget }) => {
              opener.current = currentTarget;
              opened.value = label === opened.value ? undefined : label;
            }}
          />
        ))}
        <Item
          icon={Download}
          label="保存"
          onClick={() => {
            close();
            board.pick('save');
          }}
        />
        {panel && (
          <section
            class={styles.panel}
            aria-label={panel.label}
            style={{
              '--button': (at + 2.5) / (panels.length + 3),
              '--width': panel.width,
              '--room': isPanelAbove ? position.value.y : 1 - position.value.y,
            }}
          >
            {panel.content}
          </section>
        )}
      </div>
    </Draggable>
  );
}
