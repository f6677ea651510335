import type { Page } from '../../core/navigation';
import { MyTextButton } from '../../ui/buttons';

/** For the time being, who is in the meeting. */
export default function InRoomPage({ page }: { page: Page<'/InMeeting'> }) {
  const { meeting } = page.args;
  const leave = () => meeting.leaveMeeting();
  page.onBack = () => {
    leave();
    return true;
  };
  return (
    <main>
      <h1>{meeting.meetingInfo.value.theme}</h1>
      <ul>
        {meeting.members.memberList.value.map((member) => (
          <li key={member.memid}>{member.username}</li>
        ))}
      </ul>
      <MyTextButton onClick={leave}>离开</MyTextButton>
    </main>
  );
}
