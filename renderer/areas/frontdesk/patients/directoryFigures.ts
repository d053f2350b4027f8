/*
 * Fetches the numbers around the patient list: counts for the tabs, the header's summary, the
 * census tiles and the patients of each department. Answers are read field by field, with
 * fallbacks for absent values, so the callers get plain numbers. Tab counts and summary follow the
 * filters of the list, through the same filterQuery; census and departments do not.
 */
import { departmentsService } from '#areas/departments/services/departmentsService';
import { type PatientTabCounts, patientService } from '#areas/patients/services/patientService';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asNumber, asText, type Fields, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { type DirectoryFilters, filterQuery, PATIENT_TABS } from './directory';

/** The counts stand in `data`, which may stand in another `data`. */
const figuresOf = (answer: unknown): Fields => recordOf(recordOf(answer)) ?? {};

export async function loadTabCounts(
  filters: DirectoryFilters,
  signal?: AbortSignal,
): Promise<Required<PatientTabCounts>> {
  // The tab table decides which counts are read, and one that is missing becomes 0. An answer of {
  // ipd: 4 } gives 4 for IPD and 0 for the others.
  const counts = figuresOf(await patientService.getTabCounts(filterQuery(filters), signal));
  const entries = PATIENT_TABS.map(({ count }) => [count, asNumber(counts[count]) ?? 0]);
  return Object.fromEntries(entries);
}

export interface DirectorySummary {
  patients: number;
  /** In a ward, at a clinic or in the emergency department now. */
  present: number;
}

export async function loadSummary(
  filters: DirectoryFilters,
  signal?: AbortSignal,
): Promise<DirectorySummary | undefined> {
  const summary = figuresOf(await patientService.getDashboardSummary(filterQuery(filters), signal));
  const count = (name: string) => asNumber(summary[name]);
  // Either name may hold the number of patients. A 0 is a real answer and is kept; only if both
  // are missing is there no summary, and the header then stays without its line.
  const patients = count('all') ?? count('totalPatients');
  if (patients === undefined) return undefined;
  // A missing part counts as 0: 4 in wards and 10 at clinics with no ED figure make 14.
  return { patients, present: (count('ipd') ?? 0) + (count('opd') ?? 0) + (count('ed') ?? 0) };
}

/**
 * Key is the short name, also used to hide the IPD tile, and name is the field that holds the
 * detailed entry. The order is that of the tiles.
 */
const CENSUS = [
  { key: 'ipd', name: 'ipdPatients', label: 'IPD Patients' },
  { key: 'opd', name: 'opdPatients', label: 'OPD Patients' },
  { key: 'ed', name: 'edPatients', label: 'ED Patients' },
  { key: 'discharged', name: 'dischargedPatients', label: 'Discharged' },
] as const;

export interface CensusCard {
  key: (typeof CENSUS)[number]['key'];
  label: string;
  count: number;
  /** Against the day before. */
  change: number;
}

/**
 * The direction overrules the sign: 'down' with 3 or with -3 gives -3 both times, and 'neutral'
 * gives 0 whatever the trend. With any other direction the trend is taken as it stands.
 */
function changeOf(entry: Fields): number {
  const trend = asNumber(entry.trend) ?? 0;
  if (entry.trendDirection === 'neutral') return 0;
  return entry.trendDirection === 'down' ? -Math.abs(trend) : trend;
}

/**
 * Works without an answer too: four cards with zeros then come back, which the page uses for their
 * labels while loading.
 */
export function censusCards(answer?: unknown): CensusCard[] {
  const census = figuresOf(answer);
  return CENSUS.map(({ key, name, label }) => {
    const entry = isRecord(census[name]) ? census[name] : {};
    // The count is looked for in the detailed entry and then under the short key. Without an
    // entry, a census.ipd of 7 gives a count of 7 and a change of 0.
    return { key, label, count: asNumber(firstOf(entry.count, census[key])) ?? 0, change: changeOf(entry) };
  });
}

export const loadCensusCards = async (signal?: AbortSignal): Promise<CensusCard[]> =>
  censusCards(await dashboardAnalyticsService.getCensusData({ facilityId: getFacilityId() }, signal));

export interface DepartmentCount {
  id: string;
  name: string;
  count: number;
  /** Of the fullest department's patients, from 0 to 1. */
  share: number;
}

export async function loadDepartmentCounts(signal?: AbortSignal): Promise<DepartmentCount[]> {
  const rows = await departmentsService.getPatientCounts({}, signal);
  const counts = rows.map(row => asNumber(row.count) ?? 0);
  // The floor of 1 keeps the division sound: no rows would give -Infinity, and only zeros would
  // give 0 / 0. Counts of 8, 4 and 0 become shares of 1, 0.5 and 0.
  const most = Math.max(1, ...counts);
  // Counts were read in the same order as the rows, so the index pairs them. The id falls back
  // through several fields to the name, as the card needs a key for each line.
  return rows.map((row, at) => ({
    id: asText(firstOf(row.departmentId, row._id, row.id, row.name)),
    name: asText(firstOf(row.name, row.departmentName)) || 'Unnamed department',
    count: counts[at] ?? 0,
    share: (counts[at] ?? 0) / most,
  }));
}
