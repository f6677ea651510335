import type { Openings } from '../../../../tests/support/openings';
import { press } from '../../../../tests/support/steps';
import { newLiveOptions } from './liveOptions';

export default {
  '/LiveMeetOptions': { args: { value: newLiveOptions() } },
  '/LiveMeetInviteEdit': { over: '/LiveMeetOptions', by: (page) => press(page, '编辑') },
  '/SelectLiveInviteInfo': { over: '/LiveMeetInviteEdit', by: (page) => press(page, /显示人数/) },
} satisfies Openings;
