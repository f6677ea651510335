import type { AccountModel } from '../../api/records/account';
import { AppConfig } from '../../core/AppConfig';
import type { Page } from '../../core/navigation';
import { TitledPage } from '../../ui/pages/TitledPage';
import { type RowItem, RowSection } from '../../ui/rows/OneRowItem';
import styles from './AccountDetailPage.module.css';

const orUnknown = (value: number | string | undefined, unit = '') =>
  value === undefined ? '未知' : `${value}${unit}`;

const topData = ({ ability_v, ability_t, ability_s_total, ability_s_used }: AccountModel = {}): RowItem[] => [
  { title: '视频会议', rightTitle: orUnknown(ability_v, '方') },
  { title: '通话能力(时长)', rightTitle: orUnknown(ability_t, '分') },
  { title: '存储', subTitle: `已使用:${orUnknown(ability_s_used)}`, rightTitle: orUnknown(ability_s_total) },
];

/** The limits of the user's account package. */
export default function AccountDetailPage({ page }: { page: Page<'/AccountDetail'> }) {
  return (
    <TitledPage title="系统设置">
      <section class={styles.card}>
        <p>会议类型</p>
        <h2>{AppConfig.title}</h2>
      </section>
      <RowSection rows={topData(page.args)} />
    </TitledPage>
  );
}
