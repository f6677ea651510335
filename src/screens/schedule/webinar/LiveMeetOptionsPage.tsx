import { navigation, type Page } from '../../../core/navigation';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { countText, FIELDS, introductionOf } from './liveOptions';
import styles from './webinar.module.css';

/** Shows the options of a new webinar. */
export default function LiveMeetOptionsPage({ page }: { page: Page<'/LiveMeetOptions'> }) {
  const options = page.args.value;
  const edit = async () => {
    const edited = await navigation.open('/LiveMeetInviteEdit', options);
    if (edited) page.args.value = edited;
  };
  const fields = FIELDS.filter(([letter]) => options.needFillIn.includes(letter));
  return (
    <TitledPage
      title="直播选项"
      back={false}
      left={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
      right={<MyOnlyTextButton onClick={edit}>编辑</MyOnlyTextButton>}
    >
      {fields.length > 0 && <RowSection title="入会需填" rows={fields.map(([, title]) => ({ title }))} />}
      <RowSection title="高级选项" rows={[{ title: countText(options) }]} />
      <RowSection title="直播简介">
        <p class={styles.introduction}>{introductionOf(options) || '暂无'}</p>
      </RowSection>
    </TitledPage>
  );
}
