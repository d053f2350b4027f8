/*
 * Keeps the filters for aggregates and loads the page of rows that fits them. A change of filters
 * reaches the request through setFilters, which leaves out the empty ones. The last thirty days
 * are set from the start.
 */
import { useState } from 'react';
import { aggregateRowOf } from '../services/surveillanceAggregate';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { lastThirtyDays } from '../shared/DayRange';
import { useGeoScope } from '../shared/useGeoScope';
import { usePaged } from '../shared/usePaged';
import { type AggregateFilters, setFilters } from './aggregateRules';

const begin = (): AggregateFilters => ({
  periodType: '',
  programCode: '',
  indicatorCode: '',
  geographyLevel: '',
  geographyCode: '',
  ...lastThirtyDays(),
});

/** The selection of aggregates, and one page of what fits it. */
export function useAggregates() {
  const { countryCode } = useGeoScope();
  // begin is passed and not called, so React runs it for the first render only.
  const [filters, setChosen] = useState(begin);
  const list = usePaged({
    choice: [countryCode],
    view: Object.values(filters),
    ask: (page, signal) =>
      surveillanceApiClient.getAggregates({ page, limit: 25, ...setFilters(filters) }, { signal }),
    read: aggregateRowOf.page,
  });
  return {
    filters,
    // Builds on the state at hand, so two changes in one event both survive.
    change: (changes: Partial<AggregateFilters>) => setChosen(before => ({ ...before, ...changes })),
    list,
  };
}
