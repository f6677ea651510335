import { useEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { preloadMeeting } from './enterMeeting';

/** After this time, the page itself has usually loaded. */
const PRELOAD_DELAY_MS = 500;

/** Preloads the code of a running meeting on pages from which the user can join one. */
export const usePreloadedMeeting = () => useEffect(() => clock.after(PRELOAD_DELAY_MS, preloadMeeting), []);
