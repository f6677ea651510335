import { untracked, useComputed } from '@preact/signals';
import { Check, ChevronLeft, Search } from 'lucide';
import { useCallback } from 'preact/hooks';
import { MemType } from '../../../api/records/member';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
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
import { writerIn } from './MeetingChatViewModel';
import type { Chosen } from './routes';

const TITLE = '发消息给';
const ROW_HEIGHT = 44;
const keyOf = (one: Chosen) => (one === 'everybody' ? one : one.memid);

/** Chooses who gets the next message: everybody in a chat, or one of them. */
function MeetingChatSelectPage({ page, meeting }: { page: Page<'/MeetChatSelect'>; meeting: Meeting }) {
  const { room, selected } = page.args;
  const isWaitingRoom = room === MemType.waiting;

  const toAll = useComputed((): readonly Chosen[] => {
    const address = chatTarget({ ...writerIn(meeting), room, chosen: {}, host: undefined });
    return address.receiver === 'everybody' ? ['everybody'] : [];
  });
  const toOne = useComputed((): readonly Member[] => {
    if (isWaitingRoom) return meeting.waitingRoom.waitingMembers.value;
    const writer = writerIn(meeting);
    const members = meeting.members.memberList.value;
    // The rule asks who is host; else members are not followed one by one.
    meeting.members.hostMember.value;
    return untracked(() => members.filter((member) => mayWriteTo(writer, member)));
  });
  const row = useCallback(
    (one: Chosen, mark = '') => {
      const isSelected = selected !== undefined && keyOf(one) === keyOf(selected);
      const everybody = isWaitingRoom ? '所有人(等待室)' : '所有人(会议中)';
      return (
        <button type="button" class={styles.row} aria-pressed={isSelected} onClick={() => page.close(one)}>
          <span class={styles.name}>
            <MarkedText text={one === 'everybody' ? everybody : nameAndRole(one)} mark={mark} />
          </span>
          {isSelected && <Icon icon={Check} class={styles.tick} />}
        </button>
      );
    },
    [page, selected, isWaitingRoom],
  );
  const people = useComputed(() => [{ items: toOne.value }]);
  const search = () =>
    searchMembers({
      title: TITLE,
      sections: people,
      nameOf: ({ username }) => username,
      keyOf,
      rowHeight: ROW_HEIGHT,
      row,
      owner: page.signal,
    });
  const sections = [
    { title: isWaitingRoom ? '等待室' : '公共消息', items: toAll.value },
    { title: '私密消息', items: toOne.value },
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
