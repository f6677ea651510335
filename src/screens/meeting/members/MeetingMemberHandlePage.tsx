/*
 * Shows the sheet of actions for one member. `factsOf` condenses the state of the meeting into
 * plain values, `memberItems` turns these into sections of action names, and `memberActions`
 * supplies the title, icon and `run` for each name. The facts are worked out again at each render,
 * so the sections follow the meeting while the sheet is open.
 */
import type { ArgsOf } from '../../../core/navigation';
import { isRejected } from '../../../core/result';
import { userDefault } from '../../../core/UserDefault';
import type { Meeting } from '../../../meeting/Meeting';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';
import { inMeeting, useOpenWhile } from '../inMeeting';
import styles from './MeetingMemberHandlePage.module.css';
import { LeaderAvatar } from './MemberAvatar';
import { type Action, type MemberAction, memberActions } from './memberActions';
import { type HandleFacts, memberItems } from './memberItems';
import { nameAndRole } from './nameSuffix';

/**
 * `isHere` depends on the list from which the sheet was opened. For type `wait` the member is
 * looked up in the waiting room, so someone who has since been admitted no longer counts as here,
 * even though `memberList` now has them.
 */
function factsOf(meeting: Meeting, { type, model }: ArgsOf<'/MeetingMemberHandle'>): HandleFacts {
  const { members, waitingRoom, groups, meetingInfo, settings } = meeting;
  const listedMembers = type === 'wait' ? waitingRoom.waitingMembers : members.memberList;
  return {
    type,
    me: meeting.selfMember,
    member: model,
    isHere: listedMembers.value.some(({ memid }) => memid === model.memid),
    isLocked: members.lockedMemid.value === model.memid,
    memberCount: members.memberList.value.length,
    isMainMeeting: groups.isMainMeeting.value,
    isCreator: meetingInfo.value.creator === userDefault.userid.value,
    settings: settings.value,
  };
}

/**
 * Offers the actions that the user may apply to a member. They change with the roles and states of both, and the page
 * closes when none is left.
 */
export default inMeeting<'/MeetingMemberHandle'>(({ page, meeting }) => {
  const { type, model: member, opener } = page.args;
  const sections = memberItems(factsOf(meeting, page.args));
  useOpenWhile(page, sections.length > 0);
  const press = async (name: MemberAction) => {
    const { run, isAwaited }: Action = memberActions[name];
    // Most actions close the sheet before they run, so that a dialog or page they open doesn't
    // compete with it.
    if (!isAwaited) page.close();
    // For an awaited action this is the only close. A rejected result skips it, and the user can
    // try again from the same sheet.
    if (!isRejected(await run({ meeting, member, opener }))) page.close();
  };
  return (
    <Sheet
      page={page}
      title={nameAndRole(member)}
      subTitle={type === 'raise' ? `举手✋🏻:${member.handsup_reason}` : undefined}
      picture={<LeaderAvatar member={member} />}
    >
      {sections.map((section) => (
        <div key={section[0]} class={`${styles.section} ${section[0] === 'stopShare' ? styles.alarm : ''}`}>
          <OneMoreWidget
            tiles={section.map((action) => ({ action, ...memberActions[action] }))}
            onPressed={press}
          />
        </div>
      ))}
    </Sheet>
  );
});
