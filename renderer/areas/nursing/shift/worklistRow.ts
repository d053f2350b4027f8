import { levelOf } from '#areas/emergency/vocabulary';
import { gravityOf } from '#core/clinical/conditionWords';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import type { ShiftBed } from '../services/activeShift';
import { type ListedPatient, listedPatientOf } from '../services/listedPatient';

export type AcuityLabel = 'Critical' | 'Blocked' | 'High' | 'Urgent' | 'Medium' | 'Review' | 'Stable';

/** The heavier, the further up. */
export const ACUITY_WEIGHTS: Readonly<Record<AcuityLabel, number>> = {
  Critical: 4,
  Blocked: 4,
  High: 3,
  Urgent: 3,
  Medium: 2,
  Review: 2,
  Stable: 1,
};

/** A patient in a nurse's worklist. */
export interface NurseRow extends ListedPatient {
  acuity?: AcuityLabel;
  /** Named by her care team only, in no list of the hospital. */
  isCareAssignedOnly: boolean;
  /** Measured here, and not sent yet. */
  waitingReadings?: readonly Fields[];
  /** Recorded here, and not sent yet. */
  waitingDoses?: number;
  /** In a bed that she covers in this shift. */
  shiftBed?: ShiftBed;
}

const isAcuity = (word: string): word is AcuityLabel => Object.hasOwn(ACUITY_WEIGHTS, word);

function acuityOf(row: ListedPatient): AcuityLabel | undefined {
  const { acuityWords, condition, status, criticalFindings, isDeceased } = row;
  const level = row.type === 'ED' ? levelOf(row.triage) : undefined;
  // What nobody has answered goes before any word that was chosen earlier.
  if ((criticalFindings.length > 0 || level === 1) && !isDeceased) return 'Critical';
  const given = acuityWords.map(word => capital(word.toLowerCase())).find(isAcuity);
  if (given) return given;
  const gravity = gravityOf(condition || status);
  if (gravity === 'critical') return 'Critical';
  if (level === 2 && !isDeceased) return 'Urgent';
  return gravity && 'High';
}

/** With what was found of them elsewhere: an older list may know only the first of several. */
export const withFindings = (row: NurseRow, criticalFindings: readonly string[] = []): NurseRow => {
  if (criticalFindings.length === 0) return row;
  const found = { ...row, criticalFindings: [...new Set([...criticalFindings, ...row.criticalFindings])] };
  return { ...found, acuity: acuityOf(found) };
};

/** A hospital's list is long, and most of it is the same whenever it is read, or a screen opened again. */
const known = new WeakMap<Fields, NurseRow>();

export function normalizeNurseRow(source: Fields): NurseRow {
  const before = known.get(source);
  if (before) return before;
  const row = listedPatientOf(source);
  const name = row.name || 'Unknown';
  const found = { ...row, name, mrn: row.mrn || 'N/A', acuity: acuityOf(row), isCareAssignedOnly: false };
  known.set(source, found);
  return found;
}

/** Somebody in one of her beds, as the board of her shift knows them. */
export const rowOfBed = (bed: ShiftBed): NurseRow =>
  normalizeNurseRow({
    ...bed.patient,
    _id: bed.patientId,
    patientId: bed.patientId,
    name: bed.patientName,
    type: 'IPD',
    ward: bed.wardName,
    bed: bed.bedNumber,
    admissionId: bed.admissionId,
    latestVitals: bed.vitals,
  });

export const keyOfRow = (row: Pick<NurseRow, '_id'>): string => asText(idOf(row)).trim().toLowerCase();
