/*
 * Asks the server for a doctor's schedule, census figures, worklist, critical results and risk
 * summary, and sends back one change, the acknowledgement of a laboratory result. Identifiers are
 * checked before a request goes out, so a missing one ends as a rejected promise and not as an odd
 * address. Apart from the patient summaries and the acknowledgement, each answer passes through
 * `expectList` or `expectRecord`, some with the key under which the content lies. Nothing is kept
 * between calls: whoever needs a copy must hold it.
 */
import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';

/** How many patients of each kind a doctor has. */
export interface DoctorStats {
  ipd?: number;
  opd?: number;
  ed?: number;
  /** How many more than yesterday. */
  ipdTrend?: number;
  opdTrend?: number;
  edTrend?: number;
  expectedToday?: number;
  pendingTasks?: number;
}

/** One measured value of a critical result. */
export interface CriticalField {
  name?: string;
  value?: unknown;
  unit?: string;
  referenceRange?: string;
  flag?: string;
  /** Its instrument has measured wrongly. */
  isDoubtful?: boolean;
}

/** A critical result of the laboratory that nobody has taken note of. */
export interface CriticalLabAlert {
  id?: string;
  acknowledgedAt?: string;
  testName?: string;
  value?: unknown;
  isDoubtful?: boolean;
  patientId?: string;
  patientName?: string;
  room?: string;
  resultedAt?: string;
  criticalNotifiedAt?: string;
  timeAgo?: string;
  fields?: CriticalField[];
  requestNumber?: string;
  orderedBy?: string;
}

/**
 * Either count may be absent, which is not the same as a count of zero.
 */
export interface PatientOverviewDay {
  date: string;
  inpatient?: number;
  outpatient?: number;
}

/**
 * The type only claims these fields: it is gone at run time, so a caller must allow for each of
 * them being absent.
 */
export interface RiskSummary {
  total?: number;
  highRisk?: number;
  moderateRisk?: number;
  lowRisk?: number;
  insights?: unknown[];
}

/**
 * Shared by `doctorAt` and `getCriticalLabAlerts`, which makes its own check, so that a missing
 * doctor reads the same from both.
 */
const DOCTOR_NEEDED = 'Valid doctor ID required';

/**
 * Refuses undefined, null and the empty string, and lets zero through, since a numeric identifier
 * is allowed here. Its callers are async, so the throw reaches them as a rejection.
 */
function doctorAt(doctorId: unknown): string {
  if (doctorId === undefined || doctorId === null || doctorId === '') throw new Error(DOCTOR_NEEDED);
  return asText(doctorId);
}

/** What one patient's record comes to, as the doctor's screens show it. */
const summaryOf = (kind: string) => async (patientId: unknown, signal?: AbortSignal) => {
  // Stricter than `doctorAt`: a number is refused too, because only a non-empty string counts as a
  // patient here.
  if (typeof patientId !== 'string' || patientId === '') throw new Error('Valid patient ID required');
  // The address is built from the `id` that `readOfPatient` hands back, not from `patientId`
  // directly. The kind is joined on afterwards: "p-1" with "summary" gives
  // /dashboard/patient/p-1/summary.
  return readOfPatient(patientId, id => `${path`/dashboard/patient/${id}`}/${kind}`, { signal });
};

/**
 * Three methods read this one address. They differ in the query they send, and `getDoctorStats`
 * also names the part of the answer that it wants.
 */
const CENSUS = '/dashboard/doctors/hospital-census';

/** A schedule comes as a list, or under one of several names, once or twice. */
function scheduleRowsOf(answer: unknown): Fields[] {
  // With { schedule: { appointments: [...] } } the search goes on inside the inner record. With {
  // schedule: [...] } or a bare list it starts from the answer itself, where `expectList` looks
  // under both names.
  const inner = recordOf(answer, 'schedule');
  return expectList(inner && !Array.isArray(inner) ? inner : answer, 'schedule', 'appointments');
}

