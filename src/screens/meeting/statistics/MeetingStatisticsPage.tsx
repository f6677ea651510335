import { ChevronDown } from 'lucide';
import { useState } from 'preact/hooks';
import { AppConfig } from '../../../core/AppConfig';
import { currentNetType } from '../../../core/network';
import type { Stream } from '../../../meeting/Quality';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { inMeeting } from '../inMeeting';
import styles from './MeetingStatisticsPage.module.css';
import { MeetingStatisticsViewModel } from './MeetingStatisticsViewModel';
import { formatBytesForAndroid } from './sizes';

const TABS = ['全体', '音频', '视频', '共享'];
const NETWORKS = { MOBILE: '数据网络', WIFI: 'Wi-Fi', NONE: '无网络', OTHER: '-' };

interface UsageProps {
  title: string;
  text: string;
  /** From 0 to 1. */
  fraction: number;
}

const Usage = ({ title, text, fraction }: UsageProps) => (
  <section class={styles.usage}>
    <h2>{title}</h2>
    <p>
      {AppConfig.title}
      <span class={styles.value}>{text}</span>
    </p>
    <div class={styles.bar} aria-hidden="true">
      <div style={{ width: `${fraction * 100}%` }} />
    </div>
  </section>
);

interface Props {
  model: MeetingStatisticsViewModel;
}

function Overview({ model }: Props) {
  const { meeting_avg_usage: cpu = '-', memoryInUseByApp = 0, allMemory = 0 } = model.usage.value;
  const memory = [memoryInUseByApp, allMemory].map(formatBytesForAndroid).join('/');
  return (
    <>
      <Usage title="CPU" text={cpu} fraction={Number.parseFloat(cpu) / 100 || 0} />
      <Usage title="内存" text={memory} fraction={memoryInUseByApp / allMemory || 0} />
      <RowSection
        rows={[
          { title: '网络类型', rightTitle: NETWORKS[currentNetType.value] },
          { title: '连接方式', rightTitle: '云服务' },
          { title: '版本', rightTitle: AppConfig.version },
        ]}
      />
    </>
  );
}

function StreamFigures({ model, title, stream }: Props & { title: string; stream: Stream }) {
  const { bitrate, latency, jitter, max_loss, resolution, frame_rate } = model.figures(stream);
  const isVideo = !stream.startsWith('audio');
  return (
    <RowSection
      title={title}
      rows={[
        { title: '位率', rightTitle: bitrate },
        { title: '延迟', rightTitle: latency },
        { title: '抖动', rightTitle: jitter },
        { title: '最大丢失', rightTitle: max_loss },
        isVideo && { title: '分辨率', rightTitle: resolution },
        isVideo && { title: '帧率', rightTitle: frame_rate },
      ]}
    />
  );
}

/** The quality of audio, video and share, and the application's use of CPU and memory. */
export default inMeeting<'/MeetingStatisticsContent'>(({ page, meeting }) => {
  const [model] = useState(() => new MeetingStatisticsViewModel(meeting.quality, page.signal));
  const { kind } = model;
  return (
    <Panel
      page={page}
      title="统计信息"
      showDivider={false}
      leading={<MyOnlyIconButton icon={ChevronDown} size={24} label="关闭" onClick={() => page.close()} />}
    >
      <SegmentBar items={TABS} selectedIndex={model.selected.value} onSelect={model.changeSwitchIndex} />
      {kind ? (
        <div key={kind}>
          <StreamFigures model={model} title="接收" stream={`${kind}_input`} />
          <StreamFigures model={model} title="发送" stream={`${kind}_output`} />
        </div>
      ) : (
        <Overview model={model} />
      )}
    </Panel>
  );
});
