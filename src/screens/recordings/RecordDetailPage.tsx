import { FileVideoCamera, Video } from 'lucide';
import { useEffect, useState } from 'preact/hooks';
import { fromWire } from '../../core/dates';
import { navigation, type Page } from '../../core/navigation';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { HeaderTitle } from '../../ui/small/HeaderTitle';
import { Icon } from '../../ui/small/Icon';
import { AudioCell } from './AudioCell';
import styles from './RecordDetailPage.module.css';
import { recordedFiles, storageTime } from './recordedMeetings';

const VideoCell = ({ path }: { path: string }) => (
  <button type="button" class={styles.file} onClick={() => void navigation.open('/VideoPage', path)}>
    <Icon icon={FileVideoCamera} />
    <span class={styles.kind}>视频</span>
    <span class={styles.open}>打开</span>
  </button>
);

const CELLS = { audio: AudioCell, video: VideoCell };

/** What was recorded of one meeting. */
export default function RecordDetailPage({ page }: { page: Page<'/RecordDetail'> }) {
  const { seqid, time, theme } = page.args;
  const [files] = useState(() => recordedFiles(seqid));
  useEffect(() => void files.reload(), [files]);
  return (
    <TitledPage title="详情" right={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}>
      <h2 class={styles.theme}>{theme}</h2>
      <p class={styles.storage}>云端存储 {storageTime(fromWire(time))}</p>
      <HeaderTitle>录音文件</HeaderTitle>
      <Paged list={files} empty={<EmptyView icon={Video} text="暂无会议录制文件" />} end="">
        <div class={styles.files}>
          {files.rows.value.map(({ kind, path }) => {
            const Cell = CELLS[kind];
            return <Cell key={path} path={path} />;
          })}
        </div>
      </Paged>
    </TitledPage>
  );
}
