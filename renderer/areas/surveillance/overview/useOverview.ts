/*
 * Gathers what the overview page shows for the chosen area and period, and the handlers that
 * change the choice. Area and days form `choice`, on which the requests depend; the figures at the
 * top come together through `useParts`, the rest through a `useLoaded` of its own. `isWhole` holds
 * back the disease mix, the causes, the facility table and the map until the first figures are
 * there or a short wait is over. The raw answers become figures through the rules of
 * `overviewRules` on the way out.
 */
import { startTransition, useEffect, useState } from 'react';
import { asNumber, expectAnswer, expectList, type Fields, inside, isRecord } from '#core/kit/answers';
import { daysOfPeriod, lastDays, type PeriodPreset } from '#core/kit/periods';
import { useLoaded } from '#ui/data/useLoaded';
import { readActivity } from '../facilities/activityRules';
import { facilityPoints, findPointList } from '../map/pointRules';
import { askOverview, askRisks, FIGURES_EVERY_MS } from '../services/overviewFigures';
import { surveillanceApiClient as client } from '../services/surveillanceApiClient';
import { latestDay } from '../services/surveillanceDays';
import { geocodeFacilities, spreadOverlappingMarkers } from '../shared/geocoding';
import { useAreaChoice } from '../shared/useAreaChoice';
import { useGeoScope } from '../shared/useGeoScope';
import { useParts } from '../shared/useParts';
import { dailyActivityRow } from './dailyActivityRules';
import {
  activityTotals,
  birthsDeathsSeries,
  coverageOf,
  FACILITY_TAB_TYPES,
  facilityTabs,
  typeCounts,
} from './overviewRules';

/**
 * The period a user starts with, "last_7_days", has to be among these values, as `daysOfPeriod`
 * looks it up here.
 */
export const OVERVIEW_PERIODS: readonly PeriodPreset[] = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: 'last_7_days', label: 'Last 7 Days', days: lastDays(7) },
  { value: 'last_30_days', label: 'Last 30 Days', days: lastDays(30) },
  { value: 'last_90_days', label: 'Last 90 Days', days: lastDays(90) },
];

/**
 * In milliseconds: the table of facilities is asked for again after a minute.
 */
const FOLLOWING = 60_000;
/**
 * Goes to the server as the limit and also divides the total into pages, so both stay in step.
 */
const ROWS = 10;
const LONGEST_WAIT_MS = 1_500;

