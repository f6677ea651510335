import { useEffect } from 'preact/hooks';
import type { HttpErrorModel } from '../../api/failures';
import {
  areDefaultsKnown,
  defaultOf,
  joinMeetMute,
  joinMeetOpenVideo,
  joinPromptOn,
  saveDefault,
  updateSetModels,
} from '../../api/meetingDefaults';
import type { MeetSetUiModel } from '../../api/records/configuration';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { showNotice } from '../../ui/overlays/notice';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { showFailure } from '../request';
import type { InstantMeeting } from '../schedule/instant/InstantMeeting';
import { choiceRow, passwordRows, switchFor, WAITING_ROOM } from './commonRows';
import { localRows } from './localRows';

const showFailed = () => void showNotice('操作失败', 'fail');

async function save(
  model: MeetSetUiModel,
  value: string,
  showError: (error: HttpErrorModel) => void = showFailed,
) {
  const outcome = await saveDefault(model, value);
  if (!outcome.ok) showError(outcome.error);
  return outcome;
}

const muteRow = () =>
  choiceRow(
    '成员入会静音',
    'muteType',
    () => defaultOf(joinMeetMute()),
    (id) => save(joinMeetMute(), id, showFailure),
  );

const videoRow = () => ({
  title: '入会时视频开启',
  switchOn: defaultOf(joinMeetOpenVideo()) === '1',
  switchChange: (on: boolean) => save(joinMeetOpenVideo(), on ? '1' : '0'),
});

/** Changes the default for new meetings and the setting of this device. */
const promptRow = () => ({
  title: '成员进入时播放提示音',
  switchOn: defaultOf(joinPromptOn()) === '1',
  switchChange: async (on: boolean) => {
    const outcome = await save(joinPromptOn(), on ? '1' : '0');
    if (outcome.ok) userDefault.joinMeetPrompt.value = on;
    return outcome;
  },
});

const Defaults = () => (
  <>
    <RowSection title="音频" rows={[muteRow()]} />
    <RowSection title="视频" rows={[videoRow(), localRows.preview()]} />
    <RowSection title="通用" rows={[localRows.showName(), localRows.showNoVideo(), localRows.showTime()]} />
  </>
);

const ForOneMeeting = ({ meeting }: { meeting: InstantMeeting }) => (
  <>
    <RowSection
      title="安全"
      rows={[
        {
          title: '随机会议号码',
          subTitle: '开启后，会议号码由系统自动生成',
          switchOn: userDefault.createMeetRandom.value,
          switchChange: (on) => userDefault.createMeetRandom.save(on),
        },
        ...passwordRows('会议密码', '只有正确输入密码可以加入会议', meeting.password),
        ...(userDefault.createMeetType.value
          ? passwordRows('直播会议密码', '只有正确输入密码可以加入研讨会', meeting.livePassword)
          : []),
        { title: WAITING_ROOM[0], subTitle: WAITING_ROOM[1], ...switchFor(meeting.waitingRoom) },
      ]}
    />
    <RowSection title="入会选项" rows={[muteRow(), videoRow(), promptRow()]} />
  </>
);

/** Tells the user if the page doesn't show their own defaults, because those were never loaded. */
async function loadDefaults({ signal }: Pick<Page, 'signal'>) {
  await updateSetModels();
  if (!areDefaultsKnown() && !signal.aborted) void showNotice('暂时无法获取会议设置', 'fail');
}

/** The default settings for all meetings, or the settings of one instant meeting. */
export default function CreateMeetingSetPage({ page }: { page: Page<'/CreateMeetingSet'> }) {
  const { meeting } = page.args ?? {};
  useEffect(() => {
    if (!meeting) void loadDefaults(page);
  }, [meeting, page]);
  return (
    <TitledPage
      title="会议设置"
      back={false}
      right={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
    >
      {meeting ? <ForOneMeeting meeting={meeting} /> : <Defaults />}
    </TitledPage>
  );
}
