/*
 * Derives what the emergency screens show from a BoardVisit: time since arrival, boarding and
 * overnight counts, critical values, and the words for stage and wait. The functions keep no
 * state. Those that depend on the time take it as now, so one moment can serve a whole list.
 */
import { criticalFindings } from '#areas/emergency/services/criticalFindings';
import { ED_VISIT_STATUSES, levelOf } from '#areas/emergency/vocabulary';
import { lengthText } from '#core/display/lengths';
import { parseMoment } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { patientName } from '#ui/people/patientFacts';
import type { BoardVisit } from './emergencyRecords';

/** Whoever is still there by then needs a bed, not a stretcher. */
export const EMERGENCY_BOARDING_MINUTES = 1440;

/** Since somebody came; 0 where nobody knows when. */
function minutesHere({ arrivalDate }: Pick<BoardVisit, 'arrivalDate'>, now: number): number {
  // An arrival later than now counts as 0, not as a negative time, and part minutes are dropped:
  // 90 seconds give 1.
  const came = parseMoment(arrivalDate)?.getTime();
  return came === undefined ? 0 : Math.max(0, Math.floor((now - came) / 60_000));
}

/**
 * Exactly 1440 minutes is not boarding yet; 1441 is.
 */
export const isBoarding = (visit: Pick<BoardVisit, 'arrivalDate'>, now: number): boolean =>
  minutesHere(visit, now) > EMERGENCY_BOARDING_MINUTES;

/** What triage measured and is critical at this age: "SpO₂ 82 %". */
export const criticalValues = (visit: BoardVisit): string[] =>
  criticalFindings({ ...visit, patient: { dateOfBirth: visit.dateOfBirth, pregnancy: visit.pregnancy } });

/**
 * Either sign is enough, since the wait can be absent while the status is set.
 */
export const isOvernight = ({ wait, status }: BoardVisit): boolean =>
  wait?.stage === 'observation' || status === 'observation';

/** What the server leaves to the screen. */
export const ownCounts = (visits: readonly BoardVisit[], now: number) => ({
  boarding: visits.filter(visit => isBoarding(visit, now)).length,
  overnight: visits.filter(isOvernight).length,
  level2Breaches: visits.filter(({ priority, wait }) => levelOf(priority) === 2 && wait?.breached).length,
  longestWait: Math.max(0, ...visits.map(visit => minutesHere(visit, now))),
});

/** Stages that have no status of their own. */
const STAGES: Readonly<Record<string, string>> = {
  triage: ED_VISIT_STATUSES.label('arrived'),
  awaiting_triage: ED_VISIT_STATUSES.label('arrived'),
  treatment: 'Waits for treatment',
  awaiting_treatment: 'Waits for treatment',
  triaged: 'Waits for treatment',
  boarding: 'Waits for a bed',
};
export const stageText = (stage: string): string =>
  STAGES[stage] ??
  (ED_VISIT_STATUSES.has(stage) ? ED_VISIT_STATUSES.label(stage) : stage.replaceAll('_', ' '));

/** "45 min / 30 min — past target" */
export function waitingText({ wait }: Pick<BoardVisit, 'wait'>): string {
  // Zero minutes is a real wait and gets past this check; just a missing number becomes a dash.
  if (wait?.waitingMinutes === undefined) return '—';
  const target = wait.targetMinutes === undefined ? '' : ` / ${wait.targetMinutes} min`;
  return `${lengthText(wait.waitingMinutes)}${target}${wait.breached ? ' — past target' : ''}`;
}

/**
 * The fields are joined by spaces into one text, so a search can match any of them.
 */
export const findVisits = (visits: readonly BoardVisit[], search: string): BoardVisit[] =>
  visits.filter(visit =>
    holdsTyped(
      [patientName(visit), visit.chiefComplaint, visit.visitNumber, visit.deptRegNo].join(' '),
      search,
    ),
  );
