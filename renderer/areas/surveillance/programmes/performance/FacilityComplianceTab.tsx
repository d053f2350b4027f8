/*
 * Shows when facilities last reported, as four tiles with totals above a paged table. Status, type
 * and search text live in component state and go along with the page request, so the filtering is
 * left to the API and not done on the loaded rows. A single paged load feeds both the tiles and
 * the table. Region and district codes are turned into names through useAreas, which is why the
 * columns are built inside the component.
 */
import { Select, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import type { Column } from '#ui/table/tableRules';
import { type FacilityFreshnessItem, facilityFreshnessOf } from '../../services/facilityFreshness';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { tileValue } from '../../shared/counts';
import { PagedTable } from '../../shared/PagedTable';
import { useAreas } from '../../shared/useAreas';
import { useGeoScope } from '../../shared/useGeoScope';
import { usePaged } from '../../shared/usePaged';
import { FACILITY_TYPE_FILTERS, facilityFreshness } from '../../vocabulary';
import { freshnessSummary } from './complianceRules';
import '../programmes.css';

/**
 * Pairs a freshness state with the detail line of its tile, in the order of display. With "as
 * const" the names stay literal types, so they can serve as keys of the summary without a cast.
 */
const CARDS = [
  ['fresh', 'Reported within 24h'],
  ['stale', 'Overdue 24–72h'],
  ['offline', 'Not reporting >72h'],
] as const;
/**
 * The empty value means no restriction and matches the initial state, so "All Statuses" is
 * selected at first.
 */
const STATES = [{ value: '', label: 'All Statuses' }, ...facilityFreshness.options];
/**
 * Drops the first entry of the shared list and puts one with an empty value in its place.
 */
const TYPES = [{ value: '', label: 'All Types' }, ...FACILITY_TYPE_FILTERS.slice(1)];

/**
 * Gives undefined when the text cannot be parsed, which lets the caller choose what to show
 * instead.
 */
const momentText = (value: string) =>
  parseMoment(value)?.toLocaleString('en-WS', {
    day: '2-digit',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });

/**
 * Takes the name lookup as a parameter, because the area names come from a hook and cannot be
 * reached at module level.
 */
const columnsWith = (areaOf: (code: string) => string): Column<FacilityFreshnessItem>[] => [
  {
    id: 'facility',
    title: 'FACILITY',
    value: ({ facilityName, facilityId }) => facilityName || facilityId || '—',
    // The second line is the district's name, with its code as tooltip. Without a district it is
    // the first ten characters of the id: "FAC-0000123456" becomes "FAC-000012".
    cell: ({ facilityName, facilityId, districtCode }) => (
      <span className="spr-two">
        <b>{facilityName || facilityId || '—'}</b>
        <small title={districtCode}>{districtCode ? areaOf(districtCode) : facilityId.slice(0, 10)}</small>
      </span>
    ),
  },
  {
    id: 'type',
    title: 'TYPE',
    cell: ({ facilityType }) => (facilityType ? capital(facilityType) : '—'),
  },
  { id: 'region', title: 'REGION', value: ({ regionCode }) => areaOf(regionCode) || '—' },
  {
    id: 'last',
    title: 'LAST SUBMISSION',
    // Shows "Never" whenever there is no readable moment.
    cell: ({ lastSubmittedAt }) => momentText(lastSubmittedAt) ?? <span className="spr-never">Never</span>,
  },
  { id: 'age', title: 'AGE', value: ({ lastSubmittedAgo }) => lastSubmittedAgo || '—' },
  {
    id: 'status',
    title: 'STATUS',
    // A missing status is treated as offline for both colour and label, so the two cannot
    // disagree.
    cell: ({ status }) => (
      <Tag dot color={facilityFreshness.color(status || 'offline')}>
        {capital(facilityFreshness.label(status || 'offline'))}
      </Tag>
    ),
  },
];

/** Who has sent their reports, and who has not. */
export function FacilityComplianceTab() {
  const { countryCode, isNationalScope } = useGeoScope();
  const areas = useAreas();
  // Rebuilt when areas changes, so that the cells use the present lookup.
  const columns = useMemo(() => columnsWith(areas.nameOf), [areas]);
  const [search, setSearch] = useState('');
  const [status, setStatus] = useState('');
  const [facilityType, setFacilityType] = useState('');
  // The filters that ask reads are listed in view, so usePaged can notice when they change; a new
  // filter has to be added in both places. The country code is not passed in the request here and
  // counts only as part of the choice.
  const list = usePaged({
    choice: [countryCode],
    view: [status, facilityType, search],
    // The page number comes from usePaged, with 25 rows to a page.
    ask: (page, signal) =>
      surveillanceApiClient.getFacilityFreshness(
        { page, limit: 25, status, facilityType, search },
        { signal },
      ),
    read: facilityFreshnessOf.page,
  });
  const { loaded } = list;
  // Taken from the answer of the page load, so the tiles need no request of their own. It stays
  // undefined until data is there.
  const summary = loaded.data && freshnessSummary(loaded.data.answer);
  // Uses || and not ??, so a summary total of 0 also gives way to the total of the list: with 0
  // and 40 the tile gets 40.
  const total = summary?.total || loaded.data?.total;
  // A tile is coloured only when its count is above zero, so 0 offline facilities raise no alarm.
  // Rows are keyed by facilityId, or by _id when that is empty.
  return (
    <>
      <StatTiles
        tiles={[
          {
            label: 'Total Facilities',
            detail: isNationalScope ? 'Tracked nationally' : 'Tracked in your area',
            value: tileValue(loaded, total),
          },
          ...CARDS.map(([name, detail]) => ({
            label: facilityFreshness.label(name),
            detail,
            color: summary?.[name] ? facilityFreshness.color(name) : undefined,
            value: tileValue(loaded, summary?.[name]),
          })),
        ]}
      />
      <PageCard flush>
        <Toolbar
          right={
            loaded.data && (
              <Text size="sm" c="gray.7">
                {loaded.data.total.toLocaleString()} facilities
              </Text>
            )
          }
        >
          <SearchBox value={search} onChange={setSearch} placeholder="Search facility name or ID…" />
          <Select
            aria-label="Status"
            w={150}
            allowDeselect={false}
            data={STATES}
            value={status}
            onChange={value => setStatus(value ?? '')}
          />
          <Select
            aria-label="Type"
            w={140}
            allowDeselect={false}
            data={TYPES}
            value={facilityType}
            onChange={value => setFacilityType(value ?? '')}
          />
        </Toolbar>
        <PagedTable
          of={list}
          label="Facilities"
          failed="The facilities could not be loaded."
          named={areas.isThere}
          columns={columns}
          people
          rowKey={({ facilityId, _id }) => facilityId || _id}
          empty="No facilities found."
        />
      </PageCard>
    </>
  );
}
