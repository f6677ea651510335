import styles from './MarkedText.module.css';

interface Props {
  text: string;
  mark: string;
  /** Marks each character that occurs in `mark`, instead of the first match of the whole text. */
  each?: boolean;
}

/** A text with the match of a search in red. */
export function MarkedText({ text, mark, each }: Props) {
  const first = mark ? text.indexOf(mark) : -1;
  const matched = [text.slice(0, first), mark, text.slice(first + mark.length)];
  const parts = each && mark ? [...text] : first < 0 ? [text] : matched;
  return (
    <>
      {parts.map((part, at) =>
        (each ? mark.includes(part) : at === 1) ? (
          <mark key={at} class={styles.mark}>
            {part}
          </mark>
        ) : (
          part
        ),
      )}
    </>
  );
}
