import { formatTriageLevel } from '#areas/emergency/services/triageLevels';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { statedAge } from '#core/display/ages';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDay, parseMoment } from '#core/kit/dates';
import { formatGenderLabel } from '../shared/quick-view/quickViewTexts';
import type { DirectoryRow } from './directoryRow';

const lower = (value: unknown) => asText(value).trim().toLowerCase();
const inner = (value: unknown): Fields => (isRecord(value) ? value : {});

/** "IPD", "OPD" or "ED"; empty for somebody who is not here now. */
export function encounterTypeOf(row: DirectoryRow): string {
  const type = asText(firstOf(row.type, row.activeEncounter?.type)).toUpperCase();
  if (type === 'NONE') return '';
  return type === 'EMERGENCY' ? 'ED' : type;
}

const stageOf = ({ activeEncounter }: DirectoryRow): string => {
  const status = lower(activeEncounter?.status);
  return status === 'none' ? '' : status;
};

/**
 * What matters most about a patient: how they are where that is worrying, else how far their visit is. Empty while
 * nobody has said how they are.
 */
export function patientRowStatus(row: DirectoryRow): string {
  if (isPatientDeceased(row)) return 'deceased';
  const condition = lower(row.condition);
  if (condition === 'critical' || condition === 'warning') return condition;
  return stageOf(row) || condition;
}

/** In a ward; also while the status tells of something more worrying. */
export const isAdmitted = (row: DirectoryRow): boolean => stageOf(row) === 'admitted';

const TONES: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries({
    critical: ['critical', 'deceased', 'absconded', 'left_without_treatment'],
    admitted: ['admitted'],
    stable: ['stable', 'completed', 'discharge_ready', 'recovering'],
    treatment: [
      'in_consultation',
      'in treatment',
      'treatment_in_progress',
      'observation',
      'arrived',
      'triaged',
      'checked_in',
    ],
    warning: ['warning', 'review', 'scheduled', 'draft'],
  }).flatMap(([tone, statuses]) => statuses.map(status => [status, tone])),
);

export const patientStatusBadgeClass = (status: string): string =>
  `pt-status-badge pt-status-${TONES[status.toLowerCase()] ?? 'default'}`;

/** "treatment_in_progress" reads "Treatment In Progress". */
export const statusText = (status: string): string =>
  status.replaceAll('_', ' ').replace(/(^|\s)\S/g, letter => letter.toUpperCase());

const ED_CHIPS: Readonly<Record<string, string>> = {
  arrived: 'Needs Triage',
  triaged: 'Triaged',
  treatment_in_progress: 'Treating',
  observation: 'Observation',
  admitted: 'Admitted',
  discharged: 'Discharged',
};

/** How far an emergency patient is; nothing for others. */
export function emergencyChip(row: DirectoryRow): string | undefined {
  if (encounterTypeOf(row) !== 'ED') return undefined;
  const { emergencyVisit, edStatus, activeEncounter, status } = row;
  const stages = [
    inner(emergencyVisit).status,
    edStatus,
    activeEncounter?.edStatus,
    activeEncounter?.status,
    status,
  ];
  const stage = lower(firstOf(...stages)) || 'arrived';
  return Object.hasOwn(ED_CHIPS, stage) ? ED_CHIPS[stage] : undefined;
}

const NOTHING = ['', 'N/A', '--', '—'];
const given = (...values: unknown[]): string =>
  values.map(value => asText(value).trim()).find(text => !NOTHING.includes(text)) ?? '';

function placeOf(row: DirectoryRow): string {
  const stay = inner(row.activeEncounter);
  const bed = [row.bed as unknown, stay.bed].find(isRecord) ?? {};
  const admission = inner(row.activeAdmission);
  const ward = given(
    ...[row.wardName, row.ward, bed.wardName, stay.wardName, stay.ward],
    ...[inner(row.bedAssignment).ward, admission.ward],
  );
  const number = given(row.bedNumber, bed.bedNumber, stay.bedNumber, row.bed, admission.bedNumber);
  return [ward, number && `No.${number}`].filter(Boolean).join(' · ');
}

function triageOf(row: DirectoryRow): string {
  const levels = [row, inner(row.activeEncounter), inner(row.activeEdVisit)].flatMap(
    ({ priority, triageCategory, triageLevel }) => [priority, triageCategory, triageLevel],
  );
  const level = given(...levels);
  return !level || /^triage/i.test(level) ? level : `Triage ${level}`;
}

/** Where the patient is: the bed of a ward, else how urgent an emergency is, else the clinic. */
export function patientWardLabel(row: DirectoryRow): string {
  const { wardDisplay, wardInfo, activeEncounter, activeOpdVisit, clinic } = row;
  const label =
    asText(firstOf(wardDisplay, wardInfo)) ||
    given(activeEncounter?.wardDisplay, activeEncounter?.wardInfo) ||
    placeOf(row) ||
    triageOf(row) ||
    given(clinic, activeEncounter?.clinic, inner(activeOpdVisit).clinic);
  return formatTriageLevel(label) || '—';
}

export const patientFacts = (row: DirectoryRow): string =>
  [
    given(row.mrn, row.veltoId, row.patientId) || '—',
    statedAge(given(row.age)) || '—',
    formatGenderLabel(row.gender),
  ].join(' · ');

export const lastVisitText = ({ lastVisitDate }: DirectoryRow): string =>
  parseMoment(lastVisitDate) ? formatDay(lastVisitDate) : '—';

export interface OfferedActions {
  assignStaff: boolean;
  transfer: boolean;
  /** How the patient would come into a ward; nothing where that is not offered. */
  admit?: 'ed-to-ipd' | 'opd-to-ipd';
}

export function offeredActions(row: DirectoryRow): OfferedActions {
  const { assignedDoctor, assignedNurse } = row.activeEncounter ?? {};
  const isDeceased = patientRowStatus(row) === 'deceased';
  const type = encounterTypeOf(row);
  const canAdmit = !isAdmitted(row) && !isDeceased;
  return {
    assignStaff: !isDeceased && !(assignedDoctor?.name && assignedNurse?.name),
    transfer: isAdmitted(row),
    admit: canAdmit && type === 'ED' ? 'ed-to-ipd' : canAdmit && type === 'OPD' ? 'opd-to-ipd' : undefined,
  };
}
