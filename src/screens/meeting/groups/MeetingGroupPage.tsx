import { Megaphone, Search, Settings2, Users } from 'lucide';
import { useCallback, useState } from 'preact/hooks';
import { navigation } from '../../../core/navigation';
import { designSize } from '../../../core/screen';
import type { Member } from '../../../meeting/Member';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { SectionList } from '../../../ui/lists/SectionList';
import { searchMembers } from '../../../ui/lists/searchMembers';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { inMeeting } from '../inMeeting';
import { GroupBottom } from './GroupBottom';
import { MeetingGroupCell } from './MeetingGroupCell';
import styles from './MeetingGroupPage.module.css';
import { MeetingGroupViewModel } from './MeetingGroupViewModel';

const keyOf = ({ memid }: Member) => memid;
const nameOf = ({ username }: Member) => username;

/** The groups of the meeting with their members, and who belongs to none. */
export default inMeeting<'/MeetingGroup'>(({ page, meeting }) => {
  const [model] = useState(() => new MeetingGroupViewModel(meeting, page.signal));
  const isHost = model.isHost.value;
  const isDiscussing = model.groupState.value !== 'unStart';
  const showsGroups = model.switchIndex.value === 0;

  const row = useCallback(
    (member: Member, mark?: string, leaveSearch?: () => void) => (
      <MeetingGroupCell
        meeting={meeting}
        member={member}
        mark={mark}
        onMove={() => {
          leaveSearch?.();
          void navigation.open('/MoveGroupMember', { member });
        }}
        onExit={model.clickedExitGroup}
      />
    ),
    [meeting, model],
  );
  const list = { keyOf, rowHeight: 60 };
  const search = () => {
    const panel = searchMembers({
      ...list,
      title: '搜索',
      sections: model.found,
      nameOf,
      text: model.searchText,
      row: (member, mark) => row(member, mark, () => panel.close()),
    });
  };
  const sections = showsGroups ? model.groups.value : [{ items: model.unassignedMembers.value }];
  const isEmpty = showsGroups ? !sections.length : !sections[0]?.items.length;
  return (
    <TitledPage
      title={isDiscussing ? '分组讨论中' : '分组'}
      hiddenLine
      right={
        <>
          {(isHost || !isDiscussing) && <MyOnlyIconButton icon={Search} label="搜索" onClick={search} />}
          {isHost && !isDiscussing && (
            <MyOnlyIconButton
              icon={Settings2}
              label="分组设置"
              onClick={() => navigation.open('/GroupSet')}
            />
          )}
          {isHost && isDiscussing && (
            <MyOnlyIconButton
              icon={Megaphone}
              label="全体广播"
              onClick={() => navigation.open('/CreateRadio')}
            />
          )}
        </>
      }
    >
      <div class={styles.page}>
        <div class={styles.tabs}>
          <SegmentBar
            items={model.switchItems.value}
            selectedIndex={model.switchIndex.value}
            onSelect={(index) => {
              model.switchIndex.value = index;
            }}
            itemWidth={(designSize.value.width - 32) / 2}
          />
        </div>
        <div class={styles.list}>
          {isEmpty ? (
            <EmptyView icon={Users} text={showsGroups ? '暂无讨论组' : '暂无成员'} />
          ) : (
            <SectionList key={showsGroups} {...list} sections={sections} row={row} canFold />
          )}
        </div>
        <GroupBottom model={model} />
      </div>
    </TitledPage>
  );
});
