import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { DayRange } from '#core/kit/periods';
import { readOfFacility } from '#core/session/facilityReads';

/** First and last day of a return, both included, and whose it is where a department has one of its own. */
export interface ReturnQuery {
  startDate?: string;
  endDate?: string;
  departmentId?: string;
}

/** The facility's returns to the national health department, by the call that reads each. */
const FORMS = {
  getAEMonthlyStats: 'ae-monthly',
  getCOPDChildrenOPD: 'copd-children',
  getCOPDAdmissionDischarge: 'copd-admission',
  getAEAdultOPD: 'ae-adult',
  getTBReport: 'tb-report',
  getCancerReport: 'cancer-report',
  getNHISInpatientMonthly: 'nhis-inpatient-monthly',
  getInpatientTally: 'inpatient-tally',
  getHospitalWideData: 'hospital-wide-data',
  getMonthlyDeaths: 'monthly-deaths',
  getConsultationClinic: 'consultation-clinic',
  getSurv3Gov: 'surv3-gov',
  getPharmacyDailyStats: 'pharmacy-daily-stats',
  getSurv1Tally: 'surv1-tally',
  getSurv1Monthly: 'surv1-monthly',
  getMalariaMonthly: 'malaria-monthly',
  getImmunisationMonthly: 'immunisation-monthly',
  getTBMonthlyNational: 'tb-monthly-national',
  getLeprosyMonthly: 'leprosy-monthly',
  getGBVMonthly: 'gbv-monthly',
  getBloodTransfusionMonthly: 'blood-transfusion-monthly',
  getMaternalIndicators: 'maternal-indicators',
  getOphthalmologyQuarterly: 'ophthalmology-quarterly',
  getOphthalmologyAnnual: 'ophthalmology-annual',
  getFSCAnnual: 'fsc-annual',
} as const;

/** What single departments return. */
const DEPARTMENT_RETURNS = {
  getSocialWorkMonthly: 'social-work-monthly',
  getNOPSMonthly: 'nops-monthly',
  getDentalMonthlyStats: 'dental-monthly-stats',
  getEyeActivitySummary: 'eye-activity-summary',
  getPhysioMonthlyStats: 'physio-monthly-stats',
  getTBLeprosyRegister: 'tb-leprosy-register',
  getSurgeryAuditStats: 'surgery-audit-stats',
  getHistopathologyStats: 'histopathology-stats',
} as const;

export type GovernmentFormId = (typeof FORMS)[keyof typeof FORMS];

/**
 * In a small place one abused child can be recognised by age, sex and ward, so no answer stays on the device. A copy
 * would also turn a month that nobody could read into a month without cases.
 */
const read = (address: string, query: ReturnQuery, signal?: AbortSignal) =>
  readOfFacility(address, { ...query }, { confidential: true, signal });

type Getter = (query: ReturnQuery, signal?: AbortSignal) => Promise<Fields>;

const getterOf =
  (id: string): Getter =>
  async (query, signal) =>
    expectRecord(await read(path`/government-reports/${id}`, query, signal));

const gettersOf = <Name extends string>(ids: Record<Name, string>) =>
  Object.fromEntries(Object.entries<string>(ids).map(([name, id]) => [name, getterOf(id)])) as Record<
    Name,
    Getter
  >;

/** The returns of the facility. An answer that holds none fails: it must never read as a month without cases. */
export const governmentReportsService = {
  ...gettersOf(FORMS),
  ...gettersOf(DEPARTMENT_RETURNS),
  /** The rows behind any report of the catalogue, for its table. */
  getTabular: async (reportId: string, query: ReturnQuery, signal?: AbortSignal) =>
    expectList(await read(path`/government-reports/${reportId}/rows`, query, signal), 'data'),
  /** Diagnoses counted by a code list; the facility's reporting list when none is named. */
  getMorbidityByCodeList: async (query: ReturnQuery & { codeSet?: string }, signal?: AbortSignal) =>
    expectList(await read('/government-reports/morbidity-by-code-list/rows', query, signal), 'data'),
};

export const GOVERNMENT_FORM_IDS: readonly GovernmentFormId[] = Object.values(FORMS);

/** The answer of a form for some days. */
export function readGovernmentForm(
  id: GovernmentFormId,
  days: DayRange,
  signal?: AbortSignal,
): Promise<Fields> {
  return getterOf(id)({ startDate: days.start, endDate: days.end }, signal);
}
