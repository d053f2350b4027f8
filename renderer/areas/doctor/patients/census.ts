/*
 * Loads one page of a doctor's patients and the counts for every tab, and holds the rules that the
 * page applies to them. Both requests build their filters through the same helper, so a tab's
 * number and its list describe the same selection; only the list adds a tab type and a page.
 * Answers are checked and reshaped here before the page sees them. The remaining functions are
 * pure: they choose another tab for a fruitless search, keep the chosen department on offer and
 * word a state.
 */
import { encountersService } from '#areas/frontdesk/services/encountersService';
import {
  asNumber,
  asText,
  expectPage,
  expectRecord,
  type Fields,
  idOf,
  isRecord,
  type Page,
} from '#core/kit/answers';
import { wordsOf } from '../home/homeRules';
import { periodToCensusParams } from '../services/encounterRow';
import { type DoctorPatient, doctorPatientOf } from '../services/worklistRow';

/**
 * The values double as the keys under which the server's counts are read. The tab type derives
 * from this list, so a new entry also demands one in CENSUS_TYPE_BY_TAB.
 */
export const CENSUS_TABS = [
  { value: 'all', label: 'All' },
  { value: 'ipd', label: 'IPD' },
  { value: 'opd', label: 'OPD' },
  { value: 'ed', label: 'ED' },
  { value: 'warning', label: 'Warning' },
  { value: 'critical', label: 'Critical' },
  { value: 'deceased', label: 'Deceased' },
] as const;
export type CensusTab = (typeof CENSUS_TABS)[number]['value'];

/**
 * An undefined type leaves the parameter out of the request, which is how All asks for everybody.
 */
export const CENSUS_TYPE_BY_TAB: Record<CensusTab, string | undefined> = {
  all: undefined,
  ipd: 'IPD',
  opd: 'OPD',
  ed: 'ED',
  warning: 'WARNING',
  critical: 'CRITICAL',
  deceased: 'DECEASED',
};

export const CENSUS_PAGE = 20;

/** What narrows the list and its counts alike. */
export interface CensusChoice {
  doctorId: string;
  period: string;
  departmentId: string;
  search?: string;
}

/**
 * A department or search that is not set adds no key at all, so the server never receives a blank
 * filter.
 */
const queryOf = ({ period, departmentId, search }: CensusChoice) => ({
  ...periodToCensusParams(period),
  ...(departmentId && { departmentId }),
  ...(search && { search }),
});

export async function loadCensus(
  choice: CensusChoice,
  tab: CensusTab,
  page: number,
  signal?: AbortSignal,
): Promise<Page<DoctorPatient>> {
  const type = CENSUS_TYPE_BY_TAB[tab];
  const query = { page, limit: CENSUS_PAGE, ...queryOf(choice), ...(type && { type }) };
  const answer = await encountersService.getDoctorFacilityPatients(choice.doctorId, query, signal);
  const { rows, total } = expectPage(answer, 'patients');
  // Without a total from the server, the rows up to here are counted: page 3 with 7 rows gives 2 ×
  // 20 + 7 = 47, which is exact on the last page.
  return { rows: rows.map(doctorPatientOf), total: total ?? (page - 1) * CENSUS_PAGE + rows.length };
}

export interface CensusDepartment {
  id: string;
  name: string;
  count?: number;
}

export type CensusCounts = Record<CensusTab, number> & {
  /**
   * Null means that the server sent no number, which differs from zero: the page then turns to
   * another source.
   */
  active: number | null;
  departments: CensusDepartment[];
};

export async function loadCensusCounts(choice: CensusChoice, signal?: AbortSignal): Promise<CensusCounts> {
  const answer = await encountersService.getDoctorFacilityPatientCounts(
    choice.doctorId,
    queryOf(choice),
    signal,
  );
  const outer = expectRecord(answer);
  // The counts may lie under `data` or at the top level of the answer; both shapes are accepted.
  const counts: Fields = isRecord(outer.data) ? outer.data : outer;
  const departments = Array.isArray(counts.departments) ? counts.departments : [];
  // A missing tab count becomes 0, and foundElsewhere therefore never leads to that tab.
  const tabs = CENSUS_TABS.map(({ value }) => [value, asNumber(counts[value]) ?? 0]);
  return {
    ...(Object.fromEntries(tabs) as Record<CensusTab, number>),
    active: typeof counts.active === 'number' ? counts.active : null,
    departments: departments.filter(isRecord).map(each => ({
      id: idOf(each),
      name: asText(each.name),
      count: asNumber(each.count),
    })),
  };
}

/**
 * The other tabs are conditions or All, which can overlap with a visit kind, so they do not count
 * when looking for the only one.
 */
const VISITS: readonly CensusTab[] = ['ipd', 'opd', 'ed'];

/** Where a search that finds nobody under one tab does find somebody: the only kind of visit, else all. */
export function foundElsewhere(
  counts: Readonly<Record<CensusTab, number>>,
  tab: CensusTab,
  tabs: readonly (typeof CENSUS_TABS)[number][],
): { tab: CensusTab; label: string } | undefined {
  // From IPD with OPD 1, ED 0 and All 1 the result is "1 in OPD"; with OPD 1, ED 2 and All 3 it is
  // "3 in All". It is undefined when neither rule finds a tab with somebody in it.
  const others = tabs.filter(({ value }) => value !== tab && counts[value] > 0);
  const visits = others.filter(({ value }) => VISITS.includes(value));
  const found = visits.length === 1 ? visits[0] : others.find(({ value }) => value === 'all');
  return found && { tab: found.value, label: `${counts[found.value]} in ${found.label}` };
}

/** The departments of the present counts; the chosen one stays though nobody in it fits any more. */
export function departmentOptions(
  departments: readonly CensusDepartment[],
  chosen: { id: string; name: string },
): CensusDepartment[] {
  // Dropping the chosen department would leave the dropdown with a value that has no option. It is
  // appended with a count of 0, since the present counts do not mention it.
  if (!chosen.id || departments.some(({ id }) => id === chosen.id)) return [...departments];
  return [...departments, { id: chosen.id, name: chosen.name || 'Selected department', count: 0 }];
}

const SMALL = ['in', 'on', 'at', 'to', 'for', 'by', 'of', 'and', 'with', 'from'];

/** "admitted_in_ward" reads "Admitted in Ward". */
export function stateText(state: string): string {
  // Only words after the first are lowered, so a state that begins with one of the small words
  // keeps its opening capital.
  const words = wordsOf(state.toLowerCase()).split(' ');
  return words
    .map((word, at) => (at > 0 && SMALL.includes(word.toLowerCase()) ? word.toLowerCase() : word))
    .join(' ');
}
