import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { hasBed, isActiveStay, type Stay } from '#areas/inpatient/services/stay';
import { asText, firstOf } from '#core/kit/answers';
import type { NamedVisit, Patient } from '../services/patient';
import type { EncounterType, PresentEncounter, PresentVisit } from '../services/patientParts';
import type { PatientVisit } from '../services/patientVisit';

export type { EncounterType, PresentEncounter, PresentVisit };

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

const encounterTypeOf = (value: unknown): EncounterType | undefined =>
  PATIENT_TYPES[asText(value).trim().toUpperCase()];

interface EncounterSources {
  /** What the patient's record, or the row that was opened, says of it. */
  named: NamedVisit;
  /** Undefined when they could not be loaded. */
  admissions?: readonly Stay[];
  emergencyVisits?: readonly EmergencyVisit[];
}

/** The encounter that a record names itself, where it is of the type asked for. */
const namedEncounter = (named: NamedVisit, type: EncounterType): string =>
  encounterTypeOf(named.type) === type ? named._id : '';

/**
 * A stay in a ward wins: an emergency visit that led to it stays open on paper, and closing that one would
 * leave the patient in their bed.
 */
export function presentEncounter({ named, admissions, emergencyVisits }: EncounterSources): PresentEncounter {
  const type = encounterTypeOf(named.type);
  const admission = admissions?.find(isActiveStay);
  if (admission) return { type: 'IPD', admissionId: admission._id };
  const open = emergencyVisits?.find(isOpenEdVisit);
  // As long as the admissions are not known, whoever may lie in a ward is taken to.
  if (!admissions && (type === 'IPD' || open?.status === 'admitted'))
    return { type: 'IPD', admissionId: firstOf(named.admissionId, namedEncounter(named, 'IPD')) };
  const emergencyVisitId = firstOf(open?._id, named.emergencyVisitId, namedEncounter(named, 'ED'));
  if (open || type === 'ED') return { type: 'ED', emergencyVisitId };
  // A row may still name the stay that has ended: whoever has seen the admissions knows better.
  return { type: type === 'IPD' ? undefined : type };
}

const OPEN = ['', 'active', 'in_progress', 'scheduled', 'checked_in'];
const CLOSED = ['completed', 'cancelled', 'discharged', 'closed'];

/** The outpatient visit that something belongs to: the present one, else the last that is not over. */
export function outpatientVisitOf(
  visits: readonly PatientVisit[],
  patientIds: readonly string[],
): string | undefined {
  const own = visits.filter(({ patientId }) => patientId !== '' && patientIds.includes(patientId));
  const visit =
    own.find(({ status }) => OPEN.includes(status)) ??
    own.find(({ status }) => !CLOSED.includes(status)) ??
    own[0];
  return firstOf(visit?._id);
}

interface VisitSources extends EncounterSources {
  /** Of this patient. */
  visits?: readonly PatientVisit[];
}

/** The one visit or stay that readings, body maps, photos and treatments of now belong to; none for who is at home. */
export function presentVisit(sources: VisitSources): PresentVisit | undefined {
  const { named, admissions = [], emergencyVisits = [], visits = [] } = sources;
  const { type, admissionId, emergencyVisitId } = presentEncounter(sources);
  // What the opened row says counts only until somebody has looked.
  const { ward, bed, doctor, doctorId } = named;
  if (type === 'IPD') {
    if (!admissionId) return undefined;
    const stay = admissions.find(each => each._id === admissionId);
    return {
      type: 'inpatient',
      id: admissionId,
      began: firstOf(stay?.admissionDate, named.began),
      ...(stay
        ? {
            ward: stay.ward,
            bed: stay.bedNumber,
            bedId: stay.bedId,
            isWithoutBed: !hasBed(stay),
            notes: stay.patientNotes.trim(),
            expectedDischarge: stay.expectedDischargeDate,
            doctor: stay.attendingDoctor || stay.admittingDoctor,
            doctorId: stay.doctorId,
          }
        : { ward, bed, doctor, doctorId }),
    };
  }
  if (type === 'ED') {
    if (!emergencyVisitId) return undefined;
    const visit = emergencyVisits.find(each => each._id === emergencyVisitId);
    return {
      type: 'emergency',
      id: emergencyVisitId,
      began: firstOf(visit?.arrivalDate),
      ...(visit
        ? { ward: visit.ward, bed: visit.bedNumber, doctor: visit.doctorName, doctorId: visit.doctorId }
        : { ward, bed, doctor, doctorId }),
    };
  }
  const open = visits.find(
    each => each.type === 'OPD' && each.status !== 'scheduled' && OPEN.includes(each.status),
  );
  const id = open?._id || namedEncounter(named, 'OPD');
  if (!id) return undefined;
  // Nobody lies in a bed there, whatever a row says of an earlier stay.
  const nobody = { ward: '', bed: '', doctor: '', doctorId: '' };
  return {
    type: 'outpatient',
    id,
    ...nobody,
    ...(open && { ward: open.department, doctor: open.doctorName, doctorId: open.doctorId }),
  };
}

/** "Medical Ward, Bed 12", "Recovery · Medical Ward, Bed 12", "No bed yet"; empty for who is at home. */
export function placeOf(
  { ward, bed, isWithoutBed }: Pick<PresentVisit, 'ward' | 'bed' | 'isWithoutBed'>,
  away = '',
): string {
  const waits = isWithoutBed && (ward ? 'no bed yet' : 'No bed yet');
  const inWard = bed ? `Bed ${bed.replace(/^bed\s+/i, '')}` : waits;
  return [away, [ward, inWard].filter(Boolean).join(', ')].filter(Boolean).join(' · ');
}

/** The same of somebody whose record is known: a healthy newborn has no stay of its own. */
export const whereNow = (
  { away, besideMother }: Pick<Patient, 'away' | 'besideMother'>,
  visit: PresentVisit | undefined,
): string => (visit ? placeOf(visit, away) : besideMother);

/** Out of theatre, and neither in recovery nor back: "On the way from Theatre 1". */
export const isOnTheWay = (away: string): boolean => /^on the way/i.test(away);
export const awayText = (away: string): string => (isOnTheWay(away) ? away : `In ${away}`);

/** As records of readings, photos and treatments name it. */
export const visitLink = (visit: PresentVisit | undefined) =>
  visit && { encounterId: visit.id, encounterType: visit.type };
