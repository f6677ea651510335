import { useSignal } from '@preact/signals';
import { isRejected } from '../../core/result';
import { MyTextField, type TextFieldProps } from '../fields/MyTextField';
import { Alert, openAlert } from './Alert';
import styles from './textAlert.module.css';

interface TextQuestion extends Pick<TextFieldProps, 'hintText' | 'maxL' | 'mask'> {
  title: string;
  content?: string;
  confirm: string;
  /** What the field holds at first. */
  text?: string;
  allowEmpty?: boolean;
  isPassword?: boolean;
}

function TextAlert({ close, ...question }: TextQuestion & { close: (text?: string) => void }) {
  const { title, content, confirm, allowEmpty, isPassword, hintText, maxL, mask } = question;
  const text = useSignal(question.text ?? '');
  const idle = !allowEmpty && text.value.trim() === '';
  const submit = () => idle || close(text.value);
  const buttons = [
    { text: '取消', press: () => close() },
    { text: confirm, press: submit, main: true, idle },
  ];
  return (
    <Alert title={title} content={content} buttons={buttons}>
      <MyTextField
        class={styles.field}
        text={text}
        hintText={hintText}
        maxL={maxL}
        mask={mask}
        isPassword={isPassword && 'shownAtFirst'}
        isShowClear
        autoFocus
        onSubmit={submit}
      />
    </Alert>
  );
}

/** Asks for a line of text. Answers it half a second after closing, or nothing when it was cancelled. */
export const showTextAlert = (question: TextQuestion, abortSignal?: AbortSignal) =>
  openAlert<string>(question, (close) => <TextAlert {...question} close={close} />, abortSignal);

/** Asks for it and hands it over; what `take` refuses, by `false` or a failed result, can be mended. */
export async function askForText(
  question: TextQuestion,
  take: (text: string) => Promise<unknown>,
  abortSignal?: AbortSignal,
) {
  const text = await showTextAlert(question, abortSignal);
  if (text !== undefined && isRejected(await take(text)))
    await askForText({ ...question, text }, take, abortSignal);
}