/** The figures, lists and alerts of one doctor. */
export const doctorDashboardService = {
  getSchedule: async (doctorId: unknown, query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    scheduleRowsOf(
      await apiClient.get(path`/dashboard/doctor/${doctorAt(doctorId)}/schedule`, query, { signal }),
    ),
  getHospitalCensus: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readOfFacility(CENSUS, query, { signal })),
  // `query` is spread last, so a `doctorId` in it replaces the argument. The argument is checked
  // all the same, and a call without it fails.
  getDoctorCensus: async (doctorId: unknown, query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readOfFacility(CENSUS, { doctorId: doctorAt(doctorId), ...query }, { signal })),
  getDoctorStats: async (
    doctorId: unknown,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<DoctorStats> => {
    // DAILY holds only until the caller's query names a period. A `period` key that is present but
    // undefined also overwrites it, so leave the key out to get the default.
    const asked = { doctorId: doctorAt(doctorId), period: 'DAILY', ...query };
    return expectRecord<DoctorStats>(await readOfFacility(CENSUS, asked, { signal }), 'doctorStats');
  },
  getDoctorWorklist: async (doctorId: unknown, query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent(path`/dashboard/doctors/${doctorAt(doctorId)}/worklist`, query, signal)),
  getDoctorCriticalPatients: async (
    doctorId: unknown,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Fields[]> => {
    // Ten patients unless the query brings its own `limit`, which wins because it is spread later.
    const address = path`/dashboard/doctors/${doctorAt(doctorId)}/critical-patients`;
    return expectList(await readAsSent(address, { limit: 10, ...query }, signal));
  },
  getPatientSummary: summaryOf('summary'),
  getPatientAllSummary: summaryOf('all-summary'),
  getOverview: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readOfFacility('/dashboard/doctor/overview', query, { signal })),
  getCriticalLabAlerts: async (
    doctorId: unknown,
    options: { facilityId?: string; patientId?: string } = {},
    signal?: AbortSignal,
  ): Promise<CriticalLabAlert[]> => {
    // Tests for any falsy value, so zero is refused here although `doctorAt` would accept it. The
    // identifier then goes into the query as it was given, without `asText`.
    if (!doctorId) throw new Error(DOCTOR_NEEDED);
    const query = { doctorId, ...options };
    return expectList<CriticalLabAlert>(
      await apiClient.get('/dashboard/critical-lab-alerts', query, { _noMerge: true, signal }),
    );
  },
  /** Only the server may say that somebody has seen a critical result: this never waits on the device. */
  acknowledgeLabResult: async (patientId: string, observationId: string, signatureNote?: string) => {
    // Both identifiers become parts of the address, so an empty one must stop the call before
    // anything is sent.
    if (!patientId || !observationId) throw new Error('Patient and observation IDs required');
    // Without a note the body is an empty object, not one with an empty `signatureNote`. The
    // answer is dropped: that the promise resolves is all a caller learns, and a failure reaches
    // them as a rejection.
    await apiClient.patch(
      path`/patients/${patientId}/lab-results/${observationId}/acknowledge`,
      signatureNote ? { signatureNote } : {},
      { collection: 'lab-results', itemId: observationId, noOffline: true },
    );
  },
  getActivePatients: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent('/dashboard/patients/active', query, signal)),
  // The days are looked for under `days`; their order is left as the server sent it.
  getPatientOverview: async (query?: ReadQuery, signal?: AbortSignal): Promise<PatientOverviewDay[]> =>
    expectList<PatientOverviewDay>(
      await readOfFacility('/dashboard/analytics/patient-overview', query, { signal }),
      'days',
    ),
  getRiskSummary: async (query?: ReadQuery, signal?: AbortSignal): Promise<RiskSummary> =>
    expectRecord<RiskSummary>(
      await readOfFacility('/clinical-decision-support/risk-summary', query, { signal }),
    ),
};
