import { ChevronLeft } from 'lucide';
import type { ComponentChildren } from 'preact';
import { navigation } from '../../core/navigation';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './MyAppBar.module.css';
import { TitleBand } from './TitleBand';

export interface AppBarProps {
  title?: string;
  /** Controls at the edges: icon buttons and text buttons. */
  left?: ComponentChildren;
  right?: ComponentChildren;
  /** The back icon is one step back; `false` leaves it out. */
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
