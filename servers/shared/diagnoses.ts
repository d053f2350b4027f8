import type { Call } from '../kit/routes';
import type { ChronicCondition } from '../sample/clinicsChronic';
import type { Tumour } from '../sample/clinicsOncology';
import type { Encounter } from '../sample/encounters';
import { enrolmentsOf } from './enrolments';

/** The long illnesses of the clinic for them, which keeps no codes. */
const CHRONIC: Readonly<Record<string, string>> = {
  hypertension: 'I10',
  diabetes_type1: 'E10',
  diabetes_type2: 'E11',
  asthma: 'J45',
  copd: 'J44',
  ischaemic_heart_disease: 'I25',
  heart_failure: 'I50',
  stroke: 'I64',
  ckd: 'N18',
  epilepsy: 'G40',
};

export interface KnownDiagnosis {
  /** ICD 10. */
  code: string;
  at: string;
  isActive: boolean;
}

/** What somebody has or had: of the problem list, of their visits, and of the clinics that look after them. */
export function diagnosesOf(call: Call, patientId: string): KnownDiagnosis[] {
  const listed = call
    .table('ehr:conditions')
    .by('patientId', patientId)
    .map(each => ({
      code: String(each.icdCode ?? ''),
      at: String(each.createdAt ?? ''),
      isActive: each.status === 'active',
    }));
  const ofVisits = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .map(each => ({ code: String(each.icdCode ?? ''), at: each.startedAt, isActive: false }));
  const ofClinics = enrolmentsOf(call)
    .by('patientId', patientId)
    .flatMap(({ _id }) => [
      ...call
        .table<ChronicCondition>('ehr:ncd-conditions')
        .by('enrolmentId', _id)
        .filter(({ voidedAt }) => !voidedAt)
        .map(({ condition, status, diagnosedOn, createdAt }) => ({
          code: CHRONIC[condition] ?? '',
          at: diagnosedOn ?? createdAt,
          isActive: status === 'active',
        })),
      ...call
        .table<Tumour>('ehr:tumours')
        .by('enrolmentId', _id)
        .map(({ topography, diseaseStatus, diagnosisDate, createdAt }) => ({
          code: topography,
          at: diagnosisDate ?? createdAt,
          isActive: diseaseStatus !== 'remission',
        })),
    ]);
  return [...listed, ...ofVisits, ...ofClinics].filter(({ code }) => code !== '');
}
