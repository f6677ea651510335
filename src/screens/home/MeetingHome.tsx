import { CalendarDays, CalendarPlus, History, type IconNode, LogIn, Video, X } from 'lucide';
import { useEffect, useState } from 'preact/hooks';
import { formatToNormal3 } from '../../core/dates';
import { navigation, type Page } from '../../core/navigation';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { PullToRefresh } from '../../ui/lists/PullToRefresh';
import { showPopMenu } from '../../ui/overlays/popMenu';
import { Waiting } from '../../ui/overlays/Waiting';
import { BaseScaffold } from '../../ui/pages/BaseScaffold';
import { ImageButton, MyOnlyIconButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { HomeNavigation } from './HomeNavigation';
import styles from './MeetingHome.module.css';
import { MeetingHomeViewModel } from './MeetingHomeViewModel';
import { OrderMeetDateSection, RunningMeetings } from './MeetingRows';
import { startHome } from './startHome';

interface Props {
  page: Page<'/bottomTabbar'>;
  showDrawer: () => void;
}

const gotoCreatOrderMeeting = () => void navigation.open('/CreatOrderMeeting');

const ACTIONS: { title: string; icon: IconNode; run: () => void }[] = [
  { title: '加入会议', icon: LogIn, run: () => void navigation.open('/EnterMeeting') },
  { title: '快速会议', icon: Video, run: () => void navigation.open('/CreateMeeting') },
  { title: '预定会议', icon: CalendarPlus, run: gotoCreatOrderMeeting },
  { title: '历史会议', icon: History, run: () => void navigation.open('/HistoryHome') },
];

const showAddMenu = (button: Element) =>
  void showPopMenu(
    button,
    ACTIONS.map(({ icon, ...action }) => ({ ...action, rightIcon: icon })),
  );

const PromptWidget = ({ close }: { close: () => void }) => (
  <p class={styles.prompt}>
    辨认信息真伪，拒绝不明收费、交易等，谨防上当受骗！
    <MyOnlyIconButton icon={X} size={16} label="关闭提示" onClick={close} />
  </p>
);

const Tiles = () => (
  <div class={styles.tiles}>
    {ACTIONS.map(({ title, icon, run }) => (
      <ImageButton
        key={title}
        class={styles.tile}
        image={
          <span class={styles.box}>
            <Icon icon={icon} size={24} />
          </span>
        }
        text={title}
        onClick={run}
      />
    ))}
  </div>
);

function Meetings({ model }: { model: MeetingHomeViewModel }) {
  const running = model.runningMeetingList.value;
  const days = model.orderDateList.value;
  if (!running) return <Waiting />;
  return (
    <Paged
      list={model.orders}
      isEmpty={!running.length && !days.length}
      empty={
        <EmptyView
          icon={CalendarDays}
          text="暂无会议安排"
          btnTitle="去预定"
          onPressed={gotoCreatOrderMeeting}
        />
      }
    >
      {running.length > 0 && <RunningMeetings meetings={running} join={model.join} />}
      {days.map((day) => (
        <OrderMeetDateSection key={formatToNormal3(day.date)} day={day} />
      ))}
    </Paged>
  );
}

/** The home page: buttons for joining and creating meetings, and the lists of running and scheduled meetings. */
export function MeetingHome({ page, showDrawer }: Props) {
  const [model] = useState(() => new MeetingHomeViewModel(page.signal));
  useEffect(() => {
    if (startHome(page.signal)) model.startReloading();
  }, [model, page]);
  return (
    <BaseScaffold>
      <div class={styles.page}>
        <header>
          <HomeNavigation showDrawer={showDrawer} showAddMenu={showAddMenu} />
          {model.isShowPrompt.value && <PromptWidget close={model.closePrompt} />}
        </header>
        <main class={styles.main}>
          <Tiles />
          <div class={styles.list}>
            <PullToRefresh onRefresh={model.reload}>
              <Meetings model={model} />
            </PullToRefresh>
          </div>
        </main>
      </div>
    </BaseScaffold>
  );
}
