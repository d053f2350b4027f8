/*
 * Loads what the surveillance map shows for one question and derives the figure of each area from
 * it. Points, reports, metrics, activity by facility type and villages are separate loads, each
 * with its own choice of values and its own condition. Points are read according to the layer,
 * with rows lacking a place kept aside so that they still count in their district. The counts are
 * then worked out from whichever loads the metric needs, and stay undefined until those have come.
 */
import type { Feature, FeatureCollection } from 'geojson';
import { useEffect, useMemo } from 'react';
import { asText, expectAnswer, expectList, type Fields, firstOf, inside } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { wholeActivity } from '../facilities/wholeActivity';
import { pointInFeature } from '../services/geo/shapes';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { geocodeFacilities, spreadOverlappingMarkers } from '../shared/geocoding';
import {
  type AreaCounts,
  countsOfCases,
  countsOfMetric,
  countsOfPoints,
  countsOfVisits,
  DISTRICT_METRIC_SOURCES,
  type FacilitiesByType,
  reportingDistricts,
} from './choroplethRules';
import { type StaffByType, type StaffTotals, staffOf } from './mapRules';
import { FACILITY_TYPE_CODES, facilityTypeOf, type MapLayer, type MapMetric } from './mapVocabulary';
import {
  diseasePoints,
  facilityPoints,
  findPointList,
  type MapPoint,
  PLACES,
  patientPoints,
  unplacedIn,
} from './pointRules';

export interface MapQuestion {
  /**
   * Part of the choice of each load in useMapData, but sent in none of the requests here.
   */
  country: string | null;
  layer: MapLayer;
  /** The tab of a facility type. */
  tab: string;
  /** By what the districts are counted. */
  metric: MapMetric;
  /**
   * First and last day of the period; both may be the same day.
   */
  from: string;
  to: string;
  /**
   * Empty while no district is open; the loads that need one test for that.
   */
  district: string;
  village: string;
  /**
   * The outlines of the districts, found by the `code` in their properties.
   */
  districts: FeatureCollection;
}

/** An open map follows what comes in. */
const FOLLOWING = 5 * 60_000;

/**
 * Empty codes are left out altogether, so a request never carries an empty filter.
 */
export const scopeOf = ({ district, village }: Pick<MapQuestion, 'district' | 'village'>) => ({
  ...(district && { districtCode: district }),
  ...(village && { villageCode: village }),
});

/** Answers stay in sight of whoever looks for why points are missing, and go with the page that asked. */
const slots = globalThis as {
  __VELTO_GEO_DIAG_LOGGED__?: boolean;
  __VELTO_GEO_RESPONSE__?: unknown;
  __VELTO_PATIENT_GEO_RESPONSE__?: unknown;
};

/** Servers narrow by district; one that doesn't must not fill it with the facilities of others. */
const isIn = (district: Feature | undefined, code: string, point: MapPoint): boolean =>
  !code ||
  (point.districtCode
    ? point.districtCode === code
    : !district || pointInFeature(point.lng, point.lat, district));

interface PointsAnswer {
  points: MapPoint[];
  /** How many records came, with or without a place. */
  found: number;
  /** Those without a place of which the district is known. */
  unplaced: ReturnType<typeof unplacedIn>;
  /**
   * The answer as it came: countsOfCases works from it, not from the points.
   */
  answer: unknown;
}

/**
 * Asks the service that belongs to the layer; whatever is neither facilities nor patients is read
 * as disease clusters. Failures are passed on to the caller.
 */
