import { useEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { prepareMeeting } from './enterMeeting';

/** Once the page itself stands there is time to load what comes next. */
const IDLE_AFTER = 500;

/** For pages from which people enter a meeting. */
export const usePreparedMeeting = () => useEffect(() => clock.after(IDLE_AFTER, prepareMeeting), []);
