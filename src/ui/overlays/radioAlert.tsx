import { useSignal } from '@preact/signals';
import { CheckBox } from '../small/CheckBox';
import { Alert, openAlert } from './Alert';
import styles from './radioAlert.module.css';

function RadioAlert({ content, close }: { content: string; close: (again?: boolean) => void }) {
  const again = useSignal(true);
  const buttons = [
    { text: '取消', press: () => close() },
    { text: '移除', press: () => close(again.value), main: true },
  ];
  return (
    <Alert title="提示" content={content} buttons={buttons}>
      <CheckBox
        class={styles.option}
        checked={again.value}
        onChange={(checked) => {
          again.value = checked;
        }}
      >
        允许再次加入本场会议
      </CheckBox>
    </Alert>
  );
}

/**
 * Asks whether somebody is to be removed. Answers whether they may join again, half a second after closing, or
 * nothing when it was cancelled.
 */
export const showRadioAlert = (content: string, abortSignal?: AbortSignal) =>
  openAlert<boolean>({ content }, (close) => <RadioAlert content={content} close={close} />, abortSignal);
