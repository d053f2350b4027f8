import type { Feature, FeatureCollection } from 'geojson';
import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord, numberOf } from '#core/kit/answers';
import { pointInFeature } from '../services/geo/shapes';
import type { FACILITY_TYPE_CODES, MapMetric } from './mapVocabulary';

/** From the least to the most, above zero. */
export const CHOROPLETH_RAMP = ['#14B8A6', '#FACC15', '#F97316', '#EF4444', '#B91C1C'] as const;
const RADII = [5, 9, 13, 17, 22];

/** The values at which the ramp's colours stand. The least ones keep them apart where there are few cases. */
const colourStops = (most: number): number[] => [
  0.0001,
  Math.max(most / 4, 0.5),
  Math.max(most / 2, 1),
  Math.max((most * 3) / 4, 2),
  Math.max(most, 3),
];

const radiusStops = (most: number) => [
  0,
  Math.max(1, most / 4),
  Math.max(2, most / 2),
  Math.max(3, (most * 3) / 4),
  Math.max(4, most),
];

/** Between which two stops a value lies, and how far on the way. */
function between(stops: readonly number[], value: number): [from: number, part: number] {
  const next = stops.findIndex(stop => stop >= value);
  if (next === 0) return [0, 0];
  if (next === -1) return [stops.length - 2, 1];
  const [low = 0, high = 1] = stops.slice(next - 1);
  return [next - 1, (value - low) / (high - low)];
}

const channels = (colour: string) => [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16));

/** The colour of a value, for the map and for what stands beside it. */
export function colourOf(value: number, most: number, zero: string): string {
  if (!(value > 0)) return zero;
  const [at, part] = between(colourStops(most), value);
  const [low, high] = [channels(CHOROPLETH_RAMP[at]!), channels(CHOROPLETH_RAMP[at + 1]!)];
  const mixed = low.map((each, index) => Math.round(each + part * (high[index]! - each)));
  return `#${mixed.map(each => each.toString(16).padStart(2, '0')).join('')}`.toUpperCase();
}

/** The radius of a village's circle, in pixels. */
export function radiusOf(value: number, most: number): number {
  const [at, part] = between(radiusStops(most), value);
  return RADII[at]! + part * (RADII[at + 1]! - RADII[at]!);
}

/** The metrics that the server counts for each area, in its words. */
export const DISTRICT_METRIC_SOURCES: Partial<Record<MapMetric, { domain: string; metric: string }>> = {
  Staff: { domain: 'facilities', metric: 'staff' },
  Active: { domain: 'patients', metric: 'active' },
  New: { domain: 'patients', metric: 'new' },
  Deaths: { domain: 'diseases', metric: 'deaths' },
};

export type AreaLevel = 'district' | 'village';
export type AreaCounts = ReadonlyMap<string, number>;

function added(counts: Map<string, number>, area: string, value: number): void {
  if (area) counts.set(area, (counts.get(area) ?? 0) + value);
}

/** What the server counted. A later row of an area takes the place of the earlier one. */
export function countsOfMetric(answer: unknown, level: AreaLevel): AreaCounts {
  const body = inside(answer);
  const rows = [answer, body.data, body.rows, inside(body.data).rows].find(Array.isArray) ?? [];
  const counts = new Map<string, number>();
  for (const row of rows.filter(isRecord)) {
    const area = asText(
      level === 'village'
        ? firstOf(row.villageCode, row.code)
        : firstOf(row.districtCode, row.regionCode, row.code),
    );
    if (area) counts.set(area, numberOf(row.value, row.count));
  }
  return counts;
}

const CASE_LISTS = ['points', 'items', 'results', 'features', 'clusters', 'cases'];

function casesIn(answer: unknown): Fields[] {
  const body = isRecord(answer) ? (answer.data ?? answer) : answer;
  const list = Array.isArray(body) ? body : CASE_LISTS.map(key => inside(body)[key]).find(Array.isArray);
  return (list ?? []).filter(isRecord).map(row => {
    const { coordinates } = inside(row.geometry);
    if (!Array.isArray(coordinates) || !isRecord(row.properties)) return row;
    return { ...row.properties, lng: coordinates[0], lat: coordinates[1] };
  });
}

/** The district in which a point lies; for records that don't tell it. */
export const districtAt = (lng: number, lat: number, districts: readonly Feature[]): string =>
  asText(districts.find(district => pointInFeature(lng, lat, district))?.properties?.code);

