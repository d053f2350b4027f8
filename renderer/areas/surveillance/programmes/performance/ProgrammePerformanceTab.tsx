/*
 * Shows facility counts in tiles above a table of programmes that can be narrowed by status. The
 * two come from separate requests, so the tiles do not depend on the picked status, and the table
 * does not wait for the counts. Rows are filtered once by the query and again here, with the same
 * rule for a missing status that the status cell uses. What the server leaves out is still drawn,
 * with a note beside it that tells it from a reported value.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import {
  type ProgrammePerformanceRecord,
  programmePerformanceOf,
} from '../../services/surveillanceProgramme';
import { countText, tileValue } from '../../shared/counts';
import { useGeoScope } from '../../shared/useGeoScope';
import { facilityFreshness } from '../../vocabulary';
import { coverageSummary, programmesOf, statusOfProgramme } from './complianceRules';
import { CoverageBar, MomTrendIndicator } from './performanceBadges';
import '../programmes.css';

/**
 * The values are compared as they stand with the status of a programme and are sent as the query;
 * 'all' is the exception, which is never sent.
 */
const STATES = [
  { value: 'all', label: 'All Programmes' },
  { value: 'normal', label: 'Normal' },
  { value: 'alert', label: 'Alert' },
  { value: 'critical', label: 'Critical' },
];
/**
 * A status without an entry here gives no colour, and its tag falls back to gray.
 */
const COLORS: Readonly<Record<string, string>> = { normal: 'good', alert: 'warning', critical: 'critical' };
/**
 * The first item of each entry is a key of the facility summary, so it must match a field of
 * FacilityCoverageSummary; the literal types let the tiles index the summary with it.
 */
const CARDS = [
  ['total', 'Total Facilities', 'Across all types'],
  ['fresh', 'Reporting Fresh', 'Submitted within 24h'],
  ['stale', facilityFreshness.label('stale'), '24–72h overdue'],
  ['offline', facilityFreshness.label('offline'), 'Not reporting (>72h)'],
] as const;

/** Beside what stands there when the server says nothing. */
const UNTOLD = ' · not reported';

/**
 * Cells draw what a person reads, while value gives the bare figure behind it; a column without a
 * cell has its value alone.
 */
const columns: Column<ProgrammePerformanceRecord>[] = [
  {
    id: 'programme',
    title: 'PROGRAMME',
    value: ({ name }) => name,
    cell: ({ name, code }) => (
      <span className="spr-two">
        <b>{name}</b>
        <small>{code}</small>
      </span>
    ),
  },
  {
    id: 'status',
    title: 'STATUS',
    // A missing status reads as "Normal · not reported" in gray, so it can't be mistaken for a
    // normal that the server stated. A stated but unlisted one, such as 'watch', is gray too,
    // without the note.
    cell: programme => {
      const status = statusOfProgramme(programme);
      const isTold = programme.performanceStatus !== '';
      return (
        <Tag dot color={(isTold && COLORS[status]) || 'gray'}>
          {capital(status)}
          {!isTold && UNTOLD}
        </Tag>
      );
    },
  },
  {
    id: 'coverage',
    title: 'COVERAGE',
    value: ({ percent }) => percent,
    align: 'left',
    // A missing percent still draws a bar, at 0%, so the note is what sets it apart from a true
    // zero. The counts are told separately and may be there when the percent is not.
    cell: ({ percent, reporting, total }) => (
      <span className="spr-two">
        <CoverageBar percent={percent} />
        <small>
          {countText(reporting)} / {countText(total)} facilities
          {percent === undefined && UNTOLD}
        </small>
      </span>
    ),
  },
  {
    id: 'month',
    title: 'THIS MONTH',
    value: ({ value }) => value,
    align: 'left',
    cell: ({ value, valueLabel }) => (
      <span className="spr-two">
        <b>{countText(value)}</b>
        <small>{valueLabel || '—'}</small>
      </span>
    ),
  },
  {
    id: 'last',
    title: 'VS LAST MONTH',
    // The earlier value is tested against undefined and not for truth, so a month with 0 still
    // says "was 0".
    cell: ({ momDirection, momChangePct, lastMonthValue }) => (
      <span className="spr-two">
        <MomTrendIndicator direction={momDirection} pct={momChangePct} />
        {lastMonthValue !== undefined && <small>was {countText(lastMonthValue)}</small>}
      </span>
    ),
  },
  {
    id: 'alerts',
    title: 'ACTIVE ALERTS',
    // A missing count is given as 0 here, and the cell shows that same 0 with the note beside it.
    // Only a count other than zero turns the tag critical.
    value: ({ activeAlerts }) => activeAlerts ?? 0,
    align: 'left',
    cell: ({ activeAlerts }) => (
      <Tag color={activeAlerts ? 'critical' : 'gray'}>
        {activeAlerts ?? 0}
        {activeAlerts === undefined && UNTOLD}
      </Tag>
    ),
  },
  { id: 'indicators', title: 'INDICATORS', value: ({ indicatorCount }) => indicatorCount ?? '—' },
];

/** How each programme stands this month. */
export function ProgrammePerformanceTab() {
  // Neither request below passes the country as a parameter; it is named only in their choice.
  const { countryCode } = useGeoScope();
  const [status, setStatus] = useState('all');
  const programmes = useLoaded({
    choice: [countryCode],
    view: [status],
    // With 'all' the query is empty; with 'alert' it is { status: 'alert' }. The signal is handed
    // on so that a request can be aborted.
    load: async signal => {
      const query = status === 'all' ? {} : { status };
      return programmePerformanceOf.list(
        await surveillanceApiClient.getProgrammePerformance(query, { signal }),
      );
    },
  });
  const summary = useLoaded({
    choice: [countryCode],
    // The summary is read inside the load, so an answer that coverageSummary refuses rejects this
    // load instead of breaking the render.
    load: async signal => coverageSummary(await surveillanceApiClient.getFacilityCoverage({}, { signal })),
  });
  // Before anything has loaded this is an empty list; the count in the tools waits for the data,
  // so it does not say none too early. Filtering again keeps rows of another status out even if
  // the answer holds them.
  const shown = programmesOf(programmes.data ?? [], status);
  return (
    <>
      <StatTiles
        tiles={CARDS.map(([name, label, detail]) => ({
          label,
          detail,
          color: name !== 'total' && summary.data?.[name] ? facilityFreshness.color(name) : undefined,
          value: tileValue(summary, summary.data?.[name]),
        }))}
      />
      <PageCard
        flush
        title={<ViewTabs label="Status" value={status} onChange={setStatus} options={STATES} />}
        tools={
          programmes.data && (
            <Text size="sm" c="gray.7">
              {counted(shown.length, 'programme')}
            </Text>
          )
        }
      >
        <Loaded from={programmes} failed="The programmes could not be loaded.">
          {() => (
            <DataTable
              label="Programme performance"
              rows={shown}
              columns={columns}
              people
              empty="No programmes found."
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
