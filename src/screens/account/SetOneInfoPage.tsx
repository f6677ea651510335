import { useSignal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { MyTextField } from '../../ui/fields/MyTextField';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import styles from './SetOneInfoPage.module.css';

/** Edits one line of text. Closing the page always returns the text, because there is no cancel button. */
export default function SetOneInfoPage({ page }: { page: Page<'/SetOneInfo'> }) {
  const { title, defaultStr, ...field } = page.args;
  const text = useSignal(defaultStr);
  const done = () => page.close(text.value);
  page.onBack = () => {
    done();
    return true;
  };
  return (
    <TitledPage title={title}>
      <RowSection>
        <MyTextField
          {...field}
          class={styles.field}
          text={text}
          isShowClear="always"
          autoFocus
          onSubmit={done}
        />
      </RowSection>
    </TitledPage>
  );
}
