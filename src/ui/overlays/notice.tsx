import { CircleAlert, CircleCheck, CircleX } from 'lucide';
import { Icon } from '../small/Icon';
import box from './box.module.css';
import { showBriefly } from './Layers';

const ICONS = { complete: CircleCheck, fail: CircleX, warning: CircleAlert };
const SHOWN_MS = 2000;

/** Shows a result in front of everything else for 2 s. Resolves when the notice has disappeared. */
export function showNotice(text: string, icon?: keyof typeof ICONS): Promise<void> {
  return showBriefly(
    <div class={box.box}>
      {icon && <Icon icon={ICONS[icon]} size={22} />}
      <span class={box.text}>{text}</span>
    </div>,
    SHOWN_MS,
  );
}
