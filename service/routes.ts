import { accountRoutes } from './requests/accounts';
import { avatarRoutes } from './requests/avatars';
import { chatRoutes } from './requests/chat';
import { configurationRoutes, templateRoutes } from './requests/configuration';
import { controlRoutes } from './requests/control';
import { devRoutes } from './requests/dev';
import { groupRoutes } from './requests/groups';
import { historyRoutes } from './requests/history';
import { hostMeetingRoutes, webinarRoutes } from './requests/hostMeetings';
import { invitationRoutes } from './requests/invitations';
import { meetingRoutes } from './requests/meetings';
import { memberRoutes } from './requests/members';
import { recordingRoutes } from './requests/recordings';
import { reservationRoutes } from './requests/reservations';
import { rollCallRoutes } from './requests/rollCalls';
import { webPageRoutes } from './requests/webPages';

/** All routes. The first one that matches a path handles the request. */
export const routes = [
  ...accountRoutes,
  ...avatarRoutes,
  ...configurationRoutes,
  ...templateRoutes,
  ...reservationRoutes,
  ...invitationRoutes,
  ...groupRoutes,
  ...meetingRoutes,
  ...memberRoutes,
  ...controlRoutes,
  ...chatRoutes,
  ...historyRoutes,
  ...recordingRoutes,
  ...rollCallRoutes,
  ...hostMeetingRoutes,
  ...webinarRoutes,
  ...webPageRoutes,
  ...devRoutes,
];
