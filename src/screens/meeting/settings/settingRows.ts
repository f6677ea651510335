import type { Settings } from '../../../api/records/meeting';
import type { Meeting } from '../../../meeting/Meeting';
import type { RowItem } from '../../../ui/rows/OneRowItem';
import type { SetSelectShowType } from '../../preferences/choices';
import { choiceRow } from '../../preferences/commonRows';

/** The names of the numeric settings. */
type Key = { [K in keyof Settings]-?: Settings[K] extends number | undefined ? K : never }[keyof Settings];

/** Rows for the settings of the running meeting. They show the values that the service has pushed. */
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
