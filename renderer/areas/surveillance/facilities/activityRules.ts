import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { withoutFormula } from '#ui/files/csv';
import { submissionAge } from '../aggregates/coverageRules';
import { facilityTypeOf, MAP_FACILITY_TYPES } from '../map/mapVocabulary';
import { facilityFreshnessOf } from '../services/facilityFreshness';
import { grouped } from '../shared/counts';

export const FACILITY_CATEGORIES = Object.keys(MAP_FACILITY_TYPES);

/** The types that the server is asked for; a category without one counts as hospitals. */
export const FACILITY_CATEGORY_TYPES = MAP_FACILITY_TYPES;
export const facilityCategoryType = (category: string): string => facilityTypeOf(category) ?? 'hospital';

/** "Total Visits", "total_visits" and "totalVisits" are one name. */
const nameOf = (text: unknown) =>
  asText(text)
    .toLowerCase()
    .replace(/[\s_-]+/g, '');

interface Told {
  value?: string;
  trend?: string;
}

const textOf = (...values: unknown[]) => asText(firstOf(...values)) || undefined;

function tilesIn(source: unknown): Map<string, Told> {
  if (Array.isArray(source))
    return new Map(
      source
        .filter(isRecord)
        .map(item => [
          nameOf(firstOf(item.key, item.label)),
          { value: textOf(item.value, item.current), trend: textOf(item.trend) },
        ]),
    );
  return new Map(
    Object.entries(inside(source)).map(([name, tile]) => {
      if (!isRecord(tile)) return [nameOf(name), { value: textOf(tile) }];
      const change = asNumber(tile.deltaPercent);
      const trend = change === undefined ? undefined : `${change >= 0 ? '+' : ''}${change}%`;
      return [nameOf(name), { value: textOf(tile.current, tile.value), trend }];
    }),
  );
}

const averagesIn = (source: unknown): Map<string, string | undefined> =>
  Array.isArray(source)
    ? new Map(
        source
          .filter(isRecord)
          .map(item => [
            nameOf(firstOf(item.key, item.label, item.name)),
            textOf(item.value, item.count, item.avg, 0),
          ]),
      )
    : new Map(
        Object.entries(inside(source)).map(([name, item]) => [
          nameOf(name),
          isRecord(item) ? textOf(item.value, item.avg, item.count, 0) : textOf(item),
        ]),
      );

export interface ActivityAnswer {
  tiles: Map<string, Told>;
  summary: Fields;
  rows: Fields[];
  averages: Map<string, string | undefined>;
  totalPages: number;
  /** Rows in all; where the server tells only the number of pages, as many as they hold. */
  total: number;
  isCounted: boolean;
}

export const PAGE_SIZE = 20;

/** What facilities did, in whichever of its forms the server tells it. */
export function readActivity(answer: unknown): ActivityAnswer {
  const body = isRecord(answer) && answer.data ? answer.data : answer;
  const fields = inside(body);
  const list = [fields.facilities, fields.rows, fields.items, body].find(Array.isArray) as
    | unknown[]
    | undefined;
  const rows = (list ?? []).filter(isRecord);
  const paging = inside(
    firstOf(fields.meta, fields.pagination, inside(answer).meta, inside(answer).pagination),
  );
  const [told, pages = 1] = [asNumber(paging.total), asNumber(paging.totalPages)];
  const total = told ?? (pages > 1 ? pages * PAGE_SIZE : rows.length);
  return {
    tiles: tilesIn(firstOf(fields.tiles, fields.nationalTiles, fields.kpis, fields.stats)),
    summary: inside(fields.summary),
    rows,
    averages: averagesIn(firstOf(fields.dailyAverages, fields.averages, fields.dailyAvg, fields.daily)),
    total,
    isCounted: told !== undefined,
    totalPages: Math.max(1, asNumber(paging.totalPages) ?? Math.ceil(total / PAGE_SIZE)),
  };
}

export interface ActivityTile {
  label: string;
  value: string;
  trend: string;
  /** Nobody told how it changed: the usual "+0%" stands there grey. */
  isTrendKnown: boolean;
  color: string;
}

