import { Video } from 'lucide';
import { useEffect, useState } from 'preact/hooks';
import { fromWire } from '../../core/dates';
import type { Page } from '../../core/navigation';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { DetailsPage } from '../../ui/pages/DetailsPage';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { HeaderTitle } from '../../ui/small/HeaderTitle';
import { Files } from './Files';
import { recordedFiles, storageTime } from './recordedMeetings';

/** The recordings of one meeting. */
export default function RecordDetailPage({ page }: { page: Page<'/RecordDetail'> }) {
  const { seqid, time, theme } = page.args;
  const [files] = useState(() => recordedFiles(seqid));
  useEffect(() => void files.reload(), [files]);
  return (
    <DetailsPage
      name={theme}
      note={`云端存储 ${storageTime(fromWire(time))}`}
      right={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
    >
      <HeaderTitle>录音文件</HeaderTitle>
      <Paged list={files} empty={<EmptyView icon={Video} text="暂无会议录制文件" />} end="">
        <Files files={files.rows.value} />
      </Paged>
    </DetailsPage>
  );
}
