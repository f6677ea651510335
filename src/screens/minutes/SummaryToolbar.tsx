import {
  Bold,
  Heading1,
  Heading2,
  Heading3,
  Italic,
  List,
  ListOrdered,
  Strikethrough,
  Underline,
} from 'lucide';
import { Icon, type IconNode } from '../../ui/small/Icon';
import type { RichText, Toggle } from './RichText';
import styles from './SummaryToolbar.module.css';

const STYLES: [Toggle, string, IconNode][] = [
  ['underline', '下划线', Underline],
  ['strikeThrough', '删除线', Strikethrough],
  ['bold', '粗体', Bold],
  ['italic', '斜体', Italic],
];
const LISTS: [Toggle, string, IconNode][] = [
  ['insertUnorderedList', '项目符号', List],
  ['insertOrderedList', '编号', ListOrdered],
];
const SIZES: [string, string, IconNode][] = [
  ['7', '大标题', Heading1],
  ['6', '中标题', Heading2],
  ['5', '小标题', Heading3],
];

interface GroupProps<Value> {
  buttons: [Value, string, IconNode][];
  isOn: (value: Value) => boolean;
  press: (value: Value) => void;
}

const Group = <Value extends string>({ buttons, isOn, press }: GroupProps<Value>) => (
  <>
    {buttons.map(([value, label, icon]) => (
      <button
        key={value}
        type="button"
        class={styles.button}
        aria-label={label}
        aria-pressed={isOn(value)}
        onClick={() => press(value)}
      >
        <Icon icon={icon} />
      </button>
    ))}
  </>
);

/** Shows and changes the format at the caret. */
export function SummaryToolbar({ editor }: { editor: RichText }) {
  const { toggles, size } = editor.format.value;
  const toggled = { isOn: (command: Toggle) => toggles.includes(command), press: editor.toggle };
  return (
    // otherwise a tap on a button would take the focus from the text
    <div class={styles.bar} role="toolbar" aria-label="格式" onMouseDown={(event) => event.preventDefault()}>
      <Group buttons={STYLES} {...toggled} />
      <i class={styles.line} />
      <Group buttons={LISTS} {...toggled} />
      <i class={styles.line} />
      <Group buttons={SIZES} isOn={(one) => one === size} press={editor.setSize} />
    </div>
  );
}
