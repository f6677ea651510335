import { computed, effect, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { navigation, type Page } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { showSystemBars } from './systemBars';

const BARS = { light: '#ffffff', dark: '#000000' };
const systemIsDark = () => matchMedia('(prefers-color-scheme: dark)');

/** A change of theme is remembered at once and seen a moment later. */
const THEME_DELAY = 250;

/** Whether what lies below the system's bars is black: panels leave the page below them in sight. */
const isPageBlack = computed(() => {
  const inSight = ({ overlay, isBlack, view }: Page) => view.value && (isBlack || !overlay);
  return navigation.pages.value.filter(inSight).pop()?.isBlack ?? false;
});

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
  systemIsDark().addEventListener('change', follow);

  const isDark = signal(userDefault.isDarkTheme.value);
  userDefault.isDarkTheme.subscribe((chosen) => {
    clock.after(THEME_DELAY, () => {
      isDark.value = chosen;
    });
  });
  effect(() => {
    document.documentElement.dataset.theme = isDark.value ? 'dark' : 'light';
  });
  const bars = computed(() => (isDark.value || isPageBlack.value ? 'dark' : 'light'));
  effect(() => {
    document.querySelector('meta[name=theme-color]')?.setAttribute('content', BARS[bars.value]);
    showSystemBars(bars.value === 'dark' ? 'light' : 'dark', BARS[bars.value]);
  });
}
