import type { ComponentChildren } from 'preact';
import { MyTextButton } from '../../../ui/small/buttons';
import styles from './SheetButton.module.css';

interface Props {
  /** It ends something. */
  isRed?: boolean;
  onClick: () => void;
  children: ComponentChildren;
}

/** One of the large buttons of a sheet, below each other. */
export const SheetButton = ({ isRed, ...button }: Props) => (
  <MyTextButton class={`${styles.button} ${isRed ? '' : styles.plain}`} {...button} />
);
