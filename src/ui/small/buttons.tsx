import type { ButtonHTMLAttributes, ComponentChildren } from 'preact';
import styles from './buttons.module.css';
import { Icon, type IconNode } from './Icon';

type Props = ButtonHTMLAttributes<HTMLButtonElement>;
type IconProps = Omit<Props, 'icon' | 'aria-label'> & {
  icon: IconNode;
  /** In `dw`. */
  size?: number;
};

const createButton = (kind: string | undefined) =>
  function StyledButton({ class: className, ...rest }: Props) {
    return <button type="button" {...rest} class={`${kind} ${className ?? ''}`} />;
  };

/** A filled button. Red, unless its class has another colour. */
export const MyTextButton = createButton(styles.filled);
/** A button without background. Its text is red, unless its class has another colour. */
export const MyOnlyTextButton = createButton(styles.text);
/**
 * 取消 at the left of a title bar. It discards the changes of a form, so the up key leads to the button at the right
 * instead.
 */
export const CancelButton = (props: Props) => (
  <MyOnlyTextButton {...props} data-drops>
    取消
  </MyOnlyTextButton>
);
/** A button with a border. */
export const MyOutlinedButton = createButton(styles.outlined);

/** An icon button. `label` is its accessible name. */
export const MyOnlyIconButton = ({
  icon,
  size,
  label,
  class: className,
  ...rest
}: IconProps & { label: string }) => (
  <button type="button" {...rest} class={`${styles.icon} ${className ?? ''}`} aria-label={label}>
    <Icon icon={icon} size={size} />
  </button>
);

/** A button with an icon or image above a caption. */
export const ImageButton = ({
  image,
  text,
  class: className,
  ...rest
}: Props & { image: ComponentChildren; text: string }) => (
  <button type="button" {...rest} class={`${styles.image} ${className ?? ''}`}>
    {image}
    {text}
  </button>
);
