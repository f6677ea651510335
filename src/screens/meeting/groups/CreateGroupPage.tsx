import type { Signal } from '@preact/signals';
import { Minus, Plus } from 'lucide';
import { useState } from 'preact/hooks';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyIconButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import type { SetSelectShowType } from '../../preferences/choices';
import { choiceRow } from '../../preferences/commonRows';
import { inMeeting, useOpenWhile } from '../inMeeting';
import styles from './CreateGroupPage.module.css';
import { CreateGroupViewModel } from './CreateGroupViewModel';

const choice = (title: string, showType: SetSelectShowType, value: Signal<number>) =>
  choiceRow(
    title,
    showType,
    () => value.value,
    (id) => {
      value.value = Number(id);
    },
  );

/** Creates breakout groups. */
export default inMeeting<'/CreateGroup'>(({ page, meeting }) => {
  const [model] = useState(() => new CreateGroupViewModel(page, meeting));
  const { groupNum, allotType, createType, personNum } = model;
  useOpenWhile(page, meeting.selfMember.isHost);
  return (
    <Panel
      page={page}
      title="会议分组"
      showDivider={false}
      leading={<CancelButton onClick={() => page.close()} />}
      actions={<MyOnlyTextButton onClick={model.clickCreate}>创建</MyOnlyTextButton>}
    >
      <RowSection title="创建讨论组个数" note={`每组${personNum.value}人`}>
        <div class={styles.count}>
          <MyTextField text={groupNum} hintText="1-50" label="讨论组个数" mask="99" />
          <div class={styles.stepper}>
            <MyOnlyIconButton icon={Minus} size={18} label="减少" onClick={() => model.step(-1)} />
            <MyOnlyIconButton icon={Plus} size={18} label="增加" onClick={() => model.step(1)} />
          </div>
        </div>
      </RowSection>
      <RowSection
        title="分组设置"
        rows={[choice('分配方式', 'groupAllot', allotType), choice('创建', 'groupCreate', createType)]}
      />
    </Panel>
  );
});
