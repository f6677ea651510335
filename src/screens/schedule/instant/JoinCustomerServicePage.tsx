import { useState } from 'preact/hooks';
import { AppConfig } from '../../../core/AppConfig';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { joinByNumber } from '../../joining/waysToJoin';
import { CameraPreview } from './CameraPreview';
import { Preview } from './Preview';

/** Joins the meeting of the customer service. Its number is a build setting, without which there is no button. */
export default function JoinCustomerServicePage({ page }: { page: Page<'/JoinCustomerServiceMeeting'> }) {
  const [preview] = useState(() => new CameraPreview(page.signal));
  const { customerServiceMeeting: confid } = AppConfig;
  const [join] = useState(() =>
    ignoreWhileBusy(() => {
      const participant = { confid, username: userDefault.userName.value ?? '' };
      return preview.releaseFor(() => joinByNumber(participant, page.signal));
    }),
  );
  return (
    <Preview
      page={page}
      preview={preview}
      theme={<h1>Tarsel云会议视频体验中心</h1>}
      start={confid ? { title: '加入会议', run: join } : undefined}
    />
  );
}
