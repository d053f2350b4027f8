import { localCache } from '#core/cache/localCache';
import {
  expectList,
  expectRecord,
  type Fields,
  isRecord,
  nameIn,
  type Page,
  recordOf,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type DirectoryRow, directoryRowOf } from './directoryRow';
import { type Patient, patientOf } from './patient';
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
  /** "child,infant": several, with commas. */
  patientType?: string;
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

/** Rows of patients with what their list says of the present visit. */
export interface PatientPage extends Page<DirectoryRow> {
  /** What the server says of its pages. */
  meta: Fields;
}

const pageIn = (answer: unknown): PatientPage => ({
  ...directoryRowOf.page(answer),
  meta: [answer, recordOf(answer)].map(holder => holder && (holder as Fields).meta).find(isRecord) ?? {},
});

const list =
  <Query extends object>(address: string) =>
  async (query?: Query, signal?: AbortSignal): Promise<Page<Patient>> =>
    patientOf.page(await readKnown(address, { ...query }, signal));

// A page of one tab must not grow by records of another.
const readPage = (address: string, query: object | undefined, signal?: AbortSignal) =>
  readKnown(address, { ...query, _noMerge: true }, signal);

const page =
  <Query extends object>(address: string, defaults: object = {}) =>
  async (query?: Query, signal?: AbortSignal): Promise<PatientPage> =>
    pageIn(await readPage(address, { ...defaults, ...query }, signal));

/** The counts stand in `data`, which may stand in another `data`. */
const figures =
  (address: string) =>
  async (query?: PeriodQuery & { patientType?: string }, signal?: AbortSignal): Promise<PatientTabCounts> =>
    expectRecord<PatientTabCounts>(expectRecord(await readPage(address, query, signal)));

/** One patient; one who was registered here and not sent yet is known to this device alone. */
async function readPatient(
  id: string,
  address: (id: string) => string,
  signal?: AbortSignal,
): Promise<Patient> {
  const serverId = await serverIdOf(id);
  const own = serverId ? undefined : localCache.getCollection('patients').find(each => each._id === id);
  return patientOf.one(own ?? (await readKnown(address(serverId ?? id), undefined, signal)));
}

/** Patients as lists and dashboards read them. */
export const patientLists = {
  // Kept on the device under exactly these addresses, where forms that are filled in offline look them up.
  getById: (id: string, signal?: AbortSignal) => readPatient(id, known => path`/patients/${known}`, signal),
  getByIdWithDiagnoses: (id: string, signal?: AbortSignal) =>
    readPatient(id, known => path`/patients/${known}/with-diagnoses`, signal),
  search: list<PatientSearchQuery>('/patients/search'),
  getAll: list<PatientSearchQuery>('/patients'),
  getPatientDirectory: page<DirectoryQuery>('/patients/directory'),
  getTabCounts: figures('/patients/directory/counts'),
  getCriticalWatchlist: page<{ page?: number; limit?: number }>('/patients/critical-watchlist', {
    limit: 10,
  }),
  getDashboardSummary: figures('/patients/directory/summary'),
  getActiveCensus: page<{ type: 'CRITICAL' | 'WARNING'; limit?: number; page?: number }>('/patients/census', {
    limit: 20,
    page: 1,
  }),
  /** The villages of known patients, by name. */
  getVillages: async (query?: object, signal?: AbortSignal): Promise<string[]> => {
    const villages = expectList<unknown>(await readPage('/patients/villages', query, signal), 'villages');
    const names = villages.map(each => nameIn(each));
    return [...new Set(names.filter(Boolean))].sort();
  },
};
