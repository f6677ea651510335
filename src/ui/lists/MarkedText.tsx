import styles from './MarkedText.module.css';

/** A text with the first match of a search in red. */
export function MarkedText({ text, mark }: { text: string; mark: string }) {
  const at = mark ? text.indexOf(mark) : -1;
  if (at < 0) return <>{text}</>;
  return (
    <>
      {text.slice(0, at)}
      <mark class={styles.mark}>{mark}</mark>
      {text.slice(at + mark.length)}
    </>
  );
}
