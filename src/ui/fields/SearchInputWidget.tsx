import { Search } from 'lucide';
import { navigation } from '../../core/navigation';
import { MyOnlyTextButton } from '../small/buttons';
import { Icon } from '../small/Icon';
import { MyTextField, type TextFieldProps } from './MyTextField';
import styles from './SearchInputWidget.module.css';

interface Props extends Pick<TextFieldProps, 'text' | 'onSubmit'> {
  placeholder: string;
  autofocus?: boolean;
  /** Called after 取消 has emptied the field. By default, it closes the page. */
  onCancel?: () => void;
}

export const SearchInputWidget = ({
  placeholder,
  autofocus = true,
  onCancel = navigation.back,
  text,
  onSubmit,
}: Props) => (
  <search class={styles.bar}>
    <div class={styles.box}>
      <Icon icon={Search} size={18} />
      <MyTextField
        text={text}
        hintText={placeholder}
        isShowClear="always"
        autoFocus={autofocus}
        onSubmit={
          onSubmit &&
          ((submitted) => {
            // Closes the on-screen keyboard, so that there is room for the results.
            (document.activeElement as HTMLElement).blur();
            onSubmit(submitted);
          })
        }
      />
    </div>
    <MyOnlyTextButton
      class={styles.cancel}
      onClick={() => {
        text.value = '';
        onCancel();
      }}
    >
      取消
    </MyOnlyTextButton>
  </search>
);
