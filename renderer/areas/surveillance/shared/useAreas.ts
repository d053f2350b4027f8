/*
 * Turns the regions of the geo scope and the districts loaded here into options for a Select, with
 * one lookup from code to name for both. The country comes from `useGeoScope`, and the result is
 * rebuilt only when one of its inputs changes.
 */
import { useMemo } from 'react';
import { asText, firstOf, isRecord, listOf } from '#core/kit/answers';
import { useAllMixed } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from './useGeoScope';

interface Option {
  value: string;
  label: string;
}

const NONE: Option[] = [];
/** A Select does not bear one value twice. */
const single = (options: readonly Option[]) => [
  ...new Map(options.filter(({ value }) => value).map(option => [option.value, option])).values(),
];

/** The regions and districts of the country as choices, and what their codes are called. */
export function useAreas() {
  // The scope's `districts` hold the answer of `getRegions`, hence the other name here.
  const { countryCode, countryName, districts: regions, loading } = useGeoScope();
  const districts = useLoaded({
    choice: [countryCode],
    remember: 'surveillance districts',
    load: async signal =>
      listOf(await surveillanceApiClient.getDistricts(undefined, { signal }), 'districts')
        .filter(isRecord)
        .map(({ code, districtCode, id, name }) => {
          const value = asText(firstOf(code, districtCode, id));
          return { value, label: asText(name) || value };
        }),
  });
  // The regions come from the scope and not from `useLoaded`, so they are handed over in that
  // shape, without data while the scope still loads.
  const isThere = useAllMixed(districts, {
    data: loading ? undefined : regions,
    error: null,
    waiting: false,
  });
  return useMemo(() => {
    const own = {
      regions: single(regions.map(({ code, name }) => ({ value: code, label: name }))),
      districts: single(districts.data ?? NONE),
    };
    // Later entries win: a code that a region and a district share reads as the district, and the
    // country's own name is set last.
    const names = new Map([...own.regions, ...own.districts].map(({ value, label }) => [value, label]));
    if (countryCode) names.set(countryCode, countryName);
    return { ...own, isThere, nameOf: (code: string) => names.get(code) || code };
  }, [regions, districts.data, countryCode, countryName, isThere]);
}

export type Areas = ReturnType<typeof useAreas>;
