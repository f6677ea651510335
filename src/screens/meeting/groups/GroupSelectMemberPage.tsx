import { untracked } from '@preact/signals';
import { Users } from 'lucide';
import { ChoicePanel } from '../../../ui/lists/ChoicePanel';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { inMeeting, useOpenWhile } from '../inMeeting';

/** Chooses members for a group among those who have none. */
export default inMeeting<'/GroupSelectMember'>(({ page, meeting }) => {
  useOpenWhile(page, meeting.selfMember.isHost);
  const members = meeting.groups.split.value.unassigned.filter(({ isSelf }) => !isSelf);
  // `untracked`, otherwise each change of up to a thousand members would render the page
  const items = untracked(() =>
    members.map((member) => ({ id: member.memid, title: member.username, member })),
  );
  return (
    <ChoicePanel
      page={page}
      isSheet
      title="添加成员"
      sections={[{ items }]}
      empty={<EmptyView icon={Users} text="无未分配成员" />}
      several
      confirm="添加"
      onDone={(chosen) => page.close(chosen.map(({ member }) => member))}
    />
  );
});
