/*
 * Loads the pages of the patient directory and of the critical watchlist, and defines the tabs and
 * filters that shape a request. A choice becomes a query, the server's answer loses whoever was
 * removed on this device, and patients just added here are put in front. If the server can't be
 * reached, the directory may be answered from what the device knows, but only for a choice that
 * this knowledge can serve. The local cache is therefore read on both paths.
 */
import { type DirectoryRow, directoryRowOf } from '#areas/patients/services/directoryRow';
import type { PatientPage } from '#areas/patients/services/patientLists';
import {
  type DirectoryType,
  type PatientTabCounts,
  type PeriodQuery,
  patientService,
} from '#areas/patients/services/patientService';
import { localCache } from '#core/cache/localCache';
import { isOfflineError } from '#core/http/ApiError';
import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { asNumber } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { daysOfPeriod } from '#core/kit/periods';
import { holdsTyped } from '#core/kit/searchText';
import { searchPatients } from '#ui/inputs/PatientSearch';
import { knownPatients, rememberPatients } from '#ui/people/knownPatients';
import { patientRowStatus } from './patientRowRules';

export type PatientTab = 'all' | 'ipd' | 'opd' | 'ed' | 'warning' | 'critical' | 'discharged' | 'deceased';

/**
 * The type is what the server filters by, and a tab without one asks for everybody. The count
 * names the tab's figure among the counts.
 */
interface TabKind {
  value: PatientTab;
  label: string;
  type?: DirectoryType;
  count: keyof PatientTabCounts;
}

/**
 * The order here is the order of the tabs. Value and count usually agree but needn't: 'discharged'
 * reads its number from 'dischargedToday'.
 */
export const PATIENT_TABS: readonly TabKind[] = [
  { value: 'all', label: 'All', count: 'all' },
  { value: 'ipd', label: 'IPD', type: 'IPD', count: 'ipd' },
  { value: 'opd', label: 'OPD', type: 'OPD', count: 'opd' },
  { value: 'ed', label: 'ED', type: 'ED', count: 'ed' },
  { value: 'warning', label: 'Warning', type: 'WARNING', count: 'warning' },
  { value: 'critical', label: 'Critical', type: 'CRITICAL', count: 'critical' },
  { value: 'discharged', label: 'Discharged Today', type: 'DISCHARGED_TODAY', count: 'dischargedToday' },
  { value: 'deceased', label: 'Deceased', type: 'DECEASED', count: 'deceased' },
];

/**
 * Checks against the table above, so any unknown value can be tested before it is used as a tab.
 */
export const isPatientTab = (name: unknown): name is PatientTab =>
  PATIENT_TABS.some(({ value }) => value === name);

/** Whose patients, and of when. */
export interface DirectoryFilters {
  period: string;
  doctorId: string;
  departmentId: string;
}

export interface DirectoryChoice extends DirectoryFilters {
  tab: PatientTab;
  page: number;
  size: number;
  search: string;
}

export interface DirectoryPage {
  rows: DirectoryRow[];
  /** With the patients that only this device knows of. */
  total: number;
  pages: number;
}

/**
 * Unset filters are left out altogether: an empty id spreads to nothing, and so does a period
 * without a range. An empty result thus means "no filter", and patientsOnDevice relies on that.
 */
export function filterQuery({ period, doctorId, departmentId }: DirectoryFilters): PeriodQuery {
  const range = daysOfPeriod(period);
  return {
    ...(range && { startDate: range.start, endDate: range.end }),
    ...(doctorId && { doctorId }),
    ...(departmentId && { departmentId }),
  };
}

/**
 * The search is trimmed first, so typing only spaces sends no search. The rest of the choice, once
 * tab, paging and search are taken out, is exactly the filters.
 */
export function directoryQuery({ tab, page, size, search, ...filters }: DirectoryChoice) {
  const type = PATIENT_TABS.find(({ value }) => value === tab)?.type;
  const words = search.trim();
  return {
    page,
    limit: size,
    _noMerge: true,
    ...(type && { type }),
    ...(words && { search: words }),
    ...filterQuery(filters),
  };
}

/**
 * Five minutes, in milliseconds: how long a patient who has reached the server is still put in
 * front if its list lacks them.
 */
const RECENT_MS = 300_000;

/** Patients added here whom the server does not know yet, or may not list yet. */
function recentlyAdded(choice: DirectoryChoice, now = Date.now()): DirectoryRow[] {
  // Patients not yet sent count as recent however old they are. For the others the age since
  // syncing decides; a missing stamp parses to NaN, the comparison is false, and the patient is
  // left out.
  return localCache
    .getCollection('patients')
    .filter(item => item._isLocal || now - Date.parse(item._syncedAt ?? '') < RECENT_MS)
    .map((item): DirectoryRow => ({ ...directoryRowOf(item), isRecent: true }))
    .filter(row => fitsChoice(row, choice));
}

