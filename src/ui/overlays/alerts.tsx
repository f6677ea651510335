import { Alert, openAlert } from './Alert';

export interface Question {
  title?: string;
  content?: string;
  confirm: string;
  /** Without it, there is only the confirm button. */
  cancel?: string;
  /** Red by default. */
  confirmColor?: string;
  cancelColor?: string;
}

/**
 * Asks a question. Returns true for the confirm button and false for the cancel button, half a second after closing.
 * Returns `undefined` if the alert was closed by Escape or by `abortSignal`.
 */
export function showAlert(question: Question, abortSignal?: AbortSignal): Promise<boolean | undefined> {
  const { title, content, confirm, cancel, confirmColor, cancelColor } = question;
  return openAlert<boolean>(
    question,
    (close) => {
      const buttons = [{ text: confirm, press: () => close(true), main: true, color: confirmColor }];
      if (cancel)
        buttons.unshift({ text: cancel, press: () => close(false), main: false, color: cancelColor });
      return <Alert title={title} content={content} buttons={buttons} />;
    },
    abortSignal,
  );
}