/** The national picture, or that of an area, for some days. */
export function useOverview() {
  const { countryCode } = useGeoScope();
  const area = useAreaChoice();
  const [period, setPeriod] = useState('last_7_days');
  const today = latestDay();
  // If the period yields no days, the latest day alone is shown.
  const { start: from, end: to } = daysOfPeriod(period, OVERVIEW_PERIODS, today) ?? {
    start: today,
    end: today,
  };
  const { scope, region, district } = area;
  // Kept apart from the days because the map depends on the place and not on the period.
  const place = [countryCode, region, district];
  const choice = [...place, from, to];

  const parts = useParts({
    choice,
    every: FIGURES_EVERY_MS,
    ask: signal => askOverview({ from, to }, scope, { signal }),
  });
  // The map and what lies further down would hold the first figures up. They don't wait long for a slow server.
  const [isWhole, setWhole] = useState(false);
  // While the figures load, the timer runs for 1.5 seconds. When they arrive earlier, the cleanup
  // drops that timer and a new one fires at once. Nothing sets `isWhole` back to false, so a later
  // change of period or area doesn't hide the lower sections again.
  useEffect(() => {
    const show = () => startTransition(() => setWhole(true));
    const timer = setTimeout(show, parts.loading ? LONGEST_WAIT_MS : 0);
    return () => clearTimeout(timer);
  }, [parts.loading]);
  const named = { ...scope, period, from, to };
  const mix = useLoaded({
    choice,
    when: isWhole,
    every: FIGURES_EVERY_MS,
    load: async signal =>
      expectList(await client.getDiseaseMix(named, { signal }), 'breakdown', 'categories', 'mix', 'diseases'),
  });
  // Has no `when`, unlike the mix and the causes, and so doesn't wait for `isWhole`.
  const risks = useLoaded({
    choice,
    every: FIGURES_EVERY_MS,
    load: async signal =>
      expectList(await askRisks(period, { from, to }, scope, { signal }), 'districts', 'risks'),
  });
  const causes = useLoaded({
    choice,
    when: isWhole,
    every: FIGURES_EVERY_MS,
    load: async signal => expectList(await client.getCauseOfDeath(named, { signal }), 'breakdown', 'causes'),
  });

  const [tab, setTab] = useState('Hospitals');
  const [page, setPage] = useState(1);
  const [search, setSearch] = useState('');
  const tabs = parts.data?.tabs.answer ? facilityTabs(parts.data.tabs.answer) : FACILITY_TAB_TYPES;
  // The fixed types go before those of the server, so "Hospitals" means "hospital" whatever was
  // sent. The server's tabs only add labels that the fixed ones lack.
  const facilityType = FACILITY_TAB_TYPES[tab] ?? tabs[tab] ?? 'hospital';
  // Trimmed before it becomes part of the view, so a space at the end is no new search.
  const typed = search.trim();
  const activity = useLoaded({
    choice,
    view: [facilityType, page, typed],
    when: isWhole,
    every: FOLLOWING,
    load: async signal => {
      // An empty search adds no `search` field to the request at all.
      const answer = expectAnswer(
        await client.getFacilityActivity(
          { from, to, facilityType, page, limit: ROWS, ...scope, ...(typed && { search: typed }) },
          { signal },
        ),
      );
      const read = readActivity(answer);
      const body = inside(isRecord(answer) ? (answer.data ?? answer) : undefined);
      const paging = [inside(body.pagination), inside(body.meta), body] as Fields[];
      // The total may stand in `pagination`, in `meta` or beside the rows; the first number found
      // counts, even 0.
      const total = paging.map(each => asNumber(each.total)).find(each => each !== undefined);
      // A total of 23 makes 3 pages. Without a total the rows at hand are counted, so a full page
      // of 10 looks like the only one.
      return {
        read,
        fields: body as Fields,
        rows: read.rows.map(dailyActivityRow),
        totalPages: Math.ceil((total ?? read.rows.length) / ROWS),
      };
    },
  });

  const [mapTab, setMapTab] = useState('Hospitals');
  const mapType = FACILITY_TAB_TYPES[mapTab] ?? tabs[mapTab] ?? 'hospital';
  // The days are missing on purpose: another period leaves the places of the facilities as they
  // are. Without `every`, no interval is set for asking again either.
  const places = useLoaded({
    choice: [...place, mapType],
    when: isWhole,
    load: async signal => {
      const rows = findPointList(
        expectAnswer(await client.getFacilitiesGeo({ type: mapType, ...scope }, { signal })),
      );
      // Places are looked up first, as the points are made from the rows that come back. Markers
      // can be spread only once all points are known.
      const points = facilityPoints(await geocodeFacilities(rows), mapType);
      return spreadOverlappingMarkers(points).map(point => ({ ...point }));
    },
  });

  const answers = parts.data;
  // `coverage`, `totals` and `series` have no figures until the parts have data. `counts` also
  // needs an answer about the types, so that a missing one isn't shown as zeros.
  return {
    isWhole,
    area,
    period,
    from,
    to,
    parts,
    mix,
    risks,
    causes,
    activity,
    places,
    tab,
    page,
    search,
    mapTab,
    tabs: Object.keys(tabs),
    coverage: answers && coverageOf(answers.coverage.answer, answers.overview.answer),
    totals: answers && activityTotals(answers.activity.answer),
    series: answers && birthsDeathsSeries(answers.trend.answer),
    counts: answers?.types.answer === undefined ? undefined : typeCounts(answers.types.answer),
    // Page 5 of one list may not exist in another, so whatever changes the list goes back to page
    // 1. The same holds for the area, the tab and the search below.
    choosePeriod: (next: string) => {
      setPeriod(next);
      setPage(1);
    },
    chooseRegion: (code: string) => {
      area.setRegion(code);
      setPage(1);
    },
    chooseDistrict: (code: string) => {
      area.setDistrict(code);
      setPage(1);
    },
    chooseTab: (next: string) => {
      setTab(next);
      setPage(1);
    },
    setPage,
    changeSearch: (text: string) => {
      setSearch(text);
      setPage(1);
    },
    setMapTab,
  };
}
