import { ChevronRight, ClipboardCheck, Vote } from 'lucide';
import type { Page } from '../../core/navigation';
import { Panel } from '../../ui/pages/Panel';
import { Icon } from '../../ui/small/Icon';
import styles from './SelectSurveyTypePage.module.css';

const TYPES = [
  { type: '', title: '投票问卷', subTitle: '快速发起投票调查', icon: Vote },
  { type: 'exam', title: '小测试', subTitle: '快速考试测验', icon: ClipboardCheck },
] as const;

/** Selects the kind of a new survey. */
export default function SelectSurveyTypePage({ page }: { page: Page<'/SelectSurveyType'> }) {
  return (
    <Panel
      page={page}
      title="选择类型"
      subtitle="您可以发起投票问卷或选择统计成绩的小测试"
      back={() => page.close()}
      class={styles.types}
    >
      {TYPES.map(({ type, title, subTitle, icon }) => (
        <button key={type} type="button" class={styles.type} onClick={() => page.close(type)}>
          <Icon icon={icon} size={40} />
          <span class={styles.texts}>
            <strong class={styles.title}>{title}</strong>
            {subTitle}
          </span>
          <Icon icon={ChevronRight} />
        </button>
      ))}
    </Panel>
  );
}
