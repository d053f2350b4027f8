import { routeCalls } from '#core/kit/routeCalls';
import { ROSTER_ROUTES } from './rosterRoutes';

/** What screens that show rosters follow: `useLoaded({ changes: [ROSTERS] })`. */
export const ROSTERS = 'rosters';

/** A shift is promised to people at once: what is written goes `online` and never waits on a device. */
export const rosters = routeCalls(ROSTER_ROUTES, { collection: ROSTERS, changes: [], ofRecord: true });
