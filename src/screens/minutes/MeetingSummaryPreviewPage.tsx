import { useRef } from 'preact/hooks';
import { formatToDigital, fromWire } from '../../core/dates';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { exportFile, openFile } from '../../platform/files';
import { showNotice } from '../../ui/overlays/notice';
import { TitledPage } from '../../ui/pages/TitledPage';
import { Facts } from '../../ui/rows/Facts';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { showEmbeddedImages } from './images';
import styles from './MeetingSummaryPreviewPage.module.css';
import { MinutesText } from './MinutesText';
import { MissingRecord } from './MissingRecord';
import { latestMinutes, readMinutes } from './minutes';
import { factsOf, SummaryHead } from './SummaryHead';

/** The longest canvas side that all browsers support. Longer minutes are scaled down. */
const MAX_CANVAS_SIDE = 16_384;
const EMPTY_IMAGE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA=';

async function renderAsPng(sheet: HTMLElement): Promise<Blob> {
  const { domToBlob } = await import('modern-screenshot');
  await showEmbeddedImages(sheet);
  // on the screen, a wide table overflows the sheet; the exported image shows it completely
  sheet.style.minWidth = 'min-content';
  return domToBlob(sheet, {
    scale: Math.max(2, devicePixelRatio),
    backgroundColor: getComputedStyle(sheet).backgroundColor,
    maximumCanvasSize: MAX_CANVAS_SIDE,
    font: false,
    // otherwise an image that isn't loaded would be drawn as a broken one
    onCloneEachNode: (node) => {
      if (node instanceof HTMLImageElement && !node.getAttribute('src')) node.src = EMPTY_IMAGE;
    },
  }).finally(() => {
    sheet.style.minWidth = '';
  });
}

function MinutesSheet({ page }: { page: Page<'/MeetingSummaryPreview'> }) {
  const sheet = useRef<HTMLDivElement>(null);
  const { detailModel } = page.args;
  const { theme = '', starttime } = detailModel;
  const { content = '', publisher = '', number = '' } = readMinutes(latestMinutes(detailModel).summary) ?? {};
  const save = ignoreWhileBusy(async () => {
    const start = fromWire(starttime);
    const name = `${theme}${start ? formatToDigital(start) : ''}.png`;
    const path = await exportFile('会议纪要', name, () => renderAsPng(sheet.current as HTMLElement));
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

/** Shows the minutes of a meeting, and exports them as an image. */
export default function MeetingSummaryPreviewPage({ page }: { page: Page<'/MeetingSummaryPreview'> }) {
  return page.args?.detailModel ? <MinutesSheet page={page} /> : <MissingRecord page={page} />;
}
