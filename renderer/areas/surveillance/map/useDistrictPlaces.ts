import { useMemo } from 'react';
import { asText, expectAnswer, type Fields, firstOf } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { facilityFreshnessOf } from '../services/facilityFreshness';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { facilityTypeOf } from './mapVocabulary';
import {
  facilityPoints,
  facilityTypeIn,
  findPointList,
  type MapPoint,
  PLACES,
  sumOfCounts,
} from './pointRules';
import { type MapQuestion, scopeOf } from './useMapData';

/** A facility of the open district. */
export interface DistrictPlace {
  key: string;
  name: string;
  type: string;
  /** Missing where nobody has placed it. */
  lng?: number;
  lat?: number;
  /** Cases or patients there; null where it has reported nothing in the period, undefined where nobody knows. */
  count?: number | null;
  /** As it came: marked where a change of it still waits on this device. */
  record?: Fields;
  /** When its last report came; empty where nobody knows. */
  reportedAt: string;
}

interface Report {
  key: string;
  at: string;
}

/** Facilities with what was counted at them, the most on top and silent ones last. */
export function placesOf(
  facilities: readonly Omit<DistrictPlace, 'count' | 'reportedAt'>[],
  reports: readonly Report[] | undefined,
  points: readonly MapPoint[] | undefined,
  from: string,
): DistrictPlace[] {
  const reportedAt = new Map(reports?.map(({ key, at }) => [key, at]));
  // Cases of which nobody says where they were seen may be anybody's: then no facility has none.
  const isComplete = points?.every(({ facilityId }) => facilityId) ?? false;
  const places = facilities.map((facility): DistrictPlace => {
    const at = reportedAt.get(facility.key) ?? '';
    const counted = sumOfCounts(points?.filter(point => point.facilityId === facility.key) ?? []);
    const isSilent = at !== '' && at.slice(0, 10) < from;
    const none = isSilent ? null : at ? 0 : undefined;
    const count = counted > 0 ? counted : isComplete ? none : undefined;
    return { ...facility, reportedAt: at, count };
  });
  const rank = ({ count }: DistrictPlace) => (count === null ? -1 : (count ?? 0));
  return places.sort((a, b) => rank(b) - rank(a) || a.name.localeCompare(b.name));
}

const MANY = 500;

/** The facilities of a district, each with its cases and its last report. */
export function useDistrictPlaces(
  {
    district,
    village,
    layer,
    tab,
    from,
  }: Pick<MapQuestion, 'district' | 'village' | 'layer' | 'tab' | 'from'>,
  points: LoadedState<{ points: MapPoint[] }>,
) {
  const facilities = useLoaded({
    choice: [district, village],
    when: district !== '',
    load: async signal => {
      const answer = expectAnswer(
        await surveillanceApiClient.getFacilitiesGeo(scopeOf({ district, village }), { signal, ...PLACES }),
      );
      const own = findPointList(answer).filter(row => !row.districtCode || row.districtCode === district);
      return own.map(row => {
        const [place] = facilityPoints([row]);
        return {
          key: asText(firstOf(row.id, row._id, row.facilityId)),
          name: asText(firstOf(row.name, row.facilityName, row.title)) || 'Facility',
          type: facilityTypeIn(row),
          lng: place?.lng,
          record: row,
          lat: place?.lat,
        };
      });
    },
  });
  const reports = useLoaded({
    choice: [district],
    when: district !== '',
    load: async signal =>
      facilityFreshnessOf
        .list(
          await surveillanceApiClient.getFacilityFreshness(
            { page: 1, limit: MANY, districtCode: district },
            { signal },
          ),
        )
        .map(({ _id, facilityId, lastSubmittedAt }) => ({ key: facilityId || _id, at: lastSubmittedAt })),
  });
  const counted = layer === 'Facilities' ? undefined : points.data?.points;
  const type = layer === 'Facilities' ? facilityTypeOf(tab) : undefined;
  const places = useMemo(
    () =>
      facilities.data &&
      placesOf(
        facilities.data.filter(place => !type || place.type === type),
        reports.data,
        counted,
        from,
      ),
    [facilities.data, type, reports.data, counted, from],
  );
  return { facilities, reports, places };
}
