import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import { Alert, openAlert } from './Alert';
import { Icon } from './Icon';
import styles from './radioAlert.module.css';

function RadioAlert({ content, close }: { content: string; close: (again?: boolean) => void }) {
  const again = useSignal(true);
  const buttons = [
    { text: '取消', press: () => close() },
    { text: '移除', press: () => close(again.value), main: true },
  ];
  return (
    <Alert title="提示" content={content} buttons={buttons}>
      <button
        type="button"
        class={styles.option}
        aria-pressed={again.value}
        onClick={() => {
          again.value = !again.value;
        }}
      >
        <span class={styles.box}>{again.value && <Icon icon={Check} size={12} />}</span>
        允许再次加入本场会议
      </button>
    </Alert>
  );
}

/**
 * Asks whether somebody is to be removed. Answers whether they may join again, half a second after closing, or
 * nothing when it was cancelled.
 */
export const showRadioAlert = (content: string, owner?: AbortSignal) =>
  openAlert<boolean>((close) => <RadioAlert content={content} close={close} />, owner);
