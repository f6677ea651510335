/*
 * Shows the panel with the members of the meeting, and the search that opens from it.
 * `MeetingMemberViewModel` holds the state and does the work. The components here read its
 * signals, choose a row for each kind of entry, and pass presses back to it. Pressing a member
 * opens the sheet of actions, with a type that tells from which kind of row it was opened.
 */
import { ChevronDown, Hand, Search } from 'lucide';
import { useMemo, useState } from 'preact/hooks';
import { DeviceType, MemType } from '../../../api/records/member';
import { isTv } from '../../../core/screen';
import { Member } from '../../../meeting/Member';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { SectionList } from '../../../ui/lists/SectionList';
import { searchMembers } from '../../../ui/lists/searchMembers';
import { Panel } from '../../../ui/pages/Panel';
import { MyOnlyIconButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { InviteHost } from '../groups/InviteHost';
import { inMeeting } from '../inMeeting';
import { keyOf, type ListEntry, MeetingMemberViewModel } from './MeetingMemberViewModel';
import { MemberListFrame } from './MemberListFrame';
import { AnyMemberCell, InviteMemberCell, MEMBER_ROWS, RaiseMemberCell, WaitMemberCell } from './MemberRows';

interface Props {
  model: MeetingMemberViewModel;
}

/**
 * Shared by both tabs and the search, so that rows have the same measures and keys in each of
 * them.
 */
const list = { ...MEMBER_ROWS, keyOf };

/** Returns the row for an entry of the list. On a TV, rows can't be dragged, but members can be pinned. */
const drawRow = (model: MeetingMemberViewModel) => (one: ListEntry) => {
  // Invitees have to be sorted out first, since they aren't `Member` objects and the checks below
  // read fields of a member.
  if (!(one instanceof Member))
    return (
      <InviteMemberCell invitee={one} onRecall={model.recallInvitMember} onDelete={model.deleteInvitMember} />
    );
  if (one.mem_type === MemType.waiting)
    return (
      <WaitMemberCell
        member={one}
        rows={model.waitingRows}
        onPress={(member) => model.open('wait', member)}
      />
    );
  return (
    <AnyMemberCell
      member={one}
      members={model.meeting.members}
      isMovable={!isTv.value}
      onPress={(member) => model.open('meet', member)}
    />
  );
};

function Everybody({ model }: Props) {
  // Keeps the same row function while the model is the same. Otherwise each change of the sections
  // would also hand `SectionList` a new `row`.
  const row = useMemo(() => drawRow(model), [model]);
  return <SectionList {...list} sections={model.sections.value} row={row} canFold />;
}

function RaisedHands({ model }: Props) {
  const items = model.meeting.members.handsUpMembers.value;
  const row = useMemo(
    () => (one: Member) => <RaiseMemberCell member={one} onPress={(member) => model.open('raise', member)} />,
    [model],
  );
  if (!items.length) return <EmptyView icon={Hand} text="暂无参会人举手✋" />;
  return <SectionList {...list} sections={[{ items }]} row={row} />;
}

function Tabs({ model }: Props) {
  return (
    <SegmentBar
      items={model.switchTitleNames.value}
      selectedIndex={model.switchIndex.value}
      onSelect={model.changeSwitchIndex}
    />
  );
}

/**
 * The keys are the names that `bottomBar` returns. If it returns `undefined`, there is no bar.
 */
const BARS = {
  mute: ({ model }: Props) => (
    <>
      <MyOnlyTextButton onClick={() => model.setupAllMute(true)}>全体静音</MyOnlyTextButton>
      <MyOnlyTextButton onClick={() => model.setupAllMute(false)}>解除全体静音</MyOnlyTextButton>
    </>
  ),
  hands: ({ model }: Props) => {
    const count = model.meeting.members.handsUpMembers.value.length;
    return (
      <>
        <span>举手 {count} 人</span>
        <MyOnlyTextButton disabled={!count} onClick={model.allMemberHandDown}>
          全体手放下
        </MyOnlyTextButton>
      </>
    );
  },
  inviteHost: InviteHost,
};

/**
 * Opens the search over the list. `searchText` belongs to the model, so text that isn't cleared
 * below is still there when the search is opened again.
 */
function search(model: MeetingMemberViewModel) {
  const { members } = model.meeting;
  const page = searchMembers({
    ...list,
    title: '参会人',
    text: model.searchText,
    sections: model.searchSections,
    nameOf: ({ username }) => username,
    row: (one, mark) => <AnyMemberCell member={one} members={members} mark={mark} onPress={press} />,
  });
  // `row` above and `press` refer to each other's surroundings: rows need `press`, and `press`
  // needs `page`. This works as long as `searchMembers` doesn't call `row` before it returns.
  const press = (member: Member) => {
    // For a phone member the search stays open with its text, and is passed as the opener, so
    // removing the member closes the search. For others the search is cleared and closed first,
    // and the opener is the list itself.
    if (member.mem_device_type === DeviceType.phone) return model.open('meet', member, page);
    model.searchText.value = '';
    page.close();
    model.open('meet', member);
  };
}

/** The list of members. Above them are those in the waiting room and those who are called by phone. */
export default inMeeting<'/MeetingMember'>(({ page, meeting }) => {
  // Created once per open page. A new model at each render would lose the selected tab and the
  // search text, and would start another effect and another `WaitingRows`.
  const [model] = useState(() => new MeetingMemberViewModel(meeting, page));
  const Bar = model.bottomBar.value && BARS[model.bottomBar.value];
  return (
    <Panel
      page={page}
      title={model.title.value}
      showDivider={!model.isLeading.value}
      leading={<MyOnlyIconButton icon={ChevronDown} size={24} label="关闭" onClick={() => page.close()} />}
      actions={<MyOnlyIconButton icon={Search} label="搜索" onClick={() => search(model)} />}
    >
      <MemberListFrame
        tabs={model.isLeading.value && <Tabs model={model} />}
        bar={Bar && <Bar model={model} />}
      >
        {model.switchIndex.value ? <RaisedHands model={model} /> : <Everybody model={model} />}
      </MemberListFrame>
    </Panel>
  );
});
