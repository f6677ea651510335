import type { ComponentChildren } from 'preact';
import { MyTextButton } from '../../../ui/small/buttons';
import styles from './SheetButton.module.css';

interface Props {
  isRed?: boolean;
  onClick: () => void;
  children: ComponentChildren;
}

/** A wide button of a sheet. Red ones end something. */
export const SheetButton = ({ isRed, ...button }: Props) => (
  <MyTextButton class={`${styles.button} ${isRed ? '' : styles.plain}`} {...button} />
);
