import { expect, test } from 'vitest';
import { routes } from '../screens/routes';
import protocol from './protocol.ts?raw';

const sources = import.meta.glob<string>(
  ['../**/*.{ts,tsx}', '!../**/*{routes,test,testing}.{ts,tsx}', '!./protocol.ts'],
  { query: '?raw', import: 'default', eager: true },
);

test('HostRoutes documents all pages that only a host app opens, or that convert its arguments', () => {
  // `Page<'/Name'>` is only a type. If it stayed in, every page would seem to be opened by the application.
  const code = Object.values(sources)
    .join('')
    .replace(/Page<'.*?'>/g, '');
  const forHost = routes.filter(({ name, fromHost }) => fromHost || !code.includes(`'${name}'`));
  const documented = [...protocol.matchAll(/^ {2}'(.+)'\(/gm)].map(([, name]) => name);
  expect(documented).toEqual(expect.arrayContaining(forHost.map(({ name }) => name)));
  expect(routes.map(({ name }) => name)).toEqual(expect.arrayContaining(documented));
  expect(forHost).toContainEqual(expect.objectContaining({ name: '/goToClient' }));
});
