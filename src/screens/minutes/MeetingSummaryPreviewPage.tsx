import { useRef } from 'preact/hooks';
import { formatToDigital, fromWire } from '../../core/dates';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { exportFile, openFile } from '../../platform/files';
import { showNotice } from '../../ui/overlays/notice';
import { TitledPage } from '../../ui/pages/TitledPage';
import { Facts } from '../../ui/rows/Facts';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import styles from './MeetingSummaryPreviewPage.module.css';
import { MinutesText } from './MinutesText';
import { readMinutes } from './minutes';
import { factsOf, SummaryHead } from './SummaryHead';

/** No browser draws a picture that is longer; it gets smaller instead. */
const LONGEST_PICTURE = 16_384;
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA=';

async function pictureOf(sheet: HTMLElement): Promise<Blob> {
  const { domToBlob } = await import('modern-screenshot');
  // on the screen a wide table reaches out of the sheet
  sheet.style.minWidth = 'min-content';
  return domToBlob(sheet, {
    scale: Math.max(2, devicePixelRatio),
    backgroundColor: getComputedStyle(sheet).backgroundColor,
    maximumCanvasSize: LONGEST_PICTURE,
    font: false,
    // one that was not loaded would be drawn as broken
    onCloneEachNode: (one) => {
      if (one instanceof HTMLImageElement && !one.getAttribute('src')) one.src = NOTHING;
    },
  }).finally(() => {
    sheet.style.minWidth = '';
  });
}

/** The minutes of a meeting as a sheet, to be read and to be sent as a picture. */
export default function MeetingSummaryPreviewPage({ page }: { page: Page<'/MeetingSummaryPreview'> }) {
  const sheet = useRef<HTMLDivElement>(null);
  const { theme = '', starttime, summary } = page.args.detailModel;
  const { content = '', publisher = '', number = '' } = readMinutes(summary) ?? {};
  const save = ignoreWhileBusy(async () => {
    const start = fromWire(starttime);
    const name = `${theme}${start ? formatToDigital(start) : ''}.png`;
    const path = await exportFile('会议纪要', name, () => pictureOf(sheet.current as HTMLElement));
    if (!path) return;
    await showNotice('已导出会议纪要', 'complete');
    openFile(path);
  });
  return (
    <TitledPage
      title="预览"
      right={
        <MyOnlyTextButton data-autofocus onClick={save}>
          导出
        </MyOnlyTextButton>
      }
    >
      <div class={styles.desk}>
        <div ref={sheet} class={styles.sheet}>
          <SummaryHead publisher={publisher} number={number} />
          <Facts facts={factsOf(page.args)} />
          <MinutesText html={content} />
        </div>
      </div>
    </TitledPage>
  );
}
