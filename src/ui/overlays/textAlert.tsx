import { useSignal } from '@preact/signals';
import { isRejected } from '../../core/result';
import { MyTextField, type TextFieldProps } from '../fields/MyTextField';
import { Alert, openAlert } from './Alert';
import styles from './textAlert.module.css';

interface TextQuestion extends Pick<TextFieldProps, 'hintText' | 'maxL' | 'mask'> {
  title: string;
  content?: string;
  confirm: string;
  /** The initial text of the field. */
  text?: string;
  allowEmpty?: boolean;
  isPassword?: boolean;
}

function TextAlert({ close, ...question }: TextQuestion & { close: (text?: string) => void }) {
  const { title, content, confirm, allowEmpty, isPassword, hintText, maxL, mask } = question;
  const text = useSignal(question.text ?? '');
  const isDisabled = !allowEmpty && text.value.trim() === '';
  const submit = () => isDisabled || close(text.value);
  const buttons = [
    { text: '取消', press: () => close() },
    { text: confirm, press: submit, main: true, isDisabled },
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

/** Asks for a line of text. Returns it half a second after closing, or `undefined` if the user has cancelled. */
export const showTextAlert = (question: TextQuestion, abortSignal?: AbortSignal) =>
  openAlert<string>(question, (close) => <TextAlert {...question} close={close} />, abortSignal);

/**
 * Asks for a line of text and passes it to `save`. If `save` returns `false` or a failed result, the user can correct
 * the text.
 */
export async function askForText(
  question: TextQuestion,
  save: (text: string) => Promise<unknown>,
  abortSignal?: AbortSignal,
) {
  const text = await showTextAlert(question, abortSignal);
  if (text !== undefined && isRejected(await save(text)))
    await askForText({ ...question, text }, save, abortSignal);
}
