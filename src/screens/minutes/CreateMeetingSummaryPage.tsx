import { useSignal } from '@preact/signals';
import { ChevronDown, ChevronRight } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { TitledPage } from '../../ui/pages/TitledPage';
import { Facts } from '../../ui/rows/Facts';
import { RowSection } from '../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import styles from './CreateMeetingSummaryPage.module.css';
import { CreateMeetingSummaryViewModel, MAX_LENGTH } from './CreateMeetingSummaryViewModel';
import { MissingRecord } from './MissingRecord';
import text from './minutesText.module.css';
import { RichText } from './RichText';
import { factsOf, SummaryHead } from './SummaryHead';
import { SummaryToolbar } from './SummaryToolbar';

type Model = CreateMeetingSummaryViewModel;

function Collapsible({ title, children }: { title: string; children: ComponentChildren }) {
  const isOpen = useSignal(false);
  const toggle = () => {
    isOpen.value = !isOpen.value;
  };
  return (
    <div>
      <button type="button" class={styles.fold} aria-expanded={isOpen.value} onClick={toggle}>
        {title}
        <Icon icon={isOpen.value ? ChevronDown : ChevronRight} />
      </button>
      {isOpen.value && children}
    </div>
  );
}

const Header = ({ model, page }: { model: Model; page: Page<'/CreateMeetingSummary'> }) => (
  <>
    <SummaryHead publisher={model.publisher.value} number={model.number.value} />
    <RowSection>
      <Collapsible title="选项">
        <RowSection
          rows={[
            { title: '发布人', text: model.publisher, hintText: '未填' },
            { title: '文号', text: model.number, hintText: '未填', inputType: 'numeric' },
          ]}
        />
      </Collapsible>
      <Collapsible title="会议信息">
        <Facts facts={factsOf(page.args)} />
      </Collapsible>
    </RowSection>
  </>
);

/** The text, and below it the number of characters and the toolbar. */
function Editor({ model, abortSignal }: { model: Model; abortSignal: AbortSignal }) {
  const element = useRef<HTMLDivElement>(null);
  const editor = useSignal<RichText | undefined>(undefined);
  const updateModel = () => editor.value && model.changeContent(editor.value.html, editor.value.text);
  useLayoutEffect(() => {
    const textbox = element.current as HTMLElement;
    editor.value = new RichText(textbox, '会议纪要内容', model.content.value, MAX_LENGTH, abortSignal);
    updateModel();
  }, []);
  const updateFocus = ({ currentTarget, relatedTarget, type }: FocusEvent) => {
    model.isEditing.value =
      type === 'focusin' || (currentTarget as Element).contains(relatedTarget as Element | null);
  };
  return (
    <div class={styles.editor} data-uncropped onFocusIn={updateFocus} onFocusOut={updateFocus}>
      <div
        ref={element}
        class={`${text.text} ${styles.text}`}
        data-zoomed
        data-hint={
          model.plainText.value || /<li/.test(model.content.value) ? undefined : '请输入会议纪要内容'
        }
        onInput={updateModel}
      />
      <div class={styles.below}>
        <p class={styles.count}>
          {model.plainText.value.length}/{MAX_LENGTH}字
        </p>
        {model.isEditing.value && editor.value && <SummaryToolbar editor={editor.value} />}
      </div>
    </div>
  );
}

function MinutesEditor({ page }: { page: Page<'/CreateMeetingSummary'> }) {
  const [model] = useState(() => new CreateMeetingSummaryViewModel(page));
  return (
    <TitledPage
      class={styles.page}
      back={false}
      left={<CancelButton onClick={model.cancel} />}
      right={
        <MyOnlyTextButton disabled={!model.canPublish.value} onClick={model.publish}>
          发布
        </MyOnlyTextButton>
      }
    >
      {model.isOpen.value && (
        <>
          {/* Hidden while the user writes, to leave room for the keyboard, but not on a TV, where the focus must find it again. */}
          {(isTv.value || !model.isEditing.value) && <Header model={model} page={page} />}
          <Editor model={model} abortSignal={page.signal} />
        </>
      )}
    </TitledPage>
  );
}

/** Lets the user write and publish the minutes of a meeting. */
export default function CreateMeetingSummaryPage({ page }: { page: Page<'/CreateMeetingSummary'> }) {
  // without its `seqid`, the minutes of a meeting can't be published
  return page.args?.detailModel?.seqid ? <MinutesEditor page={page} /> : <MissingRecord page={page} />;
}
