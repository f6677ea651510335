import type { Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { MyOnlyTextButton, MyTextButton } from '../../../ui/small/buttons';
import { useOpenWhile } from '../inMeeting';
import styles from './SelectedContactPage.module.css';

/** The selected contacts. Swiping a row shows a button that removes it. */
export default function SelectedContactPage({ page }: { page: Page<'/selectedContact'> }) {
  const { model } = page.args;
  const chosen = model.selectedList.value;
  useOpenWhile(page, chosen.length > 0);
  return (
    <Panel
      page={page}
      title={`已选${chosen.length}个`}
      leading={<MyOnlyTextButton onClick={model.clear}>取消全选</MyOnlyTextButton>}
      actions={
        <MyOnlyTextButton data-autofocus onClick={() => page.close()}>
          完成
        </MyOnlyTextButton>
      }
    >
      {chosen.map((contact) => (
        <div key={contact} class={styles.row}>
          <span class={styles.name}>{contact.name}</span>
          <MyTextButton
            class={styles.delete}
            aria-label={`删除 ${contact.name}`}
            onClick={() => model.changeSelectModel(contact)}
          >
            删除
          </MyTextButton>
        </div>
      ))}
    </Panel>
  );
}
