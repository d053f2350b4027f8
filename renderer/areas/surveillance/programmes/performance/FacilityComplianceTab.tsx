import { Select, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import type { Column } from '#ui/table/tableRules';
import { type FacilityFreshnessItem, facilityFreshnessOf } from '../../services/facilityFreshness';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { capital, tileValue } from '../../shared/counts';
import { PagedTable } from '../../shared/PagedTable';
import { useAreas } from '../../shared/useAreas';
import { useGeoScope } from '../../shared/useGeoScope';
import { usePaged } from '../../shared/usePaged';
import { FACILITY_TYPE_FILTERS } from '../../vocabulary';
import { freshnessSummary } from './complianceRules';
import '../programmes.css';

const CARDS = [
  ['total', 'Total Facilities', 'Tracked nationally', undefined],
  ['fresh', 'Fresh', 'Reported within 24h', 'good'],
  ['stale', 'Stale', 'Overdue 24–72h', 'warning'],
  ['offline', 'Offline', 'Not reporting >72h', 'critical'],
] as const;
const STATES = [
  { value: '', label: 'All Statuses' },
  { value: 'fresh', label: 'Fresh' },
  { value: 'stale', label: 'Stale' },
  { value: 'offline', label: 'Offline' },
];
const TYPES = [{ value: '', label: 'All Types' }, ...FACILITY_TYPE_FILTERS.slice(1)];
const COLORS: Readonly<Record<string, string>> = { fresh: 'good', stale: 'warning', offline: 'critical' };
const TYPE_COLORS: Readonly<Record<string, string>> = {
  hospital: 'blue',
  clinic: 'teal',
  lab: 'grape',
  pharmacy: 'orange',
};

const momentText = (value: string) =>
  parseMoment(value)?.toLocaleString('en-WS', {
    day: '2-digit',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });

const columnsWith = (areaOf: (code: string) => string): Column<FacilityFreshnessItem>[] => [
  {
    id: 'facility',
    title: 'FACILITY',
    value: ({ facilityName, facilityId }) => facilityName || facilityId || '—',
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
    cell: ({ facilityType }) =>
      facilityType ? <Tag color={TYPE_COLORS[facilityType] ?? 'gray'}>{capital(facilityType)}</Tag> : '—',
  },
  { id: 'region', title: 'REGION', value: ({ regionCode }) => areaOf(regionCode) || '—' },
  {
    id: 'last',
    title: 'LAST SUBMISSION',
    cell: ({ lastSubmittedAt }) => momentText(lastSubmittedAt) ?? <span className="spr-never">Never</span>,
  },
  { id: 'age', title: 'AGE', value: ({ lastSubmittedAgo }) => lastSubmittedAgo || '—' },
  {
    id: 'status',
    title: 'STATUS',
    cell: ({ status }) => (
      <Tag dot color={COLORS[status || 'offline'] ?? 'gray'}>
        {capital(status || 'offline')}
      </Tag>
    ),
  },
];

/** Who has sent their reports, and who has not. */
export function FacilityComplianceTab() {
  const { countryCode } = useGeoScope();
  const areas = useAreas();
  const columns = useMemo(() => columnsWith(areas.nameOf), [areas]);
  const [search, setSearch] = useState('');
  const [status, setStatus] = useState('');
  const [facilityType, setFacilityType] = useState('');
  const list = usePaged({
    choice: [countryCode],
    view: [status, facilityType, search],
    ask: (page, signal) =>
      surveillanceApiClient.getFacilityFreshness(
        { page, limit: 25, status, facilityType, search },
        { signal },
      ),
    read: facilityFreshnessOf.page,
  });
  const { loaded } = list;
  const summary = loaded.data && freshnessSummary(loaded.data.answer);
  const total = summary?.total || loaded.data?.total;
  return (
    <>
      <StatTiles
        tiles={CARDS.map(([name, label, detail, color]) => ({
          label,
          detail,
          color: summary?.[name] ? color : undefined,
          value: tileValue(loaded, name === 'total' ? total : summary?.[name]),
        }))}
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
          columns={columns}
          people
          rowKey={({ facilityId, _id }) => facilityId || _id}
          empty="No facilities found."
        />
      </PageCard>
    </>
  );
}
