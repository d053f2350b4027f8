/*
 * Gathers the filters of the facilities section and its six loaded parts into one object for the
 * view. The area comes from useAreaChoice, while period, category, average type and page live
 * here; the requests and their `choice` keys are built from these. Changes of period, category,
 * region or district go through the choose functions, which also put the page back to 1. The
 * average type has a plain setter, since the averages are asked for without a page.
 */
import { useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { asText, expectAnswer, type Fields, firstOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { NO_CARDS, summaryCards } from '../forecast/forecastRules';
import { facilityPoints, findPointList, PLACES } from '../map/pointRules';
import { loadCountryAreas } from '../services/geo/countries';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { useAreaChoice } from '../shared/useAreaChoice';
import { useGeoScope } from '../shared/useGeoScope';
import {
  type FacilityPosition,
  facilityCategoryType,
  freshnessRow,
  PAGE_SIZE,
  readActivity,
} from './activityRules';

/**
 * 300,000 milliseconds, five minutes. The positions and the forecast are loaded without it.
 */
const FOLLOWING = 5 * 60_000;

/** What the section shows: its filters, and each part loaded by itself. */
export function useFacilities() {
  const { countryCode } = useGeoScope();
  const area = useAreaChoice();
  // Reckoned once, on the first render, so that an open section keeps its days when midnight
  // passes.
  const [period, setPeriod] = useState(() => ({ from: isoDateFromToday(-6), to: isoDateFromToday() }));
  const [category, setCategory] = useState('Hospitals');
  const [averageType, setAverageType] = useState('hospital');
  const [page, setPage] = useState(1);
  const facilityType = facilityCategoryType(category);
  const asked = { ...period, ...area.scope };
  // The key of the parts that hang on the period. Plain values, because `asked` is a new object on
  // every render.
  const place = [countryCode, area.region, area.district, period.from, period.to];

  const activity = useLoaded({
    choice: [...place, facilityType],
    view: [page],
    load: async signal =>
      readActivity(
        expectAnswer(
          await surveillanceApiClient.getFacilityActivity(
            { ...asked, facilityType, page, limit: PAGE_SIZE },
            { signal },
          ),
        ),
      ),
    every: FOLLOWING,
  });
  // Takes its own facility type, so that the averages can be of another kind than the list, and
  // sends neither page nor limit.
  const averages = useLoaded({
    choice: [...place, averageType],
    load: async signal =>
      readActivity(
        expectAnswer(
          await surveillanceApiClient.getFacilityActivity(
            { ...asked, facilityType: averageType },
            { signal },
          ),
        ),
      ),
    every: FOLLOWING,
  });
  // Without the period in key and request: where a facility stands does not hang on the days
  // chosen.
  const positions = useLoaded({
    choice: [countryCode, area.region, area.district],
    load: async (signal): Promise<{ list: FacilityPosition[]; rows: ReturnType<typeof findPointList> }> => {
      const rows = findPointList(
        expectAnswer(await surveillanceApiClient.getFacilitiesGeo(area.scope, { signal, ...PLACES })),
      );
      // Points are sought row by row, so that a facility without one keeps its entry, with `lat`
      // and `lng` undefined, and `list` stays in step with `rows`.
      const list = rows.map(row => {
        const [point] = facilityPoints([row]);
        return {
          id: asText(firstOf(row.id, row._id, row.facilityId)),
          name: asText(firstOf(row.name, row.facilityName)),
          lat: point?.lat,
          lng: point?.lng,
          record: row,
        };
      });
      return { list, rows };
    },
  });
  // Read through all pages rather than by `page`, so turning the page of the activity list does
  // not touch it.
  const freshness = useLoaded({
    choice: [countryCode, area.region, area.district, facilityType],
    load: async signal => {
      const { rows } = await readAllPages<Fields>((number, limit) =>
        surveillanceApiClient.getFacilityFreshness(
          { page: number, limit, facilityType, ...area.scope },
          { signal },
        ),
      );
      return rows.map(row => freshnessRow(row));
    },
    every: FOLLOWING,
  });
  const census = useLoaded({
    choice: place,
    load: async signal => expectAnswer(await surveillanceApiClient.getDailyCensus(asked, { signal })),
    every: FOLLOWING,
  });
  const forecast = useLoaded({
    choice: place,
    load: async signal => {
      const summary = expectAnswer(
        await surveillanceApiClient.getPredictiveSummary(
          { date: period.to, ...period, ...area.scope },
          { signal },
        ),
      );
      // The summary alone is asked for here, so the other three sources are told to be missing.
      const cards = summaryCards({ summary, forecast: undefined, staffing: undefined, trend: undefined });
      return cards.length > 0 ? cards : NO_CARDS;
    },
  });

  return {
    countryCode,
    area,
    period,
    category,
    averageType,
    page,
    facilityType,
    asked,
    activity,
    averages,
    positions,
    freshness,
    census,
    forecast,
    setPage,
    setAverageType,
    /** Whichever day was changed holds: the other one moves along rather than end before it begins. */
    choosePeriod: (next: typeof period) => {
      // A day field that was emptied changes nothing: the last full period stays.
      if (!next.from || !next.to) return;
      // ISO days compare rightly as text. With the 3rd to the 9th shown, a new start on the 12th
      // gives the 12th to the 12th, and a new end on the 1st gives the 1st to the 1st.
      const isBackwards = next.from > next.to;
      setPeriod(
        isBackwards
          ? next.from === period.from
            ? { from: next.to, to: next.to }
            : { from: next.from, to: next.from }
          : next,
      );
      setPage(1);
    },
    // Another category is another list, in which the page reached so far may not exist.
    chooseCategory: (next: string) => {
      setCategory(next);
      setPage(1);
    },
    chooseRegion: (code: string) => {
      if (area.isRegionLocked) return;
      area.setRegion(code);
      setPage(1);
    },
    /** The map offers the whole country: a district of another region takes that one along, where both may be seen. */
    chooseDistrict: async (code: string) => {
      if (area.isDistrictLocked) return;
      // Compared by the same three fields in turn, as servers' rows may carry the code under
      // different names.
      const isOfRegion = area.districts.some(row => firstOf(row.code, row.districtCode, row.id) === code);
      if (code && area.region && !isOfRegion) {
        // Leaves before anything is set, so a locked region never ends up beside a district of
        // another one.
        if (area.isRegionLocked) return;
        // Awaited before the first setter: if the lookup fails, region, district and page stay as
        // they were. A district the country does not know leaves the region empty.
        const country = await loadCountryAreas(countryCode);
        area.setRegion(country?.districtToRegionCode(code) ?? '');
      }
      area.setDistrict(code);
      setPage(1);
    },
  };
}
