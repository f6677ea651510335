import { MyOnlyTextButton } from '../small/buttons';
import { Icon, type IconNode } from '../small/Icon';
import styles from './EmptyView.module.css';

interface Props {
  icon: IconNode;
  text: string;
  btnTitle?: string;
  onPressed?: () => void;
}

/** Shown instead of an empty list. */
export const EmptyView = ({ icon, text, btnTitle, onPressed }: Props) => (
  <div class={styles.empty}>
    <div class={styles.picture} aria-hidden="true">
      <Icon icon={icon} size={56} />
    </div>
    <p>{text}</p>
    {btnTitle && (
      <MyOnlyTextButton class={styles.button} onClick={onPressed}>
        {btnTitle}
      </MyOnlyTextButton>
    )}
  </div>
);
