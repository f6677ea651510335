import type { Signal } from '@preact/signals';
import { navigation } from '../../core/navigation';
import { MASKS } from '../../ui/fields/mask';
import { LISTS, type List, type SetSelectShowType } from './choices';
import type { Protection } from './Protection';

/** What the switch is called, and what it does. */
export const WAITING_ROOM = ['使用等待室', '只有主持人批准的用户可以加入会议'] as const;

/** What makes a row a switch of this signal. */
export const toggle = (value: Signal<boolean>) => ({
  switchOn: value.value,
  switchChange: (on: boolean) => {
    value.value = on;
  },
});

/** Shows the chosen one of a list and opens that, which follows the value too; `save` may refuse another. */
export function choiceRow(
  title: string,
  showType: SetSelectShowType,
  value: () => string | number | undefined,
  save: (id: string) => unknown,
) {
  const { options, otherwise = 0 }: List = LISTS[showType];
  const chosen = () => options.find(({ id }) => id === String(value())) ?? options[otherwise];
  const choose = () =>
    navigation.open('/CreateMeetingSelect', { showType, selectId: () => chosen()?.id, save });
  return { title, rightTitle: chosen()?.title, onPressed: () => void choose() };
}

export const passwordRows = (title: string, subTitle: string, { isOn, text }: Protection) => [
  {
    title,
    subTitle,
    switchOn: isOn.value,
    switchChange: (on: boolean) => {
      isOn.value = on;
      if (!on) text.value = '';
    },
  },
  isOn.value && {
    key: `${title}的密码`,
    title: '设置密码',
    text,
    hintText: '1-10位密码',
    mask: MASKS.meetingPassword,
  },
];
