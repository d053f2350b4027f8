import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyService';
import { type Admission, isActiveAdmission } from '#areas/inpatient/services/inpatientAdmissionsService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

export type EncounterType = 'IPD' | 'OPD' | 'ED';

const PATIENT_TYPES: Record<string, EncounterType> = {
  IPD: 'IPD',
  INPATIENT: 'IPD',
  ADMISSION: 'IPD',
  OPD: 'OPD',
  OUTPATIENT: 'OPD',
  ED: 'ED',
  ER: 'ED',
  EMERGENCY: 'ED',
};

export const encounterTypeOf = (value: unknown): EncounterType | undefined =>
  PATIENT_TYPES[asText(value).trim().toUpperCase()];

/** Where the patient is now. */
export interface PresentEncounter {
  type?: EncounterType;
  admissionId?: string;
  emergencyVisitId?: string;
}

interface EncounterSources {
  /** The patient's record, or the row that was opened. */
  view: Fields;
  /** Undefined when they could not be loaded. */
  admissions?: readonly Admission[];
  emergencyVisits?: readonly EmergencyVisit[];
}

/** The encounter that a record names itself, where it is of the type asked for. */
export function namedEncounter(holder: Fields, type: EncounterType): string | undefined {
  const active = isRecord(holder.activeEncounter) ? holder.activeEncounter : {};
  return firstOf(
    encounterTypeOf(active.type) === type ? idOf(active) : '',
    encounterTypeOf(holder.type) === type ? asText(holder.encounterId) : '',
  );
}

/**
 * A stay in a ward wins: an emergency visit that led to it stays open on paper, and closing that one would
 * leave the patient in their bed.
 */
export function presentEncounter({ view, admissions, emergencyVisits }: EncounterSources): PresentEncounter {
  const type = encounterTypeOf(view.type);
  const admission = admissions?.find(isActiveAdmission);
  if (admission) return { type: 'IPD', admissionId: idOf(admission) };
  const open = emergencyVisits?.find(isOpenEdVisit);
  // As long as the admissions are not known, whoever may lie in a ward is taken to.
  if (!admissions && (type === 'IPD' || asText(open?.status).toLowerCase() === 'admitted'))
    return { type: 'IPD', admissionId: firstOf(asText(view.admissionId), namedEncounter(view, 'IPD')) };
  const emergencyVisitId = firstOf(idOf(open), asText(view.emergencyVisitId), namedEncounter(view, 'ED'));
  if (open || type === 'ED') return { type: 'ED', emergencyVisitId };
  return { type };
}

const PATIENT_IDS = ['patientId', '_id', 'id'];
const OPEN = ['', 'active', 'in_progress', 'scheduled', 'checked_in'];
const CLOSED = ['completed', 'cancelled', 'discharged', 'closed'];

const stateOf = (visit: Fields) => asText(visit.status).toLowerCase();

/** The outpatient visit that something belongs to: the present one, else the last that is not over. */
export function outpatientVisitOf(
  visits: readonly Fields[],
  patients: readonly (Fields | undefined)[],
): string | undefined {
  const ids = new Set(patients.flatMap(each => PATIENT_IDS.map(name => asText(each?.[name]).trim())));
  ids.delete('');
  const own = visits.filter(visit => {
    const patient = firstOf(visit.patientId, isRecord(visit.patient) ? idOf(visit.patient) : undefined);
    return ids.has(asText(patient).trim());
  });
  const visit =
    own.find(each => OPEN.includes(stateOf(each))) ??
    own.find(each => !CLOSED.includes(stateOf(each))) ??
    own[0];
  return firstOf(idOf(visit));
}

/** The visit or stay of now: what is recorded belongs to it. */
export interface PresentVisit {
  type: 'inpatient' | 'emergency' | 'outpatient';
  id: string;
  /** When a stay began: what was measured during it still speaks of now. */
  began?: string;
}

interface VisitSources extends EncounterSources {
  /** Of this patient. */
  visits?: readonly Fields[];
}

/** The one visit or stay that readings, body maps, photos and treatments of now belong to; none for who is at home. */
export function presentVisit(sources: VisitSources): PresentVisit | undefined {
  const { view, admissions = [], emergencyVisits = [], visits = [] } = sources;
  const { type, admissionId, emergencyVisitId } = presentEncounter(sources);
  const began = (...times: unknown[]) => firstOf(...times.map(asText));
  if (type === 'IPD') {
    const stay = admissions.find(each => idOf(each) === admissionId);
    return admissionId
      ? { type: 'inpatient', id: admissionId, began: began(stay?.admissionDate, view.admissionDate) }
      : undefined;
  }
  if (type === 'ED') {
    const visit = emergencyVisits.find(each => idOf(each) === emergencyVisitId);
    return emergencyVisitId
      ? { type: 'emergency', id: emergencyVisitId, began: began(visit?.arrivalDate, visit?.createdAt) }
      : undefined;
  }
  const isOutpatient = (visit: Fields) =>
    (encounterTypeOf(firstOf(visit.type, visit.encounterType)) ?? 'OPD') === 'OPD';
  const open = visits.find(
    each => isOutpatient(each) && stateOf(each) !== 'scheduled' && OPEN.includes(stateOf(each)),
  );
  const id = idOf(open) || namedEncounter(view, 'OPD');
  return id ? { type: 'outpatient', id } : undefined;
}

/** As records of readings, photos and treatments name it. */
export const visitLink = (visit: PresentVisit | undefined) =>
  visit && { encounterId: visit.id, encounterType: visit.type };
