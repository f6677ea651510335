import type { Signal } from '@preact/signals';
import { CircleMinus, CirclePlus, ClipboardX } from 'lucide';
import { useEffect, useRef, useState } from 'preact/hooks';
import { durationName } from '../../core/durations';
import { navigation, type Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { MyTextField } from '../../ui/fields/MyTextField';
import { focusOn } from '../../ui/focus/controls';
import { EmptyView } from '../../ui/lists/EmptyView';
import { TitledPage } from '../../ui/pages/TitledPage';
import { DatePickOnlyTime, showTvTimePick } from '../../ui/pickers/DatePickOnlyTime';
import { RowSection } from '../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyIconButton, MyOnlyTextButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { confirmDiscard } from '../confirmDiscard';
import { switchFor } from '../preferences/commonRows';
import styles from './CreateSignInPage.module.css';
import { CreateSignInViewModel } from './CreateSignInViewModel';

type Model = CreateSignInViewModel;

interface FieldRowsProps {
  names: string[];
  isSelected: boolean;
  onPress: (name: string) => void;
}

/** Fields of the form, which the user adds or removes by tapping them. */
const FieldRows = ({ names, isSelected, onPress }: FieldRowsProps) => (
  <>
    {names.map((name) => (
      <button
        key={name}
        type="button"
        class={styles.item}
        aria-label={`${isSelected ? '移除' : '添加'}${name}`}
        data-harm={isSelected || undefined}
        onClick={() => onPress(name)}
      >
        <Icon icon={isSelected ? CircleMinus : CirclePlus} class={isSelected ? styles.remove : styles.add} />
        <span>{name}</span>
      </button>
    ))}
  </>
);

/** A custom field while the user types its name. */
function CustomField({ text, model }: { text: Signal<string>; model: Model }) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => focusOn(row.current?.querySelector('input') as HTMLElement), []);
  const add = () => model.finishDraft(text);
  return (
    <div ref={row} class={styles.draft}>
      <MyOnlyIconButton
        class={styles.remove}
        icon={CircleMinus}
        label="移除"
        onClick={() => model.removeDraft(text)}
      />
      <MyTextField text={text} hintText="项目名称" maxL={15} isShowClear="always" onSubmit={add} />
      {text.value.trim() && <MyOnlyTextButton onClick={add}>添加</MyOnlyTextButton>}
    </div>
  );
}

function Settings({ model }: { model: Model }) {
  const { isLimited, minutes, isLive, range } = model;
  const setLimit = (selected = minutes.value) => {
    minutes.value = selected;
  };
  const chooseRange = async () => {
    const args = { isMeeting: false, memberSelected: range.value };
    range.value = (await navigation.open('/SelectMemberRangePage', args)) ?? range.value;
  };
  const limit = { title: '时长', value: durationName(minutes.value) };
  return (
    <RowSection
      title="设置"
      rows={[
        { title: '指定签到结束时长', ...switchFor(isLimited) },
        isLimited.value &&
          (isTv.value
            ? { ...limit, onPressed: async () => setLimit(await showTvTimePick(minutes.value)) }
            : { ...limit, below: () => <DatePickOnlyTime minutes={minutes.value} onChange={setLimit} /> }),
        isLive.value && { title: '参会范围选择', rightTitle: range.value, onPressed: chooseRange },
      ]}
    />
  );
}

const Form = ({ model }: { model: Model }) => (
  <>
    <RowSection
      title="签到包含的项目 (必填)"
      rows={[!model.selected.value.length && { title: '请选择添加' }]}
    >
      <FieldRows names={model.selected.value} isSelected onPress={model.removeProject} />
    </RowSection>
    <RowSection title="更多项目" rows={[!model.others.value.length && { title: '无' }]}>
      <FieldRows names={model.others.value} isSelected={false} onPress={model.addProject} />
    </RowSection>
    <RowSection>
      {model.drafts.value.map((text) => (
        <CustomField key={text} text={text} model={model} />
      ))}
      <MyOnlyTextButton class={styles.more} disabled={!model.canAdd.value} onClick={model.addDraft}>
        添加自定义项目
      </MyOnlyTextButton>
    </RowSection>
    <Settings model={model} />
  </>
);

/** Lets the host create or edit a roll call: the fields of its form, its duration and who takes part. */
export default function CreateSignInPage({ page }: { page: Page<'/SignIn'> }) {
  const [model] = useState(() => new CreateSignInViewModel(page));
  const [cancel] = useState(() => confirmDiscard(page, model.hasChanges));
  return (
    <TitledPage
      title="签到项目"
      back={false}
      left={<CancelButton onClick={cancel} />}
      right={
        <MyOnlyTextButton disabled={!model.canStart.value} onClick={model.save}>
          完成
        </MyOnlyTextButton>
      }
    >
      {model.isLoaded.value && <Form model={model} />}
      {model.failure.value && (
        <EmptyView icon={ClipboardX} text={model.failure.value} btnTitle="重新加载" onPressed={model.load} />
      )}
    </TitledPage>
  );
}