const sumOf = (rows: readonly Fields[], field: string) =>
  rows.reduce((sum, row) => sum + (asNumber(row[field]) ?? 0), 0);
const countOf = (rows: readonly Fields[], type: string) => rows.filter(row => row.type === type).length;

const TILES = [
  {
    label: 'Total Visits',
    field: 'totalVisits',
    count: (rows: Fields[]) => sumOf(rows, 'visits'),
    color: '#3B82F6',
  },
  { label: 'Doctors', field: 'doctors', count: (rows: Fields[]) => sumOf(rows, 'doctors'), color: '#EC4899' },
  { label: 'Nurses', field: 'nurses', count: (rows: Fields[]) => sumOf(rows, 'nurses'), color: '#8B5CF6' },
  {
    label: 'Support Staff',
    field: 'supportStaff',
    count: (rows: Fields[]) => sumOf(rows, 'supportStaff'),
    color: '#10B981',
  },
  {
    label: 'Hospitals',
    field: 'hospitals',
    count: (rows: Fields[]) => countOf(rows, 'hospital'),
    color: '#F97316',
  },
  { label: 'Labs', field: 'labs', count: (rows: Fields[]) => countOf(rows, 'lab'), color: '#14B8A6' },
];

export function activityTiles({ tiles, summary, rows }: ActivityAnswer): ActivityTile[] {
  const trends = inside(summary.trends);
  return TILES.map(({ label, field, count, color }) => {
    const told = tiles.get(nameOf(field));
    const trend = told?.trend ?? textOf(trends[field]);
    return {
      label,
      color,
      value: told?.value ?? textOf(summary[field]) ?? String(count(rows)),
      trend: trend ?? '+0%',
      isTrendKnown: trend !== undefined,
    };
  });
}

export interface DailyAverage {
  label: string;
  value: string;
  color: string;
}

const AVERAGES = [
  { label: 'Referrals', names: ['referrals'], field: 'referrals', sum: 'referrals', color: '#3B82F6' },
  { label: 'Approval', names: ['approved', 'approval'], field: 'approved', color: '#10B981' },
  { label: 'Decline', names: ['declined', 'decline'], field: 'declined', color: '#EF4444' },
  { label: 'Diagnosed', names: ['diagnosed'], field: 'diagnosed', color: '#8B5CF6' },
  { label: 'Pending', names: ['pending'], field: 'pending', color: '#F59E0B' },
  { label: 'Admitted', names: ['admitted'], field: 'admitted', sum: 'newPatients', color: '#14B8A6' },
  { label: 'Discharged', names: ['discharged'], field: 'discharged', color: '#64748B' },
];

/** What an average day brought. Where the server tells only of all `days` together, they are parted here. */
export function dailyAverages({ averages, summary, rows, total }: ActivityAnswer, days = 1): DailyAverage[] {
  // The first page alone would make every day too small.
  const isWhole = rows.length >= total;
  const perDay = (all: unknown) => {
    const whole = asNumber(all);
    if (whole === undefined) return textOf(all);
    const average = whole / days;
    return String(average < 10 ? Math.round(average * 10) / 10 : Math.round(average));
  };
  return AVERAGES.map(({ label, names, field, sum, color }) => ({
    label,
    color,
    value: grouped(
      names.map(name => averages.get(name)).find(Boolean) ??
        // Of days without reports the server tells a sum of 0, and no average.
        (names.some(name => averages.has(name))
          ? undefined
          : perDay(firstOf(summary[field], sum && isWhole ? sumOf(rows, sum) : undefined))) ??
        '—',
    ),
  }));
}

export interface ActivityRow {
  id?: string;
  facility: string;
  date: string;
  /** Doctors, nurses, support, admin, departments, visits, referrals, new patients, appointments. */
  counts: string[];
  /** Which of the counts somebody has told; the others read 0 and are none. */
  told: boolean[];
  ratio: string;
  /** It has told nothing of this day so far. */
  isSilent: boolean;
}

