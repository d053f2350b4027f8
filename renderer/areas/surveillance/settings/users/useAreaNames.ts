/*
 * Gathers the names of facilities, regions and districts into one map from code to name, beside
 * the country's name. Facilities and regions come from shared hooks, the districts from a request
 * made here. Where sources share a code the later entry wins: districts over regions over
 * facilities.
 */
import { useMemo } from 'react';
import { asText, firstOf, isRecord, listOf } from '#core/kit/answers';
import { useAllMixed } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { useGeoScope } from '../../shared/useGeoScope';
import { useSurveillanceNames } from '../../shared/useSurveillanceNames';
import type { AreaNames } from './ministryRules';

/** What the codes of a person's area are called. */
export function useAreaNames(): AreaNames & { isThere: boolean } {
  const { countryName, districts: regions } = useGeoScope();
  const { facilities, isThere: areFacilitiesThere } = useSurveillanceNames();
  const districts = useLoaded({
    load: async signal =>
      listOf(await surveillanceApiClient.getDistricts(undefined, { signal }), 'districts')
        .filter(isRecord)
        .map(({ code, id, name }) => [asText(firstOf(code, id)), asText(name)] as const),
  });
  const isThere = useAllMixed(districts) && areFacilitiesThere;
  // Until the districts have come the map is built without them, and `isThere` is false meanwhile.
  return useMemo(
    () => ({
      isThere,
      country: countryName,
      areas: new Map([
        ...facilities,
        ...regions.map(({ code, name }) => [code, name] as const),
        ...(districts.data ?? []),
      ]),
    }),
    [countryName, regions, facilities, districts.data, isThere],
  );
}
