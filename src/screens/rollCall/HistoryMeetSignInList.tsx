import { Download, RefreshCw, UserX } from 'lucide';
import { useCallback, useState } from 'preact/hooks';
import { formatToTime1 } from '../../core/dates';
import { navigation, type Page } from '../../core/navigation';
import { application } from '../../host/channels';
import { EmptyView } from '../../ui/lists/EmptyView';
import { InfoRow } from '../../ui/lists/InfoRow';
import { Paged } from '../../ui/lists/Paged';
import { PullToRefresh } from '../../ui/lists/PullToRefresh';
import { SectionList } from '../../ui/lists/SectionList';
import { whileBusy } from '../../ui/overlays/busy';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyIconButton, MyOnlyTextButton } from '../../ui/small/buttons';
import { MVAvatar } from '../../ui/small/MVAvatar';
import { SortButton } from '../history/SortButton';
import { keyOf, type Respondent } from './answers';
import styles from './HistoryMeetSignInList.module.css';
import { HistoryMeetSignInListViewModel } from './HistoryMeetSignInListViewModel';

function Respondents({ model }: { model: HistoryMeetSignInListViewModel }) {
  const { meeting, isLive, participants, viewers } = model;
  const row = useCallback(
    (person: Respondent) => (
      <InfoRow
        sign={<MVAvatar name={person.username ?? ''} size={44} />}
        note={person.time && formatToTime1(person.time)}
        onPressed={() => void navigation.open('/SignInDetail', { person, meeting })}
      >
        {person.username}
      </InfoRow>
    ),
    [meeting],
  );
  const section = (title: string, items: Respondent[]) => ({ title, count: `(${items.length})`, items });
  return (
    <SectionList
      sections={
        isLive.value
          ? [section('参会人', participants.value), section('观众', viewers.value)]
          : [{ items: participants.value }]
      }
      canFold
      keyOf={keyOf}
      rowHeight={60}
      row={row}
    />
  );
}

/** The people who answered a roll call. While it runs, the host can stop it here. */
export default function HistoryMeetSignInList({ page }: { page: Page<'/HistoryMeetSignInList'> }) {
  const [model] = useState(() => new HistoryMeetSignInListViewModel(page));
  const { meeting, isOfHostApp, list, people, order, isRunning, refresh } = model;
  const isEmpty = !people.value.length;
  const rows = (
    <Paged
      list={list}
      isEmpty={isEmpty}
      empty={<EmptyView icon={UserX} text={meeting ? '无人员签到' : '暂无人员签到'} />}
      end=""
    >
      <Respondents model={model} />
    </Paged>
  );
  return (
    <TitledPage
      title={`已签到(${people.value.length})`}
      back={isOfHostApp.value ? () => application.tell('signInListBack') : undefined}
      right={
        <>
          {meeting ? (
            <MyOnlyIconButton icon={Download} label="导出" disabled={isEmpty} onClick={model.exportFile} />
          ) : (
            <MyOnlyIconButton
              icon={RefreshCw}
              label="刷新"
              onClick={() => void whileBusy(refresh(), '加载中...')}
            />
          )}
          <SortButton order={order} disabled={isEmpty} />
        </>
      }
      footer={
        isRunning.value && (
          <MyOnlyTextButton class={styles.stop} data-harm onClick={model.stopSignIn}>
            停止签到
          </MyOnlyTextButton>
        )
      }
    >
      {meeting ? rows : <PullToRefresh onRefresh={refresh}>{rows}</PullToRefresh>}
    </TitledPage>
  );
}
