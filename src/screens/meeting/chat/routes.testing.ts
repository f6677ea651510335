import type { Openings } from '../../../../tests/support/openings';
import { press } from '../../../../tests/support/steps';

export default {
  '/MeetingChat': { over: '/InMeeting' },
  '/MeetChatSelect': { over: '/MeetingChat', by: (page) => press(page, /发送消息给/) },
  '/WaitRoomChat': { over: '/WaitingRoom', by: (page) => press(page, '聊天') },
  '/LiveMeetChat': {},
} satisfies Openings;
