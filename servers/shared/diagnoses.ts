import { asText, recordsIn } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { ChronicCondition } from '../sample/clinicsChronic';
import { SITES, type Tumour } from '../sample/clinicsOncology';
import type { Encounter } from '../sample/encounters';
import { type Enrolment, enrolmentsOf } from './enrolments';

/** The long illnesses of the clinic for them, which keeps no codes. */
const LONG_ILLNESSES: Readonly<Record<string, readonly [code: string, name: string]>> = {
  hypertension: ['I10', 'Hypertension'],
  diabetes_type1: ['E10', 'Type 1 diabetes'],
  diabetes_type2: ['E11', 'Type 2 diabetes'],
  asthma: ['J45', 'Asthma'],
  copd: ['J44', 'COPD'],
  ischaemic_heart_disease: ['I25', 'Ischaemic heart disease'],
  heart_failure: ['I50', 'Heart failure'],
  stroke: ['I64', 'Stroke'],
  ckd: ['N18', 'Chronic kidney disease'],
  epilepsy: ['G40', 'Epilepsy'],
};
export const illnessName = (condition: string): string => LONG_ILLNESSES[condition]?.[1] ?? '';

export interface KnownDiagnosis {
  /** ICD 10. */
  code: string;
  text: string;
  at: string;
  isActive: boolean;
}

/** What the clinics that look after somebody know, which the problem list need not have. */
const ofClinics = (
  call: Call,
  patientId: string,
  isMeant: (enrolment: Enrolment) => boolean = () => true,
): KnownDiagnosis[] =>
  enrolmentsOf(call)
    .by('patientId', patientId)
    .filter(isMeant)
    .flatMap(({ _id }) => [
      ...call
        .table<ChronicCondition>('ehr:ncd-conditions')
        .by('enrolmentId', _id)
        .filter(({ voidedAt }) => !voidedAt)
        .map(({ condition, status, diagnosedOn, createdAt }) => ({
          code: LONG_ILLNESSES[condition]?.[0] ?? '',
          text: illnessName(condition),
          at: diagnosedOn ?? createdAt,
          isActive: status === 'active',
        })),
      ...call
        .table<Tumour>('ehr:tumours')
        .by('enrolmentId', _id)
        .map(({ topography, diseaseStatus, diagnosisDate, createdAt }) => ({
          code: topography,
          text: `Cancer: ${SITES[topography]?.toLowerCase() ?? topography}`,
          at: diagnosisDate ?? createdAt,
          isActive: diseaseStatus !== 'remission',
        })),
    ]);

/** Illnesses of now that a clinic of this hospital treats and that are not among those listed already. */
export const moreIllnesses = (
  call: Call,
  patientId: string,
  listedCodes: readonly unknown[],
  facilityId: string,
): KnownDiagnosis[] =>
  ofClinics(call, patientId, clinic => clinic.facilityId === facilityId).filter(
    ({ code, isActive }) =>
      isActive && code !== '' && !listedCodes.some(each => String(each).startsWith(code.slice(0, 3))),
  );

/** What a doctor has found at a visit besides its main diagnosis, without what is only suspected. */
const othersAt = ({ diagnoses, icdCode, startedAt }: Encounter): KnownDiagnosis[] =>
  recordsIn(diagnoses)
    .filter(each => each.diagnosisType !== 'working' && each.icdCode !== icdCode)
    .map(each => ({
      code: asText(each.icdCode),
      text: asText(each.diagnosisText),
      at: startedAt,
      isActive: false,
    }));

/** What somebody has or had: of the problem list, of their visits, and of the clinics that look after them. */
export function diagnosesOf(call: Call, patientId: string): KnownDiagnosis[] {
  const listed = call
    .table('ehr:conditions')
    .by('patientId', patientId)
    .map(each => ({
      code: String(each.icdCode ?? ''),
      text: String(each.condition ?? ''),
      at: String(each.createdAt ?? ''),
      isActive: each.status === 'active',
    }));
  const ofVisits = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .flatMap(visit => [
      { code: String(visit.icdCode ?? ''), text: visit.diagnosis, at: visit.startedAt, isActive: false },
      ...othersAt(visit),
    ]);
  return [...listed, ...ofVisits, ...ofClinics(call, patientId)].filter(({ code }) => code !== '');
}
