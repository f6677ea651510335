import type { ComponentChildren } from 'preact';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import type { PhotoPageViewModel, Picture } from './PhotoPageViewModel';
import styles from './photos.module.css';

interface Props {
  choice: PhotoPageViewModel;
  complete: (pictures: Picture[]) => void;
  children?: ComponentChildren;
}

/** How many photos are chosen, and the way to hand them over. */
export const ChoiceBar = ({ choice, complete, children }: Props) => (
  <footer class={styles.bar}>
    <span>{children}</span>
    <b>已选{choice.chosen.value.length}张</b>
    <MyOnlyTextButton
      disabled={!choice.chosen.value.length}
      onClick={async () => complete(await choice.selectedPictures())}
    >
      完成
    </MyOnlyTextButton>
  </footer>
);
