import { liveChannel } from '#core/live/liveChannel';
import { caseTeams, rosterOversight } from './rosterOversight';
import { rosterOwnShifts } from './rosterOwnShifts';
import { rosterPlanning } from './rosterPlanning';

export { ROSTERS } from './rosterCalls';
export type { UnavailabilityReport } from './rosterOwnShifts';
export type { UnitType } from './rosterPlanning';
export type * from './rosterRecords';

/** Who works when: planning, one's own shifts, cover, attendance, people on call, and teams of theatre cases. */
export const rosterService = { ...rosterPlanning, ...rosterOwnShifts, ...rosterOversight, ...caseTeams };

type AnswerOf<Name extends keyof typeof rosterService> = Awaited<ReturnType<(typeof rosterService)[Name]>>;
export type CoverageSummary = AnswerOf<'getCoverageSummary'>;
export type AttendanceVariance = AnswerOf<'getAttendanceVariance'>;
export type CalloutHistory = AnswerOf<'getCalloutHistory'>;
export type FairnessRow = AnswerOf<'getFairnessLedger'>[number];
export type FairnessShare = AnswerOf<'getMyFairnessShare'>;
export type RatioComplianceRow = AnswerOf<'getRatioCompliance'>[number];
export type HppdFigures = AnswerOf<'getHppd'>;

/** The roster was changed, or somebody has clocked in or out. */
export const staffingLiveUpdates = liveChannel('/staffing', ['staffing:changed']);
