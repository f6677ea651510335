import { accountRoutes } from './accounts';
import { avatarRoutes } from './avatars';
import { chatRoutes } from './chat';
import { configurationRoutes, templateRoutes } from './configuration';
import { controlRoutes } from './control';
import { devRoutes } from './dev';
import { groupRoutes } from './groups';
import { historyRoutes } from './history';
import { hostMeetingRoutes, webinarRoutes } from './hostMeetings';
import { invitationRoutes } from './invitations';
import { meetingRoutes } from './meetings';
import { memberRoutes } from './members';
import { recordingRoutes } from './recordings';
import { reservationRoutes } from './reservations';
import { signInRoutes } from './signIn';
import { webPageRoutes } from './webPages';

/** Everything that can be asked. The first row that fits a path answers it. */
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
  ...signInRoutes,
  ...hostMeetingRoutes,
  ...webinarRoutes,
  ...webPageRoutes,
  ...devRoutes,
];
