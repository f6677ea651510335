import { untracked, useComputed } from '@preact/signals';
import { Check, ChevronLeft, Search } from 'lucide';
import { useCallback } from 'preact/hooks';
import { MemType } from '../../../api/records/member';
import { formatToNormal5 } from '../../../core/dates';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { chatTarget, mayWriteTo } from '../../../meeting/rules/chat';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { SectionList } from '../../../ui/lists/SectionList';
import { searchMembers } from '../../../ui/lists/searchMembers';
import { Panel } from '../../../ui/pages/Panel';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import { inMeeting } from '../inMeeting';
import { nameAndRole } from '../members/nameSuffix';
import styles from './MeetingChatSelectPage.module.css';
import { senderIn } from './MeetingChatViewModel';
import { newestDeviceFirst } from './newestDeviceFirst';
import type { ReceiverChoice } from './routes';

const TITLE = '发消息给';
const ROW_HEIGHT = 44;
const keyOf = (one: ReceiverChoice) => (one === 'everybody' ? one : one.memid);

/** Chooses the receiver of the next message: everyone in the chat or one member. */
function MeetingChatSelectPage({ page, meeting }: { page: Page<'/MeetChatSelect'>; meeting: Meeting }) {
  const { room, selected } = page.args;
  const isWaitingRoom = room === MemType.waiting;

  const everyoneRow = useComputed((): readonly ReceiverChoice[] => {
    const address = chatTarget({ ...senderIn(meeting), room, chosen: {}, host: undefined });
    return address.receiver === 'everybody' ? ['everybody'] : [];
  });
  const memberRows = useComputed(() => {
    const waiting = meeting.waitingRoom.waitingMembers.value;
    const sender = senderIn(meeting);
    const members = meeting.members.memberList.value;
    // Updates the rows when the host changes, because `mayWriteTo` depends on it. Other changes don't matter.
    meeting.members.hostMember.value;
    return untracked(() =>
      newestDeviceFirst(isWaitingRoom ? waiting : members.filter((member) => mayWriteTo(sender, member))),
    );
  });
  const usersWithSeveralDevices = useComputed(() => memberRows.value.usersWithSeveralDevices);
  const row = useCallback(
    (one: ReceiverChoice, mark = '') => {
      const isSelected = selected !== undefined && keyOf(one) === keyOf(selected);
      const everybody = isWaitingRoom ? '所有人(等待室)' : '所有人(会议中)';
      return (
        <button type="button" class={styles.row} aria-pressed={isSelected} onClick={() => page.close(one)}>
          <span class={styles.name}>
            <MarkedText text={one === 'everybody' ? everybody : nameAndRole(one)} mark={mark} />
          </span>
          {one !== 'everybody' && one.join_time > 0 && usersWithSeveralDevices.value.has(one.userid) && (
            <span class={styles.joined}>{formatToNormal5(new Date(one.join_time * 1000))}加入</span>
          )}
          {isSelected && <Icon icon={Check} class={styles.tick} />}
        </button>
      );
    },
    [page, selected, isWaitingRoom, usersWithSeveralDevices],
  );
  const searchSections = useComputed(() => [{ items: memberRows.value.members }]);
  const search = () =>
    searchMembers({
      title: TITLE,
      sections: searchSections,
      nameOf: ({ username }) => username,
      keyOf,
      rowHeight: ROW_HEIGHT,
      row,
      owner: page.signal,
    });
  const sections = [
    { title: isWaitingRoom ? '等待室' : '公共消息', items: everyoneRow.value },
    { title: '私密消息', items: memberRows.value.members },
  ];
  return (
    <Panel
      page={page}
      title={TITLE}
      leading={<MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={() => page.close()} />}
      actions={<MyOnlyIconButton icon={Search} size={22} label="搜索" onClick={search} />}
    >
      <SectionList
        sections={sections.filter(({ items }) => items.length)}
        keyOf={keyOf}
        rowHeight={ROW_HEIGHT}
        row={row}
      />
    </Panel>
  );
}

export default inMeeting<'/MeetChatSelect'>(MeetingChatSelectPage);
