import type { Signal } from '@preact/signals';
import { navigation } from '../../core/navigation';
import { MASKS } from '../../ui/fields/mask';
import { OPTION_LISTS, type OptionList, type SetSelectShowType } from './choices';
import type { PasswordSetting } from './PasswordSetting';

/** The title and the description of the switch for the waiting room. */
export const WAITING_ROOM = ['使用等待室', '只有主持人批准的用户可以加入会议'] as const;

/** The properties of a row that switches this signal. */
export const switchFor = (value: Signal<boolean>) => ({
  switchOn: value.value,
  switchChange: (on: boolean) => {
    value.value = on;
  },
});

/** A row with the selected option of a list. Pressing it opens the list. `save` may reject the new value. */
export function choiceRow(
  title: string,
  showType: SetSelectShowType,
  value: () => string | number | undefined,
  save: (id: string) => unknown,
) {
  const { options, fallback = 0 }: OptionList = OPTION_LISTS[showType];
  const selected = () => options.find(({ id }) => id === String(value())) ?? options[fallback];
  const openList = () =>
    navigation.open('/CreateMeetingSelect', { showType, selectId: () => selected()?.id, save });
  return { title, rightTitle: selected()?.title, onPressed: () => void openList() };
}

export const passwordRows = (title: string, subTitle: string, { isOn, text }: PasswordSetting) => [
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
