import { clock } from '../core/clock';
import { userDefault } from '../core/UserDefault';
import { showSystemBars } from './systemBars';

const BARS = { light: '#ffffff', dark: '#000000' };
const systemIsDark = () => matchMedia('(prefers-color-scheme: dark)');

/** A change of theme is remembered at once and seen a moment later. */
const THEME_DELAY = 250;

function show(dark: boolean) {
  const theme = dark ? 'dark' : 'light';
  document.documentElement.dataset.theme = theme;
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', BARS[theme]);
  showSystemBars(dark ? 'light' : 'dark', BARS[theme]);
}

/** Chooses between following the system and a theme of one's own. */
export function setTheme({
  followSystem,
  dark = systemIsDark().matches,
}: {
  followSystem: boolean;
  dark?: boolean;
}) {
  userDefault.isThemeFollowSystem.value = followSystem;
  userDefault.isDarkTheme.value = dark;
}

/** Shows the chosen theme, now and whenever it changes here or, while it is followed, in the system. */
export function watchTheme() {
  const follow = () => {
    if (userDefault.isThemeFollowSystem.value) userDefault.isDarkTheme.value = systemIsDark().matches;
  };
  follow();
  show(userDefault.isDarkTheme.value);
  let first = true;
  userDefault.isDarkTheme.subscribe((dark) => {
    if (!first) clock.after(THEME_DELAY, () => show(dark));
    first = false;
  });
  systemIsDark().addEventListener('change', follow);
}
