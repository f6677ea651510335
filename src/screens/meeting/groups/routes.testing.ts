/*
 * Tells the tests how to reach each group page: over which page it opens, with which arguments, or
 * by which presses. `createGroups` prepares the data that the group page and those opened over it
 * need.
 */
import type { Page } from 'playwright-core';
import type { Openings } from '../../../../tests/support/openings';
import { press } from '../../../../tests/support/steps';

/** Creates three groups with a member in each. */
async function createGroups(page: Page) {
  const data = { confid: '10000001', people: 3, still: true };
  await page.request.post(new URL('/dev/crowd', page.url()).href, { data });
  await press(page, '更多');
  // Matches either label, as the button may offer to create groups or to create them anew.
  await press(page, /创建分组|重新分组/);
  await press(page, '增加');
  await press(page, '增加');
  await press(page, '创建');
}

export default {
  '/CreateGroup': { over: '/InMeeting' },
  '/MeetingGroup': { over: '/InMeeting', by: createGroups },
  '/JoinSelectGroup': { over: '/MeetingGroup', args: { invited: false } },
  '/GroupSelectMember': { over: '/MeetingGroup' },
  '/GroupSet': { over: '/MeetingGroup', by: (page) => press(page, '分组设置') },
  '/CreateRadio': { over: '/InMeeting' },
  '/MoveGroupMember': {
    over: '/MeetingGroup',
    by: async (page) => {
      // These groups exist but haven't been started, so pressing a member opens the member's
      // actions first, and '移动到' is chosen there.
      await page.getByRole('listitem').getByRole('button').first().click();
      await press(page, '移动到');
    },
  },
  '/SelectMeetingGroup': {},
} satisfies Openings;
