import type { ComponentChildren } from 'preact';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import type { PhotoPageViewModel, Picture } from './PhotoPageViewModel';
import styles from './photos.module.css';

interface Props {
  photos: PhotoPageViewModel;
  disabled: boolean;
  complete: (pictures: Picture[]) => void;
  children?: ComponentChildren;
}

/** Shows how many photos are selected, and returns them to the host app. */
export const SelectionBar = ({ photos, disabled, complete, children }: Props) => (
  <footer class={styles.bar}>
    <span>{children}</span>
    <b>已选{photos.selected.value.length}张</b>
    <MyOnlyTextButton disabled={disabled} onClick={async () => complete(await photos.selectedPictures())}>
      完成
    </MyOnlyTextButton>
  </footer>
);
