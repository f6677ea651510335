import { expect, test } from 'vitest';
import { fromHost, toHost } from './galleryLayout';
import { MeetingLayoutViewModel } from './MeetingLayoutViewModel';

test.each([
  ['1', '9', false],
  ['1', '10', true],
  ['1', '100', true],
  ['1', '101', false],
  ['1', '0', false],
  ['0', '0', true],
])('the layout with `polling` %s and `pollTime` %s is valid: %s', (polling, pollTime, isValid) => {
  const viewModel = new MeetingLayoutViewModel();
  const layout = { layoutType: '6', polling, pollTime };
  viewModel.initData(fromHost(layout));
  expect(viewModel.isValid).toBe(isValid);
  expect(toHost(viewModel.result)).toEqual(layout);
});
