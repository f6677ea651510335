import type { Page } from 'playwright-core';
import type { Openings } from '../../../../tests/support/openings';
import { closed, open, press } from '../../../../tests/support/steps';

/** Opens the list with a phone number that couldn't be reached. */
async function openAfterCall(page: Page) {
  await open(page, '/DialInvite');
  for (const digit of '13911112222') await press(page, new RegExp(`^${digit}`));
  await press(page, '呼叫');
  await closed(page, '/DialInvite');
  await press(page, '参会人');
  await page.getByText('再次呼叫', { exact: true }).waitFor();
}

export default {
  '/MeetingMember': { over: '/InMeeting', by: openAfterCall },
  '/MeetingMemberHandle': { over: '/MeetingMember', by: (page) => press(page, /^张三/) },
} satisfies Openings;
