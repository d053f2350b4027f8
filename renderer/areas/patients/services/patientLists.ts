import { localCache } from '#core/cache/localCache';
import { path } from '#core/kit/paths';
import { readKnown, serverIdOf } from './patientReads';

export interface PatientSearchQuery {
  /** Name, number or platform ID. */
  search?: string;
  nationalId?: string;
  phoneNumber?: string;
  facilityId?: string;
  gender?: string;
  page?: number;
  limit?: number;
}

export interface PeriodQuery {
  startDate?: string;
  endDate?: string;
  doctorId?: string;
  departmentId?: string;
}

export type DirectoryType = 'IPD' | 'OPD' | 'ED' | 'WARNING' | 'CRITICAL' | 'DISCHARGED_TODAY' | 'DECEASED';

export interface DirectoryQuery extends PeriodQuery {
  page?: number;
  limit?: number;
  type?: DirectoryType;
  search?: string;
  _noMerge?: boolean;
}

export interface PatientTabCounts {
  all?: number;
  ipd?: number;
  opd?: number;
  ed?: number;
  warning?: number;
  critical?: number;
  dischargedToday?: number;
  deceased?: number;
}

const list =
  <Query extends object>(address: string) =>
  (query?: Query, signal?: AbortSignal): Promise<unknown> =>
    readKnown(address, { ...query }, signal);

const page =
  <Query extends object>(address: string, defaults: object = {}) =>
  (query?: Query, signal?: AbortSignal): Promise<unknown> =>
    // A page of one tab must not grow by records of another.
    readKnown(address, { ...defaults, ...query, _noMerge: true }, signal);

/** One patient; one who was registered here and not sent yet is known to this device alone. */
async function readPatient(
  id: string,
  address: (id: string) => string,
  signal?: AbortSignal,
): Promise<unknown> {
  const serverId = await serverIdOf(id);
  const own = serverId ? undefined : localCache.getCollection('patients').find(each => each._id === id);
  return own ?? readKnown(address(serverId ?? id), undefined, signal);
}

/** Patients as lists and dashboards read them. */
export const patientLists = {
  // Kept on the device under exactly these addresses, where forms that are filled in offline look them up.
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    readPatient(id, known => path`/patients/${known}`, signal),
  getByIdWithDiagnoses: (id: string, signal?: AbortSignal): Promise<unknown> =>
    readPatient(id, known => path`/patients/${known}/with-diagnoses`, signal),
  search: list<PatientSearchQuery>('/patients/search'),
  getAll: list<PatientSearchQuery>('/patients'),
  getPatientDirectory: page<DirectoryQuery>('/patients/directory'),
  getTabCounts: page<PeriodQuery & { patientType?: string }>('/patients/directory/counts'),
  getCriticalWatchlist: page<{ page?: number; limit?: number }>('/patients/critical-watchlist', {
    limit: 10,
  }),
  getDashboardSummary: page<PeriodQuery>('/patients/directory/summary'),
  getActiveCensus: page<{ type: 'CRITICAL' | 'WARNING'; limit?: number; page?: number }>('/patients/census', {
    limit: 20,
    page: 1,
  }),
  getVillages: page<object>('/patients/villages'),
};