const COUNTS = [
  ['doctors'],
  ['nurses'],
  ['supportStaff', 'support'],
  ['adminStaff', 'admin'],
  ['departments'],
  ['visits'],
  ['referrals'],
  ['newPatients'],
  ['appointments'],
];

/** What facilities of any kind report of a day; their staff is known without. */
const REPORTED = ['visits', 'referrals', 'newPatients', 'appointments', 'dispensings', 'testsDone'];
export const isSilentDay = (row: Fields): boolean => REPORTED.every(name => textOf(row[name]) === undefined);

export function activityRow(row: Fields): ActivityRow {
  const date = parseMoment(asText(row.date));
  return {
    id: asText(firstOf(row.facilityId)) || idOf(row) || undefined,
    facility: textOf(row.facilityName, row.name) ?? '—',
    date: date?.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' }) ?? '—',
    counts: COUNTS.map(names => textOf(...names.map(name => row[name])) ?? '0'),
    told: COUNTS.map(names => textOf(...names.map(name => row[name])) !== undefined),
    ratio: textOf(row.ratio, row.newVsAppointments) ?? '0%',
    isSilent: isSilentDay(row),
  };
}

/** Green where more came for the first time, pink where fewer did or nobody can tell. */
export const isGoodRatio = (ratio: string): boolean => Number.parseFloat(ratio) >= 0;

export interface FacilityPosition {
  id: string;
  name: string;
  lat?: number;
  lng?: number;
  /** As it came: marked where a change of it still waits on this device. */
  record?: Fields;
}

/**
 * Where a row's facility is. Health posts share names, so the name counts only for a row that has no identifier: another
 * one's position would stand there, ready to be saved.
 */
export function positionOf(
  row: Pick<ActivityRow, 'id' | 'facility'>,
  positions: readonly FacilityPosition[],
): { lat: number; lng: number; record?: Fields } | undefined {
  const found = row.id
    ? positions.find(({ id }) => id === row.id)
    : positions.find(({ name }) => name.toLowerCase() === row.facility.toLowerCase());
  return found?.lat && found.lng ? { lat: found.lat, lng: found.lng, record: found.record } : undefined;
}

const HEADERS = [
  'Facility Name',
  'Date',
  'Doctors',
  'Nurses',
  'Support Staff',
  'Admin Staff',
  'Departments',
  'Visits',
  'Referrals',
  'New Patients',
  'Appointments',
  'New vs Appointments',
];

/** Each cell between quotes, lines parted by line feeds: programs of the ministries read it so. */
export function activityCsv(rows: readonly Fields[]): string {
  const lines = rows.map(row => [
    textOf(row.facilityName, row.name) ?? '—',
    parseMoment(asText(row.date))?.toLocaleDateString() ?? '—',
    ...COUNTS.map(names => textOf(...names.map(name => row[name])) ?? '—'),
    textOf(row.ratio, row.newVsAppointments) ?? '-',
  ]);
  const cell = (text: string) => `"${(text === '-' ? text : withoutFormula(text)).replaceAll('"', '""')}"`;
  return [HEADERS, ...lines].map(line => line.map(cell).join(',')).join('\n');
}

export interface FreshnessRow {
  key: string;
  name: string;
  status: string;
  lastSubmitted: string;
}

const HOUR = 3_600_000;

/** How recently a facility has reported; by the time of its last report, else as the server calls it. */
export function freshnessRow(row: Fields, now = timeNow().getTime()): FreshnessRow {
  const item = facilityFreshnessOf(row);
  const at = parseMoment(item.lastSubmittedAt)?.getTime();
  const hours = at === undefined ? undefined : (now - at) / HOUR;
  const band = hours === undefined ? undefined : hours < 24 ? 'Fresh' : hours <= 72 ? 'Stale' : 'Offline';
  return {
    key: item.facilityId || item._id,
    name: item.facilityName || '—',
    status: textOf(row.status, item.status) ?? band ?? 'Offline',
    lastSubmitted: submissionAge(item, now).replace('Never', 'never'),
  };
}
