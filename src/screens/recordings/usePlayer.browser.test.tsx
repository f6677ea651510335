import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { userDefault } from '../../core/UserDefault';
import { usePlayer } from './usePlayer';

test('renews the cookie of a recording together with the sign-in, because the rest of the file is loaded later', async () => {
  userDefault.open(localStorage);
  userDefault.sessionid.value = 'first';
  const setCookie = vi.spyOn(document, 'cookie', 'set').mockReturnValue();
  const Player = () => <video muted ref={usePlayer<HTMLVideoElement>('/1.mp4').ref} />;
  render(<Player />, document.body);
  const cookie = () => setCookie.mock.lastCall?.[0];
  await expect.poll(cookie).toContain('sessionid=first;');
  userDefault.sessionid.value = 'renewed';
  await expect.poll(cookie).toContain('sessionid=renewed;');
  render(null, document.body);
  setCookie.mockRestore();
});
