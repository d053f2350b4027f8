import { liveChannel } from '#core/live/liveChannel';
import { caseTeams, rosterOversight } from './rosterOversight';
import { rosterOwnShifts } from './rosterOwnShifts';
import { rosterPlanning } from './rosterPlanning';

export { ROSTERS } from './rosterCalls';
export type { DayRange, UnavailabilityReport } from './rosterOwnShifts';
export type { UnitType } from './rosterPlanning';
export type * from './rosterRecords';

/** Who works when: planning, one's own shifts, cover, attendance, people on call, and teams of theatre cases. */
export const rosterService = { ...rosterPlanning, ...rosterOwnShifts, ...rosterOversight, ...caseTeams };

/** The roster was changed, or somebody has clocked in or out. */
export const staffingLiveUpdates = liveChannel('/staffing', ['staffing:changed']);
