import { useMemo } from 'react';
import { asText, firstOf, isRecord, listOf } from '#core/kit/answers';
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
  const { countryCode, countryName, districts: regions } = useGeoScope();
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
  }).data;
  return useMemo(() => {
    const own = {
      regions: single(regions.map(({ code, name }) => ({ value: code, label: name }))),
      districts: single(districts ?? NONE),
    };
    const names = new Map([...own.regions, ...own.districts].map(({ value, label }) => [value, label]));
    if (countryCode) names.set(countryCode, countryName);
    return { ...own, nameOf: (code: string) => names.get(code) || code };
  }, [regions, districts, countryCode, countryName]);
}

export type Areas = ReturnType<typeof useAreas>;
