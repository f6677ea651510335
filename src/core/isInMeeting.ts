import { computed } from '@preact/signals';
import { navigation } from './navigation';

/** Whether the user is in a meeting of the application, or joining one. */
export const isInMeeting = computed(() =>
  ['/MeetingConnecting', '/WaitingRoom', '/InMeeting'].some(navigation.has),
);
