/*
 * Adds patients to a trial as candidates and moves them from stage to stage. Both ways write a
 * history entry together with the stage, so the log and the present state change in one step.
 * Study IDs are numbered within a trial, and the version of the criteria is stored with the
 * candidate at each step.
 */
import { randomUUID } from 'node:crypto';
import type { Stage } from '#areas/research/services/researchRules';
import type { Call } from '#servers/kit/routes';
import type { StoredCandidate } from '#servers/sample/research';
import {
  approvedCriteria,
  type Candidate,
  candidatesOf,
  criteriaFor,
  now,
  type Trial,
  trialsOf,
} from './unit';

/** The next study ID of a trial: "HT04-0183". */
function nextCode(call: Call, { _id, codePrefix }: Trial): string {
  // Takes what follows the last dash, so a prefix may hold dashes itself. An ending that is no
  // number counts as 0.
  const numbers = candidatesOf(call)
    .by('studyId', _id)
    .map(({ studyCode }) => Number(studyCode.split('-').at(-1)) || 0);
  // Goes by the highest number, not by how many there are, so gaps are not filled. The first
  // candidate gets 0101, and after 0182 comes 0183.
  return `${codePrefix}-${String(Math.max(100, ...numbers) + 1).padStart(4, '0')}`;
}

/** A patient becomes a candidate, known by a study ID from then on. */
export function addCandidate(
  call: Call,
  trial: Trial,
  patientId: string,
  more: Pick<StoredCandidate, 'source'> & Partial<StoredCandidate> & { note?: string },
): Candidate {
  // The note belongs to the log entry, so it is taken out before the other fields are spread over
  // the candidate's defaults.
  const { note, ...fields } = more;
  const { source } = fields;
  const first = {
    id: randomUUID(),
    at: now(),
    fromStage: null,
    toStage: 'identified' as const,
    note,
    reason: source,
    by: source === 'cohort' ? undefined : call.user._id,
  };
  return candidatesOf(call).add({
    studyId: trial._id,
    facilityId: trial.facilityId,
    patientId,
    studyCode: nextCode(call, trial),
    stage: 'identified',
    withdrawn: false,
    criteriaVersion: approvedCriteria(trial)?.version,
    answers: [],
    notes: [],
    history: [first],
    ...fields,
  });
}

/** Every way from one stage to another goes through here, so that the log lacks none. */
export function moveTo(
  call: Call,
  candidate: Candidate,
  toStage: Stage,
  reason?: string,
  note?: string,
): Candidate {
  // fromStage is read before the update below. The history is rebuilt from the candidate handed
  // in, so a stale copy would lose entries made since.
  const change = {
    id: randomUUID(),
    at: now(),
    fromStage: candidate.stage,
    toStage,
    reason,
    note,
    by: call.user._id,
  };
  return candidatesOf(call).update(candidate._id, {
    stage: toStage,
    criteriaVersion: criteriaFor(candidate, trialOfCandidate(call, candidate))?.version,
    screenFailReason: toStage === 'screen_failed' ? reason : undefined,
    history: [...candidate.history, change],
  });
}

export const trialOfCandidate = (call: Call, { studyId }: StoredCandidate): Trial =>
  trialsOf(call).need(studyId);
