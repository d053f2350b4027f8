import { needsTriage as isUntriaged } from '#areas/emergency/services/emergencyRules';
import { asText, type Fields, isEmptyValue } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import type { ShiftBed } from '../services/activeShift';
import {
  ACUITY_WEIGHTS,
  keyOfRow,
  type NurseRow,
  normalizeNurseRow,
  rowOfBed,
  withFindings,
} from './worklistRow';

export interface WorklistSources {
  /** Everybody in the hospital, as far as they were read. */
  active: readonly Fields[];
  /** Those whom the view shows, where the server has chosen them. */
  listed?: readonly Fields[];
  /** They were read after `active`. */
  isListedNewer?: boolean;
  beds: readonly ShiftBed[];
  careTeam: readonly Fields[];
}

const RANK: Record<string, number> = { IPD: 3, ED: 2, OPD: 1 };
const rankOf = ({ type }: NurseRow) => RANK[type] ?? 0;

const personOf = (row: NurseRow): string => {
  const key = (keyOfRow(row) || row.mrn).toLowerCase();
  return key === 'n/a' ? '' : key;
};

const givenIn = (source: Fields): Fields =>
  Object.fromEntries(Object.entries(source).filter(([, value]) => !isEmptyValue(value)));

const OF_THIS_HOUR = [
  ...['condition', 'acuityLabel', 'acuityTier', 'acuity', 'acuityScore'],
  ...['latestVitals', 'vitalsSnapshot', 'vitals'],
];
const ofThisHour = (source: Fields): Fields =>
  Object.fromEntries(Object.entries(givenIn(source)).filter(([name]) => OF_THIS_HOUR.includes(name)));

/** What the list lacks and her own beds know. */
function withBed(row: NurseRow, bed: ShiftBed | undefined): NurseRow {
  if (!bed) return row;
  return {
    ...withFindings(row, bed.criticalFindings),
    shiftBed: bed,
    bedNumber: bed.bedNumber || row.bedNumber,
    ward: bed.wardName || row.ward,
    away: row.away || asText(bed.patient?.away),
    latestVitals: row.latestVitals ?? bed.vitals,
    allergies: bed.patient?.allergies ?? row.allergies,
  };
}

/** One row for each patient: the heavier visit counts, and whoever is only hers comes last. */
export function joinWorklist({
  active,
  listed = [],
  isListedNewer = false,
  beds,
  careTeam,
}: WorklistSources): NurseRow[] {
  const rows = new Map<string, NurseRow>();
  const nameless: NurseRow[] = [];
  const add = (row: NurseRow) => {
    const key = personOf(row);
    const former = rows.get(key);
    if (!key) nameless.push(row);
    else if (!former || rankOf(row) > rankOf(former)) rows.set(key, row);
  };
  const chosen = listed.map(normalizeNurseRow);
  const sameVisit = new Map(chosen.map(row => [`${personOf(row)} ${row.type}`, row]));
  for (const source of active) {
    const row = normalizeNurseRow(source);
    const known = personOf(row) && sameVisit.get(`${personOf(row)} ${row.type}`);
    if (!known) {
      add(row);
      continue;
    }
    // One list knows the triage and the reactions to a medicine, the other what is awaited.
    const both = { ...known.source, ...givenIn(source), ...(isListedNewer && ofThisHour(known.source)) };
    add(withFindings(normalizeNurseRow(both), known.criticalFindings));
  }
  // Another list of the same people adds only those whom the first one lacks.
  const addMissing = (row: NurseRow) => {
    if (personOf(row) && !rows.has(personOf(row))) add(row);
  };
  for (const row of chosen) addMissing(row);
  const taken = beds.filter(bed => bed.patientId);
  for (const bed of taken) addMissing(rowOfBed(bed));
  // Somebody lies there whose record nobody has linked to the bed yet.
  const unlinked = beds.filter(bed => !bed.patientId && bed.patientName);
  for (const source of careTeam) {
    const row = normalizeNurseRow(source);
    addMissing({ ...row, isCareAssignedOnly: true });
  }
  const bedOf = new Map(taken.map(bed => [bed.patientId.toLowerCase(), bed]));
  return [
    ...[...rows.values()].map(row => withBed(row, bedOf.get(keyOfRow(row)))),
    ...unlinked.map(bed => withBed(rowOfBed(bed), bed)),
    ...nameless,
  ];
}

