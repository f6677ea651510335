/*
 * Tests the view model for creating groups against a test meeting with a spied request. The first
 * test walks through typed and stepped group numbers, the second checks when the request is sent
 * and with which values.
 */
import { expect, test, vi } from 'vitest';
import { aMeeting } from '../../../meeting/testing';
import { CreateGroupViewModel } from './CreateGroupViewModel';

function openCreateGroup(memberCount: number) {
  const meeting = aMeeting();
  // One fewer than `memberCount`, because 'self' is added as well.
  const others = Array.from({ length: memberCount - 1 }, (_, at) => ({ memid: `m${at}` }));
  meeting.members.add([{ memid: 'self', role: 1 }, ...others]);
  // The promise never settles, so the request remains pending and a second click meets a model
  // that is still busy.
  const create = vi.spyOn(meeting.groups, 'createMeetingGroup').mockReturnValue(new Promise(() => {}));
  const page = { close: vi.fn(), signal: new AbortController().signal };
  return { model: new CreateGroupViewModel(page, meeting), create };
}

test('keeps the number of groups between 1 and 50, and shows how many members each group gets', () => {
  const { model } = openCreateGroup(11);
  const { groupNum, personNum } = model;
  const seen = [['1', 10]];
  // Texts stand for typing into the field, numbers for presses on the step buttons.
  for (const change of ['3', '5', '', 1, -1, -1, '50', 1, -1, '60', -1, '0'] as const) {
    if (typeof change === 'string') groupNum.value = change;
    else model.step(change);
    seen.push([groupNum.value, personNum.value]);
  }
  // Each pair is groups:members. Ten others in 3 groups give 4, rounded up. An empty field keeps
  // the last 2. A typed 60 stays until the next step brings it to 50, while a typed 0 becomes 1 at
  // once.
  expect(seen.map((one) => one.join(':')).join(' ')).toBe(
    '1:10 3:4 5:2 :2 1:10 1:10 1:10 50:1 50:1 49:1 60:1 50:1 1:10',
  );
});

test('sends one request with the chosen options, and none for an invalid number of groups', () => {
  const { model, create } = openCreateGroup(1);
  // With nobody but the user there is no one to distribute.
  expect(model.personNum.value).toBe(0);
  for (const wrong of ['', '51']) {
    model.groupNum.value = wrong;
    model.clickCreate();
  }
  expect(create).not.toHaveBeenCalled();
  model.groupNum.value = '50';
  model.allotType.value = 2;
  model.createType.value = 1;
  model.clickCreate();
  model.clickCreate();
  // Of the two clicks one request results. The chosen `allotType` 2 is sent as 3, and `createType`
  // 1 as true.
  expect(create.mock.calls).toEqual([[50, 3, true]]);
});
