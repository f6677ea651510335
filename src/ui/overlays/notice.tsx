import { CircleAlert, CircleCheck, CircleX } from 'lucide';
import { Icon } from '../small/Icon';
import box from './box.module.css';
import { showAbove } from './Layers';

const ICONS = { complete: CircleCheck, fail: CircleX, warning: CircleAlert };
const SHOWN_FOR = 2000;

/** Reports how something went, above everything, for two seconds. Answers when it has gone. */
export function showNotice(text: string, icon?: keyof typeof ICONS): Promise<void> {
  return showAbove(
    <div class={box.box}>
      {icon && <Icon icon={ICONS[icon]} size={22} />}
      <span class={box.text}>{text}</span>
    </div>,
    SHOWN_FOR,
  );
}