export async function loadPoints(question: MapQuestion, signal?: AbortSignal): Promise<PointsAnswer> {
  const { layer, tab, from, to } = question;
  const scope = scopeOf(question);
  if (layer === 'Facilities') {
    const type = facilityTypeOf(tab);
    const answer = expectAnswer(
      await surveillanceApiClient.getFacilitiesGeo(
        { ...(type && { type }), ...scope },
        { signal, ...PLACES },
      ),
    );
    const rows = findPointList(answer);
    // Geocoding has to come first, since facilityPoints drops each row that has no position.
    const points = facilityPoints(await geocodeFacilities(rows), type);
    if (rows.length > 0 && points.length === 0 && !slots.__VELTO_GEO_DIAG_LOGGED__) {
      slots.__VELTO_GEO_DIAG_LOGGED__ = true;
      slots.__VELTO_GEO_RESPONSE__ = answer;
    }
    // Used for points that carry no district code of their own. Without an outline, isIn lets such
    // points through.
    const area = question.districts.features.find(({ properties }) => properties?.code === question.district);
    const own = points.filter(point => isIn(area, question.district, point));
    // Compared with all points, not just `own`: a facility left out for lying in another district
    // would otherwise be taken for one without a place.
    const unplaced = unplacedIn(rows, points);
    // Spread last, so that the test for the district sees the positions before any marker is
    // moved.
    return { points: spreadOverlappingMarkers(own), found: rows.length, unplaced, answer };
  }
  if (layer === 'Patients') {
    const answer = expectAnswer(
      await surveillanceApiClient.getPatientGeo({ ...scope, from, to }, { signal }),
    );
    slots.__VELTO_PATIENT_GEO_RESPONSE__ = answer;
    const rows = findPointList(answer);
    const points = patientPoints(rows);
    return { points, found: rows.length, unplaced: unplacedIn(rows, points), answer };
  }
  const answer = expectAnswer(
    await surveillanceApiClient.getDiseaseClusters({ ...scope, from, to }, { signal }),
  );
  const rows = findPointList(answer);
  return { points: diseasePoints(rows), found: rows.length, unplaced: [], answer };
}

interface ActivityByType {
  lists: FacilitiesByType;
  staff: StaffByType;
  national: StaffTotals;
}

/**
 * Visits and staff for each facility type, next to the national totals. All requests run side by
 * side, and a single failure fails the whole load.
 */
async function loadByType(question: MapQuestion, signal: AbortSignal): Promise<ActivityByType> {
  const { from, to } = question;
  const ask = (more: object) => surveillanceApiClient.getFacilityActivity({ from, to, ...more }, { signal });
  // One record is enough here, as only the summary of this answer is read. It is asked without the
  // district, which keeps the totals national.
  const [national, types] = await Promise.all([
    ask({ facilityType: 'all', page: 1, limit: 1 }).then(expectAnswer),
    Promise.all(
      FACILITY_TYPE_CODES.map(async facilityType => {
        // The type and the scope stay the same on each page; wholeActivity supplies only the
        // paging.
        const own = { facilityType, ...scopeOf(question) };
        return [facilityType, await wholeActivity(paging => ask({ ...own, ...paging }))] as const;
      }),
    ),
  ]);
  return {
    lists: Object.fromEntries(types.map(([type, { rows }]) => [type, { facilities: rows }])),
    staff: Object.fromEntries(types.map(([type, { answer }]) => [type, summaryOf(answer)])),
    national: staffOf(summaryOf(national)),
  };
}

/**
 * The summary stands either at the top of the answer or under its `data`.
 */
const summaryOf = (answer: unknown): Fields =>
  inside(firstOf(inside(answer).summary, inside(inside(answer).data).summary));

export interface VillageRecord {
  code: string;
  name: string;
  districtCode: string;
  lng: number;
  lat: number;
}

/**
 * Villages pass through the same rules for positions as facilities: one at 0/0, out of range or
 * without a code is left out.
 */
async function loadVillages(district: string, signal: AbortSignal): Promise<VillageRecord[]> {
  const answer = await surveillanceApiClient.getVillages({ districtCode: district }, { signal });
  return expectList(answer, 'villages').flatMap(row => {
    const [place] = facilityPoints([row]);
    const code = asText(firstOf(row.pcode, row.code));
    return place && code
      ? [{ code, name: place.name ?? code, districtCode: district, lng: place.lng, lat: place.lat }]
      : [];
  });
}

