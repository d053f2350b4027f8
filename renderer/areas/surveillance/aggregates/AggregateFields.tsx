import { Select } from '@mantine/core';
import { capital } from '#core/kit/words';
import { GEOGRAPHY_LEVELS } from '../services/surveillanceScope';
import { DayRange } from '../shared/DayRange';
import { useAreas } from '../shared/useAreas';
import { useGeoScope } from '../shared/useGeoScope';
import { useSurveillanceNames } from '../shared/useSurveillanceNames';
import { type AggregateFilters, PERIOD_TYPES } from './aggregateRules';

interface AggregateFieldsProps {
  filters: AggregateFilters;
  change: (changes: Partial<AggregateFilters>) => void;
}

/** What narrows the aggregates, on the screen as in the file. */
export function AggregateFields({ filters, change }: AggregateFieldsProps) {
  const { countryCode, countryName } = useGeoScope();
  const names = useSurveillanceNames();
  const areas = useAreas();
  const places =
    {
      country: countryCode ? [{ value: countryCode, label: countryName }] : [],
      region: areas.regions,
      district: areas.districts,
      facility: names.facilityOptions,
    }[filters.geographyLevel] ?? [];
  const field = (
    name: 'periodType' | 'programCode' | 'indicatorCode' | 'geographyLevel' | 'geographyCode',
    label: string,
    data: readonly { value: string; label: string }[],
    width: number,
  ) => (
    <Select
      aria-label={label}
      placeholder={label}
      w={width}
      clearable
      searchable={data.length > 8}
      limit={80}
      data={data}
      value={filters[name] || null}
      onChange={value =>
        change({ [name]: value ?? '', ...(name === 'geographyLevel' && { geographyCode: '' }) })
      }
    />
  );
  return (
    <>
      {field('periodType', 'Period type', PERIOD_TYPES, 130)}
      {field('programCode', 'Programme', names.programmeOptions, 190)}
      {field('indicatorCode', 'Indicator', names.indicatorOptions, 180)}
      {field(
        'geographyLevel',
        'Level',
        GEOGRAPHY_LEVELS.map(value => ({ value, label: capital(value) })),
        120,
      )}
      {filters.geographyLevel && field('geographyCode', 'Area', places, 180)}
      <DayRange value={filters} onChange={days => change({ from: days.from, to: days.to })} />
    </>
  );
}