/** Whether somebody added here belongs on the page that is asked for; what nobody knows of them, they are not. */
function fitsChoice(
  row: DirectoryRow,
  { tab, page, search, period, doctorId, departmentId }: DirectoryChoice,
) {
  // New patients go on the first page only, or they would repeat on each one. Under a doctor or
  // department filter they are left out, since their link to either isn't checked here.
  if (page > 1 || doctorId || departmentId) return false;
  const range = daysOfPeriod(period);
  // They count as patients of today, so the period must include today, its first and last day
  // counted in.
  if (range && (today() < range.start || today() > range.end)) return false;
  const type = PATIENT_TABS.find(({ value }) => value === tab)?.type;
  // A tab's type may mean a kind of visit or a condition, so either match will do: a row with the
  // status 'deceased' fits the type 'DECEASED'.
  if (type && type !== row.type && type !== patientRowStatus(row).toUpperCase()) return false;
  return holdsTyped([row.name, row.mrn, row.veltoId, row.phoneNumber].join(' '), search);
}

/** The server's page with the patients in front that were just added here. */
function withRecent({ rows, total, pages }: DirectoryPage, recent: readonly DirectoryRow[]) {
  // Whoever the server lists already is not added again, and its row wins over the local one.
  const known = new Set(rows.map(({ _id }) => _id));
  const missing = recent.filter(row => row._id && !known.has(row._id));
  // The server counts the others already, on whichever page they are.
  const unknown = missing.filter(row => row._isLocal);
  // Reversed so that the last in the cache comes first. Only unsent patients raise the total: 10
  // rows of 42 with two missing, one of them unsent, give 12 rows and a total of 43. A page can
  // therefore exceed its size.
  return { rows: [...missing.reverse(), ...rows], total: total + unknown.length, pages };
}

/** One page of a list of the server's, without whom this device has removed meanwhile. */
function pageOf({ rows: listed, meta }: PatientPage, page: number, size: number): DirectoryPage {
  const removed = new Set(localCache.getDeletedIds('patients'));
  const rows = listed.filter(({ _id }) => !removed.has(_id));
  // Without a total from the server, it is worked out from the position: page 3 of size 10 with 4
  // rows gives 20 + 4 = 24. Removed rows are then taken off, so 42 with one removed on this page
  // becomes 41, and never less than the rows shown. There is at least one page, even for an empty
  // list.
  const total = asNumber(meta.total) ?? (page - 1) * size + listed.length;
  return {
    rows,
    total: Math.max(rows.length, total - (listed.length - rows.length)),
    pages: Math.max(1, asNumber(meta.totalPages) ?? Math.ceil(total / size)),
  };
}

/**
 * Whom this device has shown lately, where it has no copy of the list itself. Who of them is in a ward, or was
 * here this week, it cannot say.
 */
async function patientsOnDevice(
  choice: DirectoryChoice,
  signal?: AbortSignal,
): Promise<DirectoryPage | undefined> {
  const { tab, size, search } = choice;
  // Undefined means "can't say", which differs from an empty list. Any other tab, a dated period,
  // a doctor or a department asks for something that the device doesn't know.
  if (tab !== 'all' || Object.keys(filterQuery(choice)).length > 0) return undefined;
  // A search goes through the shared patient search, while without one the known patients are cut
  // to a page's size. The rows are marked isSketch because they lack the details of a directory
  // answer.
  const known = search.trim() ? await searchPatients(search, signal) : knownPatients().slice(0, size);
  const rows = known.map((patient): DirectoryRow => ({ ...directoryRowOf({ ...patient }), isSketch: true }));
  return withRecent({ rows, total: rows.length, pages: 1 }, recentlyAdded(choice));
}

export async function loadPatientDirectory(
  choice: DirectoryChoice,
  signal?: AbortSignal,
): Promise<DirectoryPage> {
  let answer: PatientPage;
  try {
    answer = await patientService.getPatientDirectory(directoryQuery(choice), signal);
  } catch (error) {
    // Only being offline leads to the device's own answer. Any other error, or an answer without
    // rows, throws the first error again, so an empty list isn't mistaken for a true result.
    const known = isOfflineError(error) ? await patientsOnDevice(choice, signal) : undefined;
    if (!known?.rows.length) throw error;
    noteDeviceAnswer(known);
    return known;
  }
  const listed = pageOf(answer, choice.page, choice.size);
  // Remembered before the recent ones are added, so only the server's rows go in, and those
  // removed here stay out.
  rememberPatients(listed.rows);
  return withRecent(listed, recentlyAdded(choice));
}

export const WATCHLIST_PAGE = 10;

export async function loadWatchlist(page: number, signal?: AbortSignal): Promise<DirectoryPage> {
  // Patients removed here are filtered out as in the directory, but recent ones aren't added and
  // there is no fallback when offline: the error goes to the caller.
  const answer = await patientService.getCriticalWatchlist({ page, limit: WATCHLIST_PAGE }, signal);
  return pageOf(answer, page, WATCHLIST_PAGE);
}
