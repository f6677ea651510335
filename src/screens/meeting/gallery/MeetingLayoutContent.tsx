import { Circle, CircleCheck } from 'lucide';
import { useState } from 'preact/hooks';
import type { Page } from '../../../core/navigation';
import { isPhone } from '../../../core/screen';
import { application } from '../../../host/channels';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { showNotice } from '../../../ui/overlays/notice';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { HeaderTitle } from '../../../ui/small/HeaderTitle';
import { Icon } from '../../../ui/small/Icon';
import { switchFor } from '../../preferences/commonRows';
import { fromHost, toHost } from './galleryLayout';
import styles from './MeetingLayoutContent.module.css';
import { MeetingLayoutViewModel } from './MeetingLayoutViewModel';

const LAYOUTS = [
  { value: 4, title: '四分屏' },
  { value: 6, title: '六分屏' },
  { value: 9, title: '九分屏' },
];

function createViewModel(page: Page<'/MeetingLayout'>) {
  const viewModel = new MeetingLayoutViewModel();
  viewModel.initData(page.args ?? {});
  const initMeetingLayout = (given: unknown) => viewModel.initData(fromHost(given));
  methodChannelManager.handle({ initMeetingLayout }, page.signal);
  return viewModel;
}

/** Chooses the layout of the gallery. On a phone the host app applies it, on pad and TV the room does. */
export default function MeetingLayoutContent({ page }: { page: Page<'/MeetingLayout'> }) {
  const [viewModel] = useState(() => createViewModel(page));
  const { tiles, polling, pollTime } = viewModel;
  const clickedCommit = () => {
    if (!viewModel.isValid) void showNotice('设置分屏失败, 请确定巡检时长是否在10-100之间');
    else if (isPhone.value) application.tell('changeMeetingLayout', toHost(viewModel.result));
    else page.close(viewModel.result);
  };
  return (
    <Panel
      page={page}
      title="会议布局"
      leading={<CancelButton onClick={() => page.close()} />}
      actions={<MyOnlyTextButton onClick={clickedCommit}>确定</MyOnlyTextButton>}
    >
      <HeaderTitle>画廊模式</HeaderTitle>
      <div class={styles.layouts}>
        {LAYOUTS.map(({ value, title }) => (
          <button
            key={value}
            type="button"
            class={styles.layout}
            aria-pressed={tiles.value === value}
            data-autofocus={tiles.value === value ? '' : undefined}
            onClick={() => {
              tiles.value = value;
            }}
          >
            <span class={styles.picture}>
              <span class={styles.tiles} data-count={value}>
                {Array.from({ length: value }, (_, at) => (
                  <i key={at} />
                ))}
              </span>
            </span>
            <span class={styles.title}>
              <Icon icon={tiles.value === value ? CircleCheck : Circle} size={22} />
              {title}
            </span>
          </button>
        ))}
      </div>
      <RowSection
        title="巡检"
        rows={[
          { title: '会议巡检', ...switchFor(polling) },
          polling.value && {
            title: '设置时长',
            text: pollTime,
            hintText: '输入10-100 (s)',
            mask: '999',
            unit: '秒',
          },
        ]}
      />
    </Panel>
  );
}