/**
 * The names under which the list of compared districts may come.
 */
const COMPARISONS = ['districts', 'regions', 'facilities', 'comparison', 'groups', 'result'];

const loadReporting = async (date: string, signal: AbortSignal) =>
  reportingDistricts(
    expectList(
      await surveillanceApiClient.getRegionalComparison({ date, groupBy: 'district' }, { signal }),
      ...COMPARISONS,
    ),
  );

/** All that the map shows, each part loaded by itself. */
export function useMapData(question: MapQuestion) {
  const { country, layer, tab, metric, from, to, district, village, districts } = question;
  const place = [country, district, village];
  // The metric is no part of the choice: loadPoints doesn't read it, and `counts` follows it
  // without a new request.
  const points = useLoaded({
    choice: [...place, layer, tab, from, to],
    load: signal => loadPoints(question, signal),
    every: FOLLOWING,
  });
  const reports = useLoaded({
    choice: [country, from, to],
    // Silent is who told nothing of the first day and nothing of the last: early in the morning nobody has told of today.
    load: async signal => {
      // The Set makes one request of a period of one day; `last` then falls back to `first`.
      const [first, last = first] = await Promise.all(
        [...new Set([from, to])].map(date => loadReporting(date, signal)),
      );
      // A district that told nothing on the first day but something on the last counts as
      // reporting; it takes false on both to be silent.
      return new Map([...first!].map(([code, told]) => [code, told || last!.get(code) === true]));
    },
    every: FOLLOWING,
  });
  // Undefined for metrics that are counted from the loaded points instead of by the server.
  const source = DISTRICT_METRIC_SOURCES[metric];
  const metrics = useLoaded({
    choice: [country, district, metric, from, to],
    when: Boolean(source),
    load: async signal =>
      expectAnswer(
        await surveillanceApiClient.getMetricByDistrict(
          { ...source, from, to, ...(district && { districtCode: district }) },
          { signal },
        ),
      ),
    every: FOLLOWING,
  });
  // Needed for visits by district, and for the figures of an open district.
  const byType = useLoaded({
    choice: [...place, from, to],
    when: layer === 'Facilities' && (metric === 'Visits' || district !== ''),
    load: signal => loadByType(question, signal),
    every: FOLLOWING,
  });
  // Loaded without `every`, unlike the others, as villages don't change with the period.
  const villages = useLoaded({
    choice: [country, district],
    when: district !== '',
    load: signal => loadVillages(district, signal),
  });

  // The empty list of dependencies lets this run when the page goes, not at each change of the
  // question.
  useEffect(
    () => () => {
      // They hold the names and places of patients.
      delete slots.__VELTO_GEO_RESPONSE__;
      delete slots.__VELTO_PATIENT_GEO_RESPONSE__;
    },
    [],
  );

  // Visits are put into districts by the places of their facilities.
  const counted = source ? metrics : metric === 'Visits' && points.data ? byType : points;
  // Undefined means that there are no figures to show, which is not the same as zero.
  const counts = useMemo((): AreaCounts | undefined => {
    if (source)
      return metrics.data === undefined
        ? undefined
        : countsOfMetric(metrics.data, district ? 'village' : 'district');
    // Metrics without a source of their own are counted by district only, so an open district gets
    // none.
    if (!points.data || district) return undefined;
    const { features } = districts;
    if (metric === 'Cases') return countsOfCases(points.data.answer, features);
    // A patient record at 0/0 with a known district is drawn nowhere, but is counted here.
    const all = [...points.data.points, ...points.data.unplaced];
    if (metric !== 'Visits') return countsOfPoints(all, features);
    return byType.data && countsOfVisits(byType.data.lists, all, features);
  }, [metric, source, metrics.data, points.data, byType.data, district, districts]);

  // `counted` is the load on which `counts` currently depends.
  return { points, reports, byType, villages, counts, counted };
}
