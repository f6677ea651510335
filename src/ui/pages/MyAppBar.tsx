import { ChevronLeft } from 'lucide';
import type { ComponentChildren } from 'preact';
import { navigation } from '../../core/navigation';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './MyAppBar.module.css';
import { TitleBand } from './TitleBand';

export interface AppBarProps {
  title?: string;
  /** Buttons at the left edge, after the back icon. */
  left?: ComponentChildren;
  /** Buttons at the right edge. */
  right?: ComponentChildren;
  /** Called by the back icon. By default, it closes the page. `false`: no back icon. */
  back?: (() => void) | false;
  hiddenLine?: boolean;
}

export const MyAppBar = ({ title, left, right, back = navigation.back, hiddenLine }: AppBarProps) => (
  <header class={`${styles.bar} ${hiddenLine ? '' : styles.line}`}>
    <TitleBand
      title={title}
      left={
        <>
          {back && <MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={() => back()} />}
          {left}
        </>
      }
      right={right}
    />
  </header>
);
