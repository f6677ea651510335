import { useSignal } from '@preact/signals';
import { CheckBox } from '../small/CheckBox';
import { Alert, openAlert } from './Alert';
import styles from './radioAlert.module.css';

function RadioAlert({ content, close }: { content: string; close: (mayRejoin?: boolean) => void }) {
  const mayRejoin = useSignal(true);
  const buttons = [
    { text: '取消', press: () => close() },
    { text: '移除', press: () => close(mayRejoin.value), main: true },
  ];
  return (
    <Alert title="提示" content={content} buttons={buttons}>
      <CheckBox
        class={styles.option}
        checked={mayRejoin.value}
        onChange={(checked) => {
          mayRejoin.value = checked;
        }}
      >
        允许再次加入本场会议
      </CheckBox>
    </Alert>
  );
}

/**
 * Asks whether to remove a member from the meeting. Returns whether the member may join again, half a second after
 * closing, or `undefined` if the user has cancelled.
 */
export const showRadioAlert = (content: string, abortSignal?: AbortSignal) =>
  openAlert<boolean>({ content }, (close) => <RadioAlert content={content} close={close} />, abortSignal);
