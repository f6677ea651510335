import { beforeEach, expect, test } from 'vitest';
import { navigation, type Page, type PageView, type Route } from './navigation';

type Load = { name: string; done: () => void; fail: () => void };
const loads: Load[] = [];
const View: PageView<never> = () => null;
const row = (name: string, options: Partial<Route> = {}): Route => ({
  name,
  load: () =>
    new Promise((done, fail) => {
      loads.push({ name, done: () => done({ default: View }), fail: () => fail(new Error('offline')) });
    }),
  ...options,
});
const open = (name: string) => navigation.openForHost(name);
const push = navigation.push as unknown as (name: string) => Page;
const replace = navigation.replace as unknown as (old: Page, name: string) => Page;
const replaceAll = navigation.replaceAll as unknown as (name: string) => Page;
const names = () => navigation.pages.value.map(({ name }) => name).join(' ');
const failures: string[] = [];
navigation.use([row('/a'), row('/b'), row('/panel', { overlay: true }), row('/c')], ({ name }) =>
  failures.push(name),
);

beforeEach(() => {
  loads.length = 0;
  failures.length = 0;
  replaceAll('/a');
});

test('adds a page to the stack before its code is loaded, and closes it only once', async () => {
  const panel = push('/panel');
  open('/b');
  expect(names()).toBe('/a /panel /b');
  panel.close('first' as never);
  panel.close('second' as never);
  expect(names()).toBe('/a /b');
  expect(await panel.result).toBe('first');
  expect(panel.signal.aborted).toBe(true);
  loads.find(({ name }) => name === '/panel')?.done();
  expect(names()).toBe('/a /b');
});

test('a step back calls the handlers of overlays, then `onBack` of the top page, and never closes the last page', () => {
  const layer = new AbortController();
  const called: string[] = [];
  navigation.pages.value[0]!.onBack = () => called.push('/a') > 0;
  const top = push('/b');
  top.onBack = () => called.push('/b') < 3;
  navigation.onBack(() => called.push('layer') > 0, layer.signal);
  navigation.back();
  layer.abort();
  navigation.back();
  expect(names()).toBe('/a /b');
  navigation.back();
  expect(names()).toBe('/a');
  navigation.pages.value[0]!.onBack = undefined;
  navigation.back();
  expect([names(), called.join(' ')]).toEqual(['/a', 'layer /b /b']);
});

test('popUntil and replaceAll close pages without a result', async () => {
  const result = open('/b');
  open('/panel');
  open('/c');
  navigation.popUntil('/nowhere');
  expect(names()).toBe('/a /b /panel /c');
  navigation.popUntil('/b');
  expect(names()).toBe('/a /b');
  replaceAll('/c');
  expect([names(), await result]).toEqual(['/c', undefined]);
});

test('a page that goes back several steps leaves the pages in front of it open', () => {
  open('/b');
  const panel = push('/panel');
  open('/c');
  panel.backTo('/nowhere');
  panel.backTo('/c');
  expect(names()).toBe('/a /b /panel /c');
  panel.backTo('/a');
  expect(names()).toBe('/a /c');
});

test('replacing a page keeps the pages in front of it, and the only page stays open', () => {
  const first = navigation.pages.value[0]!;
  const panel = push('/panel');
  replace(first, '/b');
  expect([names(), first.signal.aborted]).toEqual(['/b /panel', true]);
  navigation.pages.value[0]!.close();
  panel.close();
  expect([names(), panel.signal.aborted]).toEqual(['/panel', false]);
});

test('closes a page that cannot be loaded, and ignores an unknown route', async () => {
  open('/b');
  loads.find(({ name }) => name === '/b')?.fail();
  await expect.poll(names).toBe('/a');
  expect(failures).toEqual(['/b']);
  expect(await open('/B')).toBeUndefined();
  open('/b/');
  expect(names()).toBe('/a /b');
});
