import { expect, test } from 'vitest';
import { askBeforeUnload, unloadWithoutAsking } from './unload';

test('asks before unsaved changes are lost, but not while the application itself navigates', () => {
  const form = new AbortController();
  askBeforeUnload(() => true, form.signal);
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(isAsked()).toBe(true);
  unloadWithoutAsking(() => expect(isAsked()).toBe(false));
  expect(isAsked()).toBe(true);
  form.abort();
  expect(isAsked()).toBe(false);
});
