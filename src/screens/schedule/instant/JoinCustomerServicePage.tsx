import { useState } from 'preact/hooks';
import { AppConfig } from '../../../core/AppConfig';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { joinByNumber } from '../../joining/waysToJoin';
import { CameraPreview } from './CameraPreview';
import { Preview } from './Preview';
import styles from './Preview.module.css';

/** Tries out a video meeting with the customer service, where the build knows its number. */
export default function JoinCustomerServicePage({ page }: { page: Page<'/JoinCustomerServiceMeeting'> }) {
  const [preview] = useState(() => new CameraPreview(page.signal));
  const { customerServiceMeeting: confid } = AppConfig;
  const [join] = useState(() =>
    ignoreWhileBusy(() => {
      const who = { confid, username: userDefault.userName.value ?? '' };
      return preview.lendTo(() => joinByNumber(who, page.signal));
    }),
  );
  return (
    <Preview
      page={page}
      preview={preview}
      theme={<h1 class={styles.title}>Tarsel云会议视频体验中心</h1>}
      start={confid ? { title: '加入会议', run: join } : undefined}
    />
  );
}