const WORKLIST_TABS = [
  'All',
  'IPD',
  'OPD',
  'ED',
  'NO_VISIT',
  'discharge',
  'pending-labs',
  'deceased',
] as const;
export type WorklistTab = (typeof WORKLIST_TABS)[number];

const hasPending = (row: NurseRow) => row.pendingItems.length > 0 || row.hasPendingLabs;

const IN_TAB: Record<WorklistTab, (row: NurseRow) => boolean> = {
  All: row => !row.isDeceased,
  IPD: row => !row.isDeceased && row.type === 'IPD',
  OPD: row => !row.isDeceased && row.type === 'OPD',
  ED: row => !row.isDeceased && row.type === 'ED',
  NO_VISIT: row => !row.isDeceased && row.type === 'NO_VISIT',
  discharge: row => !row.isDeceased && row.dischargeReady,
  'pending-labs': row => !row.isDeceased && hasPending(row),
  deceased: row => row.isDeceased,
};

export const countDashboardPatients = (rows: readonly NurseRow[]): Record<WorklistTab, number> =>
  Object.fromEntries(WORKLIST_TABS.map(tab => [tab, rows.filter(IN_TAB[tab]).length])) as Record<
    WorklistTab,
    number
  >;

export const WORKLIST_SORTS = ['Bed', 'Highest Acuity', 'Lowest Acuity', 'Name (A-Z)'] as const;
export type WorklistSort = (typeof WORKLIST_SORTS)[number];

const weightOf = ({ acuity, acuityScore }: NurseRow): number =>
  1000 * (acuity ? ACUITY_WEIGHTS[acuity] : 0) + (acuityScore ?? 0);

const byName = (a: NurseRow, b: NurseRow) => a.name.localeCompare(b.name);
const ORDERS: Record<WorklistSort, (a: NurseRow, b: NurseRow) => number> = {
  // Whoever has no bed comes after those who lie in one.
  Bed: (a, b) =>
    Number(!a.bedNumber) - Number(!b.bedNumber) ||
    a.bedNumber.localeCompare(b.bedNumber, 'en', { numeric: true }) ||
    byName(a, b),
  'Highest Acuity': (a, b) => weightOf(b) - weightOf(a) || byName(a, b),
  'Lowest Acuity': (a, b) => weightOf(a) - weightOf(b) || byName(a, b),
  'Name (A-Z)': byName,
};

/** Nobody has judged yet how urgent they are: they come before everybody else. */
export const needsTriage = (row: NurseRow): boolean =>
  row.type === 'ED' && isUntriaged({ status: row.edStatus.toLowerCase(), priority: row.triage });

const OVER = /^(discharged|completed|cancelled|left|transferred_out)$/i;

const isFound = ({ name, mrn, bedNumber, ward, veltoId }: NurseRow, search: string) =>
  holdsTyped([name, mrn, bedNumber, ward, veltoId].join(' '), search);

export interface WorklistChoice {
  /** Who belongs to the view; null for everybody. */
  only: ReadonlySet<string> | null;
  tab: WorklistTab;
  search: string;
  sort: WorklistSort;
}

/** Without a record nothing can be opened or recorded for them. */
export const hasRecord = (row: NurseRow): boolean => keyOfRow(row) !== '';

/** Those whom a view shows at all, before tabs and search. Whoever lies in her bed is hers, record or not. */
export const inView = (rows: readonly NurseRow[], only: WorklistChoice['only']): NurseRow[] =>
  rows.filter(row => {
    if (!only) return !OVER.test(row.status);
    return hasRecord(row) ? only.has(keyOfRow(row)) : row.shiftBed !== undefined;
  });

export const visibleWorklist = (
  rows: readonly NurseRow[],
  { only, tab, search, sort }: WorklistChoice,
): NurseRow[] =>
  inView(rows, only)
    .filter(row => IN_TAB[tab](row) && isFound(row, search))
    .sort((a, b) => Number(needsTriage(b)) - Number(needsTriage(a)) || ORDERS[sort](a, b));
