/*
 * Lets the host move a member to another group, or a user pick their own group when the meeting
 * allows it. The panel shows the current group apart from the possible targets and hands the
 * chosen option to a handler created once per page. That handler sends one of two requests and, on
 * success, shows a notice and closes the page.
 */
import { useState } from 'preact/hooks';
import type { MeetGroupInfo } from '../../../api/records/meeting';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { ChoicePanel, type Option } from '../../../ui/lists/ChoicePanel';
import { showNotice } from '../../../ui/overlays/notice';
import { request } from '../../request';
import { inMeeting, useOpenWhile } from '../inMeeting';

/**
 * The uuid becomes the option's id, so an option can be compared with `group_uuid` and sent back
 * as the target.
 */
const optionOf = ({ uuid = '', name = '' }: MeetGroupInfo): Option => ({ id: uuid, title: name });

const createMoveHandler = (page: Page<'/MoveGroupMember'>, { groups }: Meeting) =>
  request(
    page,
    ({ id, title }: Option) => {
      const { isSelf, memid, group_uuid } = page.args.member;
      const to = String(id);
      // Users join by themselves instead of being moved, and the option holds all that is passed
      // on for it: uuid and name.
      if (isSelf) return groups.joinGroup({ uuid: to, name: title });
      // A member without a group has no source, so `from` is then undefined rather than an empty
      // text.
      return groups.moveMeetingGroupMembers([memid], { from: group_uuid || undefined, to });
    },
    (_, { title }) => {
      void showNotice(`已移动到 ${title}`, 'complete');
      page.close();
    },
  );

/** Moves a member or the user to another group. */
export default inMeeting<'/MoveGroupMember'>(({ page, meeting }) => {
  const { member } = page.args;
  const [move] = useState(() => createMoveHandler(page, meeting));
  const { selfMember, settings, groups } = meeting;
  // Evaluated on every render: the page closes when the user stops being host, or when a member's
  // free choice is switched off.
  useOpenWhile(page, selfMember.isHost || (member.isSelf && settings.value.is_allow_group_select === 1));
  const all = groups.group.value.group_list_info.map(optionOf);
  // Empty for a member without a group; the section '现在分组' is then left out.
  const current = all.filter(({ id }) => id === member.group_uuid);
  const others = all.filter(({ id }) => id !== member.group_uuid);
  return (
    <ChoicePanel
      page={page}
      title="移动到"
      subtitle={`将成员 ${member.username}`}
      sections={[
        ...(current.length ? [{ title: '现在分组', items: current }] : []),
        { title: '移动到', items: others },
      ]}
      chosen={[member.group_uuid]}
      confirm="确定"
      onDone={([group]) => group && move(group)}
    />
  );
});
