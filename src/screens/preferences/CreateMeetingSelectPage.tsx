import { IdCard } from 'lucide';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { ChoicePanel } from '../../ui/lists/ChoicePanel';
import { EmptyView } from '../../ui/lists/EmptyView';
import { OPTION_LISTS, type OptionList, type SetSelectShowType } from './choices';

const saveMeetType = (id: string) => {
  userDefault.createMeetType.value = id === '1';
};

/** Selects the value of one setting. The page that has opened it saves the value. */
export default function CreateMeetingSelectPage({ page }: { page: Page<'/CreateMeetingSelect'> }) {
  const { showType: given = '', selectId, save: savePassed } = page.args ?? {};
  const showType = given in OPTION_LISTS ? (given as SetSelectShowType) : 'meetType';
  const save = savePassed ?? (showType === 'meetType' && saveMeetType);
  const selected = typeof selectId === 'function' ? selectId() : selectId;
  const { title, caption, options, fallback = -1 }: OptionList = OPTION_LISTS[showType];
  return (
    <ChoicePanel
      page={page}
      title={title}
      sections={[{ title: caption, items: options }]}
      empty={<EmptyView icon={IdCard} text="暂无可使用的账户" />}
      chosen={selected === undefined ? [] : [selected]}
      note={selected === undefined ? undefined : options[fallback]?.note}
      choose={({ id }) => !save || save(id)}
      onDone={([option]) => page.close(option)}
    />
  );
}
