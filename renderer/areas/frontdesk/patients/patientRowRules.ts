import { ED_STATUS_CHIPS } from '#areas/emergency/vocabulary';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { formatDay, parseMoment } from '#core/kit/dates';
import { patientAge } from '#ui/people/patientFacts';
import { formatGenderLabel } from '../shared/quick-view/quickViewTexts';

/**
 * What matters most about a patient: how they are where that is worrying, else how far their visit is. Empty while
 * nobody has said how they are.
 */
export function patientRowStatus({ isDeceased, condition, criticalFindings, stage }: DirectoryRow): string {
  if (isDeceased) return 'deceased';
  // What nobody has answered goes before the word that somebody chose earlier.
  if (criticalFindings.length > 0) return 'critical';
  if (condition === 'critical' || condition === 'warning') return condition;
  return stage || condition;
}

/** In a ward; also while the status tells of something more worrying. */
export const isAdmitted = (row: DirectoryRow): boolean => row.stage === 'admitted';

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

/** How far an emergency patient is; nothing for others. */
export function emergencyChip({ type, emergencyStage }: DirectoryRow): string | undefined {
  if (type !== 'ED') return undefined;
  const stage = emergencyStage || 'arrived';
  return ED_STATUS_CHIPS.has(stage) ? stage : undefined;
}

export const patientFacts = (row: DirectoryRow): string =>
  [row.mrn || row.veltoId || '—', patientAge(row) || '—', formatGenderLabel(row.gender)].join(' · ');

export const lastVisitText = ({ lastVisitDate }: DirectoryRow): string =>
  parseMoment(lastVisitDate) ? formatDay(lastVisitDate) : '—';

export interface OfferedActions {
  assignStaff: boolean;
  transfer: boolean;
  /** How the patient would come into a ward; nothing where that is not offered. */
  admit?: 'ed-to-ipd' | 'opd-to-ipd';
}

export function offeredActions(row: DirectoryRow): OfferedActions {
  const { type, isDeceased, doctorName, nurseName } = row;
  const canAdmit = !isAdmitted(row) && !isDeceased;
  return {
    assignStaff: !isDeceased && !(doctorName && nurseName),
    transfer: isAdmitted(row),
    admit: canAdmit && type === 'ED' ? 'ed-to-ipd' : canAdmit && type === 'OPD' ? 'opd-to-ipd' : undefined,
  };
}
