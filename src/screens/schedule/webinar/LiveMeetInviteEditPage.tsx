import { useSignal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../../core/navigation';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { CheckBox } from '../../../ui/small/CheckBox';
import { confirmDiscard } from '../../confirmDiscard';
import { countText, FIELDS, introductionOf, selectedCount, withCount } from './liveOptions';
import styles from './webinar.module.css';

/** Edits the options of a webinar. Only 完成 returns the changes. */
export default function LiveMeetInviteEditPage({ page }: { page: Page<'/LiveMeetInviteEdit'> }) {
  const options = useSignal(page.args);
  const introduction = useSignal(introductionOf(page.args));
  const { needFillIn } = options.value;

  const toggleField = (letter: string) => {
    const isOn = (one: string) => needFillIn.includes(one) !== (one === letter);
    const letters = FIELDS.map(([one]) => one).filter(isOn);
    options.value = { ...options.value, needFillIn: letters.join('') };
  };
  const chooseCount = async () => {
    const chosen = await navigation.open('/SelectLiveInviteInfo', selectedCount(options.value));
    if (chosen) options.value = withCount(options.value, chosen);
  };
  const content = () => JSON.stringify([options.value, introduction.value]);
  const [initialContent] = useState(content);
  const [cancel] = useState(() => confirmDiscard(page, () => content() !== initialContent));
  const done = () => page.close({ ...options.value, introduction: introduction.value });
  return (
    <TitledPage
      title="编辑直播选项"
      back={false}
      left={<CancelButton onClick={cancel} />}
      right={<MyOnlyTextButton onClick={done}>完成</MyOnlyTextButton>}
    >
      <RowSection title="入会需填">
        {FIELDS.map(([letter, title]) => (
          <CheckBox
            key={letter}
            class={styles.field}
            checked={needFillIn.includes(letter)}
            onChange={() => toggleField(letter)}
          >
            {title}
          </CheckBox>
        ))}
      </RowSection>
      <RowSection
        title="高级选项"
        rows={[{ title: '显示人数', rightTitle: countText(options.value), onPressed: chooseCount }]}
      />
      <RowSection title="直播简介">
        <MyTextField
          class={styles.box}
          text={introduction}
          label="直播简介"
          hintText="请输入（0-500字）"
          maxL={500}
          maxLines={9}
          isShowCount
        />
      </RowSection>
    </TitledPage>
  );
}
