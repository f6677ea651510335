import type { ButtonHTMLAttributes, ComponentChildren } from 'preact';
import styles from './buttons.module.css';
import { Icon, type IconNode } from './Icon';

type Props = ButtonHTMLAttributes<HTMLButtonElement>;
type IconProps = Omit<Props, 'icon' | 'aria-label'> & {
  icon: IconNode;
  /** In `dw`. */
  size?: number;
};

const button = (kind: string | undefined) =>
  function KitButton({ class: look, ...rest }: Props) {
    return <button type="button" {...rest} class={`${kind} ${look ?? ''}`} />;
  };

/** A filled button, red unless its class says otherwise. */
export const MyTextButton = button(styles.filled);
/** Text alone, red unless its class says otherwise. */
export const MyOnlyTextButton = button(styles.text);
/** Stands left in a title bar, leaves, and drops what was written or chosen: no arrow key leads there by the way. */
export const CancelButton = (props: Props) => (
  <MyOnlyTextButton {...props} data-drops>
    取消
  </MyOnlyTextButton>
);
/** A button with a border. */
export const MyOutlinedButton = button(styles.outlined);

/** An icon alone; `label` is the word that a person would use for it. */
export const MyOnlyIconButton = ({
  icon,
  size,
  label,
  class: look,
  ...rest
}: IconProps & { label: string }) => (
  <button type="button" {...rest} class={`${styles.icon} ${look ?? ''}`} aria-label={label}>
    <Icon icon={icon} size={size} />
  </button>
);

/** An icon or any picture with a caption below. */
export const ImageButton = ({
  image,
  text,
  class: look,
  ...rest
}: Props & { image: ComponentChildren; text: string }) => (
  <button type="button" {...rest} class={`${styles.image} ${look ?? ''}`}>
    {image}
    {text}
  </button>
);
