import { useMemo } from 'react';
import { asText, type Fields, firstOf, listOf } from '#core/kit/answers';
import { useAllMixed } from '#ui/data/useAllThere';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from './useGeoScope';

interface Named {
  code: string;
  name: string;
}

const named =
  (...codes: string[]) =>
  (row: Fields): Named => {
    const code = asText(firstOf(...codes.map(each => row[each])));
    return { code, name: asText(firstOf(row.name, row.facilityName, row.label)) || code };
  };

const NONE: Named[] = [];
const known = (from: LoadedState<Named[]>) => from.data ?? NONE;

/** For a `Select`; the server may list one code twice, which a Select does not bear. */
const optionsOf = (rows: readonly Named[]) =>
  [...new Map(rows.filter(row => row.code).map(row => [row.code, row.name]))].map(([value, label]) => ({
    value,
    label,
  }));

/**
 * What the codes of events are called: programmes with their indicators, and facilities. Where a list could not be
 * loaded its codes show as they are.
 */
export function useSurveillanceNames() {
  const { countryCode } = useGeoScope();
  const programmes = useLoaded({
    choice: [countryCode],
    remember: 'surveillance programme names',
    load: async signal =>
      listOf(
        await surveillanceApiClient.getProgrammes({ limit: 100 }, { signal }),
        'programmes',
        'programs',
      ).map(named('code', 'programCode')),
  });
  const indicators = useLoaded({
    choice: [countryCode],
    remember: 'surveillance indicator names',
    load: async signal =>
      listOf(await surveillanceApiClient.listIndicators({ limit: 500 }, { signal }), 'indicators').map(
        named('code', 'indicatorCode'),
      ),
  });
  const facilities = useLoaded({
    choice: [countryCode],
    remember: 'surveillance facility names',
    load: async signal =>
      listOf(await surveillanceApiClient.getFacilityLookup({ limit: 5000 }, { signal }), 'facilities').map(
        named('id', '_id', 'facilityId'),
      ),
  });
  const isThere = useAllMixed(programmes, indicators, facilities);
  const [a, b, c] = [known(programmes), known(indicators), known(facilities)];
  return useMemo(
    () => ({
      /** They have come, or nobody waits for them any more. */
      isThere,
      /** Programmes and indicators by their code; of a code that both have, the programme's. */
      codes: new Map([...b, ...a].map(({ code, name }) => [code, name])),
      /** Indicators alone, for what is known to be one. */
      indicators: new Map(b.map(({ code, name }) => [code, name])),
      facilities: new Map(c.map(({ code, name }) => [code, name])),
      programmeOptions: optionsOf(a),
      indicatorOptions: optionsOf(b),
      facilityOptions: optionsOf(c),
    }),
    [a, b, c, isThere],
  );
}

export type SurveillanceNames = ReturnType<typeof useSurveillanceNames>;
