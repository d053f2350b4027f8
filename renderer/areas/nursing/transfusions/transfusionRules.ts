import type { BloodIssueRecord, BloodUnit } from '#areas/laboratory/services/bloodBankService';
import { fromBloodComponentCode, fromBloodGroupCode } from '#areas/laboratory/vocabulary';
import type { Patient } from '#areas/patients/services/patient';
import { goesWith } from '#core/clinical/bloodGroups';
import { lengthText } from '#core/display/lengths';
import { asText } from '#core/kit/answers';
import { dateOnly, formatDay, formatTime, onHospitalClock, parseMoment } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { isIdentified } from '../medicines/round';
import { patientKey } from '../services/myPatients';
import { toLocalDateString } from '../services/shifts';
import type { PressedTimes } from './pressedTimes';

export const transfusionState = vocabulary({
  issued: ['Issued', 'info'],
  'in-progress': ['In progress'],
  transfused: ['Transfused', 'good'],
  returned: ['Returned', 'neutral'],
});

/** An issued unit that somebody has begun to give is in progress. */
export function stateOf({ status, transfusionStartedAt }: BloodIssueRecord): string {
  const word = asText(status).trim().toLowerCase() || 'issued';
  return word === 'issued' && transfusionStartedAt ? 'in-progress' : word;
}

export type TransfusionStep = 'start' | 'complete' | 'return' | 'reaction';

const STEPS: Record<string, TransfusionStep[]> = {
  issued: ['start', 'return', 'reaction'],
  'in-progress': ['complete', 'reaction'],
};

export const stepsOf = (record: BloodIssueRecord): TransfusionStep[] =>
  STEPS[stateOf(record)] ?? ['reaction'];

/** Waits at the bedside, or runs. */
export const isOpen = (record: BloodIssueRecord): boolean => stateOf(record) in STEPS;
export const patientIdOf = ({ transfusionRequest }: BloodIssueRecord): string =>
  asText(transfusionRequest?.patientId);

const unitName = ({ bloodUnit }: BloodIssueRecord) => asText(bloodUnit?.unitNumber);
const patientOf = ({ transfusionRequest }: BloodIssueRecord) =>
  asText(transfusionRequest?.patientNameSnapshot);

/** "Start transfusing unit BU-5100 for Mary Kila?" */
export function questionOf(step: TransfusionStep, record: BloodIssueRecord): string {
  // A unit's number is not parted at its hyphen.
  const unit = unitName(record).replaceAll('-', '\u2011');
  const patient = patientOf(record);
  const forWhom = patient && ` for ${patient}`;
  switch (step) {
    case 'start':
      return `Start transfusing ${unit ? `unit ${unit}` : 'this unit'}${forWhom}?`;
    case 'complete': {
      const about = patient && ` ${patient}${unit && `, unit ${unit}`}`;
      return record.adverseReactionNotes
        ? `Has this transfusion ended? The reaction stays on record.${about}`
        : `Mark this transfusion as complete?${about}`;
    }
    case 'return':
      return `Return unit ${unit} unused${forWhom}`;
    case 'reaction':
      return `For ${patient || 'this patient'}`;
  }
}

/** What is compared at the bedside: "Unit: O+ Packed Red Cells · Patient: O+". */
export function bloodText({ bloodUnit }: BloodIssueRecord, patientGroup: unknown): string {
  const group = fromBloodGroupCode(asText(bloodUnit?.bloodGroup)) || 'blood group not recorded';
  const unit = [group, fromBloodComponentCode(asText(bloodUnit?.component))].filter(Boolean).join(' ');
  return `Unit: ${unit} · Patient: ${fromBloodGroupCode(asText(patientGroup)) || 'blood group not recorded'}`;
}

const ORDER = ['in-progress', 'issued'];
const rankOf = (record: BloodIssueRecord) => {
  const place = ORDER.indexOf(stateOf(record));
  return place < 0 ? ORDER.length : place;
};

/** Her own patients' units come first, then those of others: what runs before what waits, since blood spoils while it does. */
export function byUrgency(
  records: readonly BloodIssueRecord[],
  own: ReadonlySet<string> | null = null,
): BloodIssueRecord[] {
  const isOwn = (record: BloodIssueRecord) => own?.has(patientKey(patientIdOf(record))) === true;
  const isOthers = (record: BloodIssueRecord) => Number(isOpen(record) && !isOwn(record));
  const isOver = (record: BloodIssueRecord) => Number(!isOpen(record));
  return records.toSorted(
    (a, b) =>
      isOver(a) - isOver(b) ||
      isOthers(a) - isOthers(b) ||
      rankOf(a) - rankOf(b) ||
      asText(a.issuedAt).localeCompare(asText(b.issuedAt)),
  );
}

