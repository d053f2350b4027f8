import type { BloodIssueRecord } from '#areas/laboratory/services/bloodBankService';
import { fromBloodComponentCode, fromBloodGroupCode } from '#areas/laboratory/vocabulary';
import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

export const transfusionState = vocabulary({
  issued: ['Issued', 'info'],
  'in-progress': ['In progress', 'violet'],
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
  const unit = unitName(record);
  const patient = patientOf(record);
  const forWhom = patient && ` for ${patient}`;
  switch (step) {
    case 'start':
      return `Start transfusing ${unit ? `unit ${unit}` : 'this unit'}${forWhom}?`;
    case 'complete':
      return `Mark this transfusion as complete?${patient && ` ${patient}${unit && `, unit ${unit}`}`}`;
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

/** What runs comes first, then what waits; blood spoils while it does. */
export const byUrgency = (records: readonly BloodIssueRecord[]): BloodIssueRecord[] =>
  records.toSorted((a, b) => rankOf(a) - rankOf(b) || asText(a.issuedAt).localeCompare(asText(b.issuedAt)));
