import { ClipboardList } from 'lucide';
import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { returnToHostApp } from '../../host/pushPadPage';
import { EmptyView } from '../../ui/lists/EmptyView';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyTextButton } from '../../ui/small/buttons';

/** The list of surveys. It is always empty, because the service has no surveys yet. */
export default function SurveyListPage({ page }: { page: Page<'/SurveyList'> }) {
  const { showType, type } = page.args ?? {};
  const title = type === 'exam' ? '考试' : '问卷调查';
  useState(() => String(showType).endsWith('inMeeting') && returnToHostApp(page));
  return (
    <TitledPage
      title={title}
      back={false}
      left={<MyOnlyTextButton onClick={navigation.back}>关闭</MyOnlyTextButton>}
    >
      <EmptyView icon={ClipboardList} text={`暂无${title}`} />
    </TitledPage>
  );
}
