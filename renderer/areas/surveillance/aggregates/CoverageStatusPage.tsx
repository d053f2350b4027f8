/*
 * Lists facilities by how recently they reported, under three cards that count them as fresh,
 * stale and offline. The filters and the date go into each page request, and readRows turns the
 * answer into display rows through coverageRow. The same answer then feeds coverageCounts, whose
 * result is kept in state, because an answer to a filtered request may bring no figures of its
 * own. Region and district names come from useAreas, so the columns are built anew when the areas
 * change.
 */
import { Select, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import type { Page } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import type { Column } from '#ui/table/tableRules';
import { facilityFreshnessOf } from '../services/facilityFreshness';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { PagedTable } from '../shared/PagedTable';
import { useAreas } from '../shared/useAreas';
import { useGeoScope } from '../shared/useGeoScope';
import { usePaged } from '../shared/usePaged';
import { FACILITY_TYPE_FILTERS, facilityFreshness } from '../vocabulary';
import { CoverageStatusBadge, CoverageSummaryCard } from './coverageCards';
import {
  COVERAGE_STATUSES,
  type CoverageCounts,
  type CoverageRow,
  coverageCounts,
  coverageRow,
} from './coverageRules';
import './aggregates.css';

/**
 * The empty string means "not set" for each filter. It is also the value of the "All" entries in
 * the status and region selects, and isWhole below relies on it, so a new filter must start out
 * empty as well.
 */
const NO_FILTERS = { status: '', facilityType: '', regionCode: '', search: '' };
const STATES = [{ value: '', label: 'All Statuses' }, ...facilityFreshness.options];

/**
 * Keeps the page shape and replaces only the rows. The total stays the server's, since rows holds
 * one page of at most 25 while total can be larger.
 */
const readRows = (answer: unknown): Page<CoverageRow> => {
  const { rows, total } = facilityFreshnessOf.page(answer);
  return { rows: rows.map(item => coverageRow(item)), total };
};

/**
 * Takes the name lookup as an argument, so that the columns can be defined outside the component
 * and still show area names instead of codes. The status column has a cell and no value, because
 * it draws a badge.
 */
const columnsWith = (areaOf: (code: string) => string): Column<CoverageRow>[] => [
  { id: 'name', title: 'Facility', value: ({ name }) => name, whole: true },
  { id: 'type', title: 'Type', value: ({ type }) => capital(type) },
  { id: 'region', title: 'Region', value: ({ regionCode }) => areaOf(regionCode) },
  { id: 'district', title: 'District', value: ({ districtCode }) => areaOf(districtCode) },
  { id: 'last', title: 'Last submission', value: ({ lastSubmitted }) => lastSubmitted },
  { id: 'status', title: 'Status', cell: ({ status }) => <CoverageStatusBadge status={status} /> },
];

/** Of whom the figures know nothing new. */
export function CoverageStatusPage() {
  const { countryCode } = useGeoScope();
  const areas = useAreas();
  // Built again only when areas changes. The lookup belongs to that object, so columns kept beyond
  // it would go on using the old names.
  const columns = useMemo(() => columnsWith(areas.nameOf), [areas]);
  const [filters, setFilters] = useState(NO_FILTERS);
  const [date, setDate] = useState('');
  const change = (changes: Partial<typeof NO_FILTERS>) => setFilters({ ...filters, ...changes });
  // The view lists the filter values and the date, which are what ask takes from this component. A
  // new filter that is put into filters gets into both by itself, while one with a state of its
  // own has to be added to both, as the date is.
  const list = usePaged({
    choice: [countryCode],
    view: [...Object.values(filters), date],
    ask: (page, signal) =>
      surveillanceApiClient.getFacilityFreshness({ page, limit: 25, ...filters, date }, { signal }),
    read: readRows,
  });
  const { data } = list.loaded;
  // The answer that was counted last, with its counts. The counts outlive their answer: if the
  // cards show 90, 4 and 6 and a filter then brings an answer without a summary, coverageCounts
  // returns these same figures as before.
  const [known, setKnown] = useState<{ of: unknown; counts?: CoverageCounts }>({ of: undefined });
  // Setting state while rendering is allowed in React only behind a condition that ends it. Here
  // the identity of data does so: once known.of is this object, the branch is skipped. Without the
  // comparison, or with a data object made anew at each render, the component would render without
  // end.
  if (data && known.of !== data) {
    // The rows can stand for the whole only where one page holds them and none of the filters is
    // set. With 30 facilities at 25 a page, counting the rows would miss 5 of them.
    const isWhole = data.totalPages <= 1 && Object.values(filters).every(value => value === '');
    setKnown({
      of: data,
      counts: coverageCounts(data.rows, { isWhole, answer: data.answer, before: known.counts }),
    });
  }
  const { counts } = known;
  // Stays 0 until counts are known, and with 0 the cards leave out their bar and percentage. The
  // sum comes from the same counts as the cards, not from data.total, which follows the filters.
  const all = counts ? counts.fresh + counts.stale + counts.offline : 0;
  return (
    <>
      <PageHeader title="Coverage Status" detail="How recently each facility has reported" />
      <div className="sag-cards">
        {facilityFreshness.codes.map(status => {
          const { description, text, fill, border } = COVERAGE_STATUSES[status];
          return (
            <CoverageSummaryCard
              key={status}
              label={facilityFreshness.label(status)}
              value={counts?.[status]}
              desc={description}
              color={text}
              bg={fill}
              border={border}
              total={all}
            />
          );
        })}
      </div>
      <PageCard flush>
        <Toolbar
          right={
            data && (
              <Text size="sm" c="gray.7">
                {counted(data.total, 'facility', 'facilities')}
              </Text>
            )
          }
        >
          <SearchBox
            value={filters.search}
            onChange={search => change({ search })}
            placeholder="Search facilities"
            width={220}
          />
          <Select
            aria-label="Status"
            w={140}
            allowDeselect={false}
            data={STATES}
            value={filters.status}
            onChange={status => change({ status: status ?? '' })}
          />
          <Select
            aria-label="Facility type"
            w={150}
            allowDeselect={false}
            data={FACILITY_TYPE_FILTERS}
            value={filters.facilityType}
            onChange={facilityType => change({ facilityType: facilityType ?? '' })}
          />
          <Select
            aria-label="Region"
            w={160}
            allowDeselect={false}
            data={[{ value: '', label: 'All Regions' }, ...areas.regions]}
            value={filters.regionCode}
            onChange={regionCode => change({ regionCode: regionCode ?? '' })}
          />
          <DateInput aria-label="Day" w={150} value={date} onChange={event => setDate(event.target.value)} />
        </Toolbar>
        <PagedTable
          of={list}
          label="Facilities"
          failed="The facilities could not be loaded."
          named={areas.isThere}
          columns={columns}
          empty="No facilities fit these filters"
        />
      </PageCard>
    </>
  );
}