/** Cases by district: each point counts what it stands for, and itself where it says nothing. */
export function countsOfCases(answer: unknown, districts: readonly Feature[]): AreaCounts {
  const counts = new Map<string, number>();
  for (const row of casesIn(answer)) {
    const lat = asNumber(firstOf(row.lat, row.latitude, row.y));
    const lng = asNumber(firstOf(row.lng, row.longitude, row.x));
    if (lat === undefined || lng === undefined) continue;
    const own = asText(firstOf(row.districtCode, row.regionCode, row.district, row.code));
    added(
      counts,
      own || districtAt(lng, lat, districts),
      numberOf(row.count, row.cases, row.total, row.weight) || 1,
    );
  }
  return counts;
}

/** A point of the map, or what has no place and tells its district. */
interface Counted {
  id?: string;
  lng?: number;
  lat?: number;
  districtCode?: string;
  count?: number;
}

const districtOf = ({ districtCode, lng, lat }: Counted, districts: readonly Feature[]): string =>
  districtCode || (lng === undefined || lat === undefined ? '' : districtAt(lng, lat, districts));

/** How many lie in each district: facilities, or the patients for whom each point stands. */
export function countsOfPoints(points: readonly Counted[], districts: readonly Feature[]): AreaCounts {
  const counts = new Map<string, number>();
  for (const point of points) added(counts, districtOf(point, districts), point.count || 1);
  return counts;
}

/** The facilities of each type with what came to them, as the server's lists tell it. */
export type FacilitiesByType = Readonly<Partial<Record<string, { facilities: readonly Fields[] }>>>;

const VISIT_ORDER = [
  'hospital',
  'pharmacy',
  'lab',
  'clinic',
] satisfies (typeof FACILITY_TYPE_CODES)[number][];

/** Visits by district, of the facilities of which it is known. */
export function countsOfVisits(
  lists: FacilitiesByType,
  places: readonly Counted[],
  districts: readonly Feature[],
): AreaCounts {
  const known = new Map(places.map(facility => [facility.id, facility]));
  const counts = new Map<string, number>();
  for (const facility of VISIT_ORDER.flatMap(type => lists[type]?.facilities ?? [])) {
    const place = known.get(asText(firstOf(facility.id, facility._id, facility.facilityId)));
    const visits = numberOf(facility.visits, facility.totalVisits);
    if (place && visits) added(counts, districtOf(place, districts), visits);
  }
  return counts;
}

/**
 * Whether each district has reported. Nothing is known of one that is silent, which is not zero; and of one that is not
 * listed, as the person does not see it.
 */
export type Reporting = ReadonlyMap<string, boolean>;

export function reportingDistricts(comparison: readonly Fields[]): Map<string, boolean> {
  const districts = new Map<string, boolean>();
  for (const row of comparison) {
    const { reporting, active, total } = inside(row.facilities);
    const isSilent = asNumber(firstOf(reporting, active)) === 0 && (asNumber(total) ?? 1) > 0;
    const code = asText(firstOf(row.districtCode, row.code, row.regionCode, idOf(row)));
    // Whoever sees single facilities gets a row for each of them.
    districts.set(code, !isSilent || districts.get(code) === true);
  }
  return districts;
}

/** "told" has a value, zero included; "silent" areas reported nothing; of "unknown" ones nothing was loaded. */
export type AreaState = 'told' | 'silent' | 'unknown';

export interface AreaFigure {
  code: string;
  name: string;
  state: AreaState;
  value: number;
}

/**
 * Every district with its figure. A count that is there is shown, whoever was silent besides, and also where the boundaries
 * know no such area. Where nobody knows whether somebody reported, a zero may be one or none.
 */
export function areaFigures(
  districts: FeatureCollection,
  counts: AreaCounts | undefined,
  reporting: Reporting | undefined,
): AreaFigure[] {
  const drawn = new Set(districts.features.map(({ properties }) => asText(properties?.code)));
  const others = [...(counts ?? [])].filter(([code, value]) => value > 0 && !drawn.has(code));
  const figures = districts.features.map(({ properties }): AreaFigure => {
    const code = asText(properties?.code);
    const value = counts?.get(code) ?? 0;
    const hasReported = reporting?.get(code);
    const state =
      value > 0 ? 'told' : !counts || hasReported === undefined ? 'unknown' : hasReported ? 'told' : 'silent';
    return { code, name: asText(properties?.name) || code, state, value };
  });
  return [
    ...figures,
    ...others.map(([code, value]): AreaFigure => ({ code, name: code, state: 'told', value })),
  ];
}

/** The highest on top, silent ones below zero. */
export const byFigure = (figures: readonly AreaFigure[]): AreaFigure[] =>
  figures.toSorted(
    (a, b) =>
      Number(a.state !== 'told') - Number(b.state !== 'told') ||
      b.value - a.value ||
      a.name.localeCompare(b.name),
  );

export const highest = (counts: AreaCounts | undefined): number => Math.max(0, ...(counts?.values() ?? []));
