/*
 * Lists either the groups that invited the user or all groups of the meeting, and closes with the
 * chosen group record. It sends no request itself: joining is left to whoever opened the page and
 * awaits the result.
 */
import { IgnoreEarlyTaps } from '../../../ui/focus/IgnoreEarlyTaps';
import { ChoicePanel } from '../../../ui/lists/ChoicePanel';
import { inMeeting, useOpenWhile } from '../inMeeting';

/** Chooses the group that the user joins. */
export default inMeeting<'/JoinSelectGroup'>(({ page, meeting }) => {
  const { invited, isNeeded } = page.args;
  const { groupInviteList, group } = meeting.groups;
  const groups = invited ? groupInviteList.value : group.value.group_list_info;
  // A caller that passes no `isNeeded` sets no condition, so the page stays until it is closed in
  // another way.
  useOpenWhile(page, isNeeded?.value ?? true);
  const title = invited ? `共有${groups.length}个讨论组向您发出邀请` : `本场会议共有${groups.length}个讨论组`;
  const items = groups.map((group) => {
    const { uuid = '', name = '' } = group;
    return { id: uuid, title: name, note: `已选择 ${name}`, group };
  });
  return (
    <>
      <ChoicePanel
        page={page}
        title="选择"
        subtitle="请选择您要加入的讨论组"
        sections={[{ title, items }]}
        confirm="确定"
        note="未选择"
        onDone={([chosen]) => page.close(chosen?.group)}
      />
      {!invited && <IgnoreEarlyTaps />}
    </>
  );
});
