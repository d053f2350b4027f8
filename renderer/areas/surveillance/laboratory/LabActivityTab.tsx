/*
 * Shows the tiles and the searchable table of laboratory activity for one query. Three loads run
 * side by side: the activity rows, the test statistics and the test volume. The typed text narrows
 * the loaded rows at once, and after a pause it also goes to the server with the activity request.
 * The tiles do not depend on the search, so they keep describing the whole query.
 */
import { Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { countText, tileValue } from '../shared/counts';
import { useAreas } from '../shared/useAreas';
import { useGeoScope } from '../shared/useGeoScope';
import {
  type LabActivity,
  type LabQuery,
  labActivityRows,
  newPatientRatio,
  testStatistics,
  testVolume,
} from './labRules';
import './laboratory.css';

/**
 * Takes the lookup for area names as an argument, because the names come from a hook and the
 * columns are built outside the component.
 */
const columnsWith = (areaOf: (code: string) => string): Column<LabActivity>[] => [
  {
    id: 'facility',
    title: 'FACILITY',
    value: ({ facilityName }) => facilityName || '—',
    cell: ({ facilityName, regionCode }) => (
      <span className="slb-two">
        <b>{facilityName || '—'}</b>
        {regionCode && <small>{areaOf(regionCode)}</small>}
      </span>
    ),
  },
  {
    id: 'tests',
    title: 'TOTAL TESTS',
    // The plain number is the column's value; only the cell turns it into text.
    value: ({ totalTests }) => totalTests,
    align: 'left',
    cell: ({ totalTests }) => <Tag color="info">{countText(totalTests)}</Tag>,
  },
  { id: 'new', title: 'NEW PATIENTS', value: ({ newPatients }) => newPatients ?? '—' },
  { id: 'appointments', title: 'APPOINTMENTS', value: ({ appointments }) => appointments ?? '—' },
  { id: 'referrals', title: 'REFERRALS', value: ({ referrals }) => referrals ?? '—' },
  {
    id: 'ratio',
    title: 'NEW vs APPT %',
    cell: activity => {
      // The ratio may be missing, and then a dash stands in place of a coloured tag.
      const ratio = newPatientRatio(activity);
      return ratio ? <Tag color={ratio.color}>{ratio.text}</Tag> : '—';
    },
  },
];

/** What each laboratory has done on a day. */
export function LabActivityTab(query: LabQuery) {
  const { countryCode } = useGeoScope();
  const areas = useAreas();
  // Rebuilt only when the areas change, not at each key typed into the search.
  const columns = useMemo(() => columnsWith(areas.nameOf), [areas]);
  const [search, setSearch] = useState('');
  // The server is asked for the new text only after 250 ms without typing, so a quickly typed word
  // costs one request and not one per letter.
  const [asked] = useDebouncedValue(search.trim(), 250);
  // The country is not among the request parameters below, but as part of the choice a change of
  // country counts as a new one for all three loads.
  const choice = [countryCode, ...Object.values(query)];
  // The search is given as view and not as part of the choice, which the three loads share.
  const activity = useLoaded({
    choice,
    view: [asked],
    load: async signal =>
      labActivityRows(await surveillanceApiClient.getLabActivity({ ...query, search: asked }, { signal })),
  });
  // Loaded apart from the rows, so the tiles have their own state and can fill in before or after
  // the table.
  const statistics = useLoaded({
    choice,
    load: async signal => testStatistics(await surveillanceApiClient.getLabTestStatistics(query, { signal })),
  });
  const volume = useLoaded({
    choice,
    load: async signal => testVolume(await surveillanceApiClient.getLabTestVolume(query, { signal })),
  });
  // Uses the text as typed, not the delayed one, so rows that do not match disappear before the
  // server has answered. Until there is data the list is empty.
  const rows = activity.data?.filter(({ facilityName }) => holdsTyped(facilityName, search)) ?? [];
  // Hands over the load itself along with the figure, so that tileValue can also go by the state
  // of the load.
  const count = (name: 'totalRequests' | 'completed' | 'urgent') =>
    tileValue(statistics, statistics.data?.[name]);
  // The number of facilities in the toolbar counts the rows left after the search. In the table, a
  // row without a facility id is keyed by its name.
  return (
    <>
      <StatTiles
        tiles={[
          { label: 'Total Requests', value: count('totalRequests') },
          { label: 'Completed', value: count('completed') },
          { label: 'Urgent', value: count('urgent') },
          {
            label: 'Today / Week / Month',
            value: volume.data ? (
              <span className="slb-volume">
                <Tag color="info">{countText(volume.data.today)}</Tag> /{' '}
                <Tag color="info">{countText(volume.data.thisWeek)}</Tag> /{' '}
                <Tag color="info">{countText(volume.data.thisMonth)}</Tag>
              </span>
            ) : (
              tileValue(volume, undefined)
            ),
          },
        ]}
      />
      <PageCard flush>
        <Toolbar
          right={
            activity.data && (
              <Text size="sm" c="gray.7">
                New vs appointments: green from 50%, red below 25% ·{' '}
                {counted(rows.length, 'facility', 'facilities')}
              </Text>
            )
          }
        >
          <SearchBox value={search} onChange={setSearch} placeholder="Search facility name…" />
        </Toolbar>
        <Loaded from={activity} named={areas.isThere} failed="The laboratories could not be loaded.">
          {() => (
            <DataTable
              label="Laboratory activity"
              rows={rows}
              columns={columns}
              people
              rowKey={({ facilityId, facilityName }) => facilityId || facilityName}
              empty="No activity data found."
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