/** "Medical Ward · MW-07"; a line never ends within the bed. */
export const placeIn = ({ transfusionRequest }: BloodIssueRecord): string =>
  [asText(transfusionRequest?.ward), asText(transfusionRequest?.bedNumber).replaceAll('-', '\u2011')]
    .filter(Boolean)
    .join(' · ');

/** Out of the refrigerator for longer, blood is not begun with. */
const MOST_BEFORE_START = 30 * 60_000;
/** So long may a unit run. */
const MOST_RUNNING = 4 * 3_600_000;

const timeOf = (time: unknown) => parseMoment(asText(time))?.getTime();

/** A patient's unit that was not tolerated: the others may do the same. */
export const reactionOf = (
  record: BloodIssueRecord,
  all: readonly BloodIssueRecord[],
): BloodIssueRecord | undefined => {
  const patientId = patientIdOf(record);
  return patientId === ''
    ? undefined
    : all.find(each => each !== record && each.adverseReactionNotes && patientIdOf(each) === patientId);
};

/** What speaks against beginning with a unit now; each is a sentence of its own. */
export function dangersOf(
  record: BloodIssueRecord,
  patient: Patient | undefined,
  all: readonly BloodIssueRecord[],
  now: number,
): string[] {
  const patientGroup = patient?.bloodGroup;
  const { bloodUnit, issuedAt } = record;
  // The last day counts until midnight.
  const expires = dateOnly(asText((bloodUnit as BloodUnit | undefined)?.expiryDate));
  const wait = now - (timeOf(issuedAt) ?? now);
  const reaction = reactionOf(record, all);
  const running = all.find(
    each => each !== record && patientIdOf(each) === patientIdOf(record) && stateOf(each) === 'in-progress',
  );
  const groups = [bloodUnit?.bloodGroup, patientGroup].map(group => fromBloodGroupCode(asText(group)));
  return [
    !(patient && isIdentified(patient)) &&
      "The patient's record could not be read, and with it their blood group: compare it on paper.",
    goesWith(bloodUnit ?? {}, patientGroup) === false &&
      `This blood does not go with the patient's own: ${groups.join(' for ')}.`,
    expires !== '' &&
      expires < toLocalDateString(onHospitalClock(now)) &&
      `It expired on ${formatDay(expires)}.`,
    wait > MOST_BEFORE_START && `It left the blood bank ${lengthText(wait / 60_000)} ago.`,
    // Of a reaction nobody could tell which of them caused it.
    running && patientIdOf(record) !== '' && `${unitName(running) || 'Another unit'} is still running.`,
    reaction &&
      `The patient did not tolerate ${unitName(reaction) || 'another unit'}: ${reaction.adverseReactionNotes}`,
  ].filter(danger => typeof danger === 'string');
}

const FEW_MINUTES = 5 * 60_000;

/**
 * "Started 03:47, on record 06:47": of what was pressed without a connection the server knows only when it heard. The
 * chart on paper needs both.
 */
export function lateEntryOf(
  { transfusionStartedAt, completedAt }: BloodIssueRecord,
  pressed: PressedTimes,
): string {
  const told = (word: string, own: string | undefined, record: unknown) => {
    const [at, heard] = [timeOf(own), timeOf(record)];
    return at !== undefined && heard !== undefined && heard - at > FEW_MINUTES
      ? `${word} ${formatTime(own)}, on record ${formatTime(asText(record))}`
      : undefined;
  };
  return [told('Started', pressed.start, transfusionStartedAt), told('Ended', pressed.complete, completedAt)]
    .filter(Boolean)
    .join('. ');
}

/** "Running for 4 h 10 min", and whether that is too long. */
export function runningOf(
  record: BloodIssueRecord,
  now: number,
  /** When it was really begun, where the server heard of it later. */
  pressed?: string,
): { text: string; isLong: boolean } | undefined {
  const began = timeOf(pressed) ?? timeOf(record.transfusionStartedAt);
  if (began === undefined || stateOf(record) !== 'in-progress') return undefined;
  const length = Math.max(0, now - began);
  return { text: `Running for ${lengthText(length / 60_000)}`, isLong: length >= MOST_RUNNING };
}
