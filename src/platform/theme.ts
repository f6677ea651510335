import { computed, effect, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { navigation, type Page } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { showSystemBars } from './systemBars';

const BAR_COLOURS = { light: '#ffffff', dark: '#000000' };
const systemIsDark = () => matchMedia('(prefers-color-scheme: dark)');

/** The new theme is stored at once, and applied after this delay. */
const THEME_DELAY_MS = 250;

/**
 * Whether the page behind the system's bars is black. A panel doesn't count, because the page behind it stays visible.
 */
const isPageBlack = computed(() => {
  const isBehindBars = ({ options, view }: Page) => view.value && (options.isBlack || !options.overlay);
  return navigation.pages.value.filter(isBehindBars).pop()?.options.isBlack ?? false;
});

/** Follows the theme of the system, or sets one. */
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

/** Applies the theme at once, and whenever it changes in the settings or in the system. */
export function watchTheme() {
  const followSystemTheme = () => {
    if (userDefault.isThemeFollowSystem.value) userDefault.isDarkTheme.value = systemIsDark().matches;
  };
  followSystemTheme();
  systemIsDark().addEventListener('change', followSystemTheme);

  const isDark = signal(userDefault.isDarkTheme.value);
  userDefault.isDarkTheme.subscribe((value) => {
    clock.after(THEME_DELAY_MS, () => {
      isDark.value = value;
    });
  });
  effect(() => {
    document.documentElement.dataset.theme = isDark.value ? 'dark' : 'light';
  });
  const barTheme = computed(() => (isDark.value || isPageBlack.value ? 'dark' : 'light'));
  effect(() => {
    document.querySelector('meta[name=theme-color]')?.setAttribute('content', BAR_COLOURS[barTheme.value]);
    showSystemBars(barTheme.value === 'dark' ? 'light' : 'dark', BAR_COLOURS[barTheme.value]);
  });
}
