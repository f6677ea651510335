import { AppConfig } from '../../core/AppConfig';
import { navigation } from '../../core/navigation';
import { versionName } from '../../core/newerBuild';
import { isTv } from '../../core/screen';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { openPrivacyPolicy } from '../login/privacyPolicy';
import { quitClick } from './quitClick';
import styles from './SystemSetPage.module.css';

/** The phone number for feedback. It is no link on a TV, because a TV can't make calls. */
const Feedback = () =>
  isTv.value ? (
    <span class={styles.tel}>{AppConfig.feedbackTel}</span>
  ) : (
    <a class={styles.tel} href={`tel:${AppConfig.feedbackTel}`}>
      {AppConfig.feedbackTel}
    </a>
  );

export default function SystemSetPage() {
  return (
    <TitledPage title="系统设置">
      <RowSection rows={[{ title: '账号与安全', onPressed: () => navigation.open('/AccountSafety') }]} />
      <RowSection
        rows={[
          { title: '通用', onPressed: () => navigation.open('/GeneralSet') },
          { title: '版本号', rightTitle: versionName() },
          { title: '意见反馈', rightTitle: <Feedback /> },
        ]}
      />
      <RowSection rows={[{ title: '隐私政策', onPressed: openPrivacyPolicy }]} />
      <RowSection rows={[{ title: '退出登录', isAction: true, onPressed: quitClick }]} />
    </TitledPage>
  );
}
