/*
 * Shows the meeting's members in two tabs, by group and without a group, with a search, title
 * buttons and a bottom bar that fit the state of the groups. One `MeetingGroupViewModel` is made
 * per opened page and handed to all parts, which read its signals and call its methods. A pressed
 * member goes to `model.openMember`, from the list directly and from the search after the search
 * has closed.
 */
import { Megaphone, Search, Settings2, Users } from 'lucide';
import { useMemo, useState } from 'preact/hooks';
import { navigation } from '../../../core/navigation';
import type { Member } from '../../../meeting/Member';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { SectionList } from '../../../ui/lists/SectionList';
import { searchMembers } from '../../../ui/lists/searchMembers';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { inMeeting } from '../inMeeting';
import { MemberListFrame } from '../members/MemberListFrame';
import { AnyMemberCell, MEMBER_ROWS } from '../members/MemberRows';
import { BARS } from './GroupBottom';
import { MeetingGroupCell } from './MeetingGroupCell';
import { MeetingGroupViewModel } from './MeetingGroupViewModel';

/**
 * Shared by both tabs and the search, so rows have the same measures and are identified by `memid`
 * everywhere.
 */
const list = { ...MEMBER_ROWS, keyOf: ({ memid }: Member) => memid };

interface RowProps {
  model: MeetingGroupViewModel;
  member: Member;
  mark?: string;
  onPress?: (member: Member) => void;
}

/**
 * Before the groups start this is the ordinary member row; in any other state it is the group row,
 * where the same callback serves as the move action.
 */
const Row = ({ model, onPress = model.openMember, ...row }: RowProps) =>
  model.groupState.value === 'unStart' ? (
    <AnyMemberCell {...row} members={model.meeting.members} onPress={onPress} />
  ) : (
    <MeetingGroupCell {...row} model={model} onMove={onPress} />
  );

function search(model: MeetingGroupViewModel) {
  const page = searchMembers({
    ...list,
    title: '搜索',
    sections: model.everybody,
    nameOf: ({ username }) => username,
    text: model.searchText,
    row: (member, mark) => <Row model={model} member={member} mark={mark} onPress={press} />,
  });
  // Defined after `searchMembers` returns because it needs `page` to close the search. The row
  // callback above looks it up when a row is drawn.
  const press = (member: Member) => {
    // The text lives in the view model, which outlasts the search, so it would otherwise still be
    // set when the search is opened again.
    model.searchText.value = '';
    page.close();
    model.openMember(member);
  };
}

function TitleButtons({ model }: { model: MeetingGroupViewModel }) {
  const isDiscussing = model.isDiscussing.value;
  const isHost = model.isHost.value;
  // The host has buttons in both states: search and settings before the discussion, search and
  // broadcast during it. Other members have the search, and that only while no discussion runs.
  if (!isHost && isDiscussing) return null;
  return (
    <>
      <MyOnlyIconButton icon={Search} label="搜索" onClick={() => search(model)} />
      {isHost && !isDiscussing && (
        <MyOnlyIconButton icon={Settings2} label="分组设置" onClick={() => navigation.open('/GroupSet')} />
      )}
      {isHost && isDiscussing && (
        <MyOnlyIconButton icon={Megaphone} label="全体广播" onClick={() => navigation.open('/CreateRadio')} />
      )}
    </>
  );
}

function Groups({ model }: { model: MeetingGroupViewModel }) {
  // Memoized so that the lists get the same `row` function on every render with this model.
  const row = useMemo(() => (member: Member) => <Row model={model} member={member} />, [model]);
  const unassigned = model.unassignedMembers.value;
  // The two lists have different keys, so switching tabs builds a new list instead of carrying
  // state, such as folded groups, over to the other one.
  if (model.switchIndex.value === 0)
    return model.groups.value.length ? (
      <SectionList {...list} key="groups" sections={model.groups.value} row={row} canFold />
    ) : (
      <EmptyView icon={Users} text="暂无讨论组" />
    );
  return unassigned.length ? (
    <SectionList {...list} key="unassigned" sections={[{ items: unassigned }]} row={row} />
  ) : (
    <EmptyView icon={Users} text="暂无成员" />
  );
}

/** The groups with their members, and the members without a group. */
export default inMeeting<'/MeetingGroup'>(({ page, meeting }) => {
  // The initializer runs once per mounted page, so the selected tab and the search text survive
  // renders.
  const [model] = useState(() => new MeetingGroupViewModel(meeting, page));
  // `model.bar` is false when no bar applies; then `Bar` is false too and the frame gets no bar.
  const Bar = model.bar.value && BARS[model.bar.value];
  const tabs = (
    <SegmentBar
      items={model.switchItems.value}
      selectedIndex={model.switchIndex.value}
      onSelect={model.changeSwitchIndex}
    />
  );
  return (
    <TitledPage
      title={model.isDiscussing.value ? '分组讨论中' : '分组'}
      hiddenLine
      right={<TitleButtons model={model} />}
    >
      <MemberListFrame tabs={tabs} bar={Bar && <Bar model={model} />}>
        <Groups model={model} />
      </MemberListFrame>
    </TitledPage>
  );
});
