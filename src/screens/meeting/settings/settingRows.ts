import type { Settings } from '../../../api/records/meeting';
import type { Meeting } from '../../../meeting/Meeting';
import type { RowItem } from '../../../ui/rows/OneRowItem';
import type { SetSelectShowType } from '../../preferences/choices';
import { choiceRow } from '../../preferences/commonRows';

/** The settings that are switches or numbers. */
type Key = { [K in keyof Settings]-?: Settings[K] extends number | undefined ? K : never }[keyof Settings];

/** Rows of the running meeting's settings: they follow what the service tells everybody. */
export function settingRows({ settings, operations }: Meeting) {
  const save = (key: Key, value: number) => operations.updateMeetingSetting({ [key]: value });
  return {
    flag: (key: Key, title: string, subTitle?: string): RowItem => ({
      title,
      subTitle,
      switchOn: settings.value[key] === 1,
      switchChange: (on) => save(key, Number(on)),
    }),
    choice: (key: Key, title: string, showType: SetSelectShowType): RowItem =>
      choiceRow(
        title,
        showType,
        () => settings.value[key],
        (id) => save(key, Number(id)),
      ),
  };
}
