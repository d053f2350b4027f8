/*
 * Compares programme metrics between regions, districts or facilities for today, in a table with
 * coloured cells, pages and a CSV export. The two choices, grouping and programme, drive the
 * request, and they also pick the headings and metric columns, so rows and columns have to come
 * from the same choice. The list of programmes is loaded separately and only fills the second
 * choice; the comparison does not wait for it. Drawing is split between the panel and a row
 * component that decides how to show figures that were not reported.
 */
import { Button, Group, Select, Table } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { useState } from 'react';
import { byServers } from '#core/http/serverTime';
import { asText, expectAnswer, firstOf, isRecord, listOf } from '#core/kit/answers';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { download } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import { FIGURES_EVERY_MS } from '../services/overviewFigures';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { formatSurveillanceDate } from '../shared/surveillanceDates';
import { useGeoScope } from '../shared/useGeoScope';
import {
  comparisonCsv,
  comparisonRows,
  GROUPINGS,
  type Grouping,
  metricColumns,
  REGIONAL_COMPARISON_METRICS,
  type RegionalComparisonRow,
} from './comparisonRules';

/**
 * Keyed by a row's statusType. ComparisonRow uses it only when the status was really told.
 */
const COLORS = { critical: 'critical', alert: 'urgent', watch: 'warning', normal: 'good' };
/**
 * One shared empty list, so that rows stays the same object from one drawing to the next while
 * there is no data. A fresh [] each time would look like new rows to anything that compares by
 * identity.
 */
const NONE: never[] = [];
/**
 * Colours of the legend alone. The cells carry only a data-heat attribute and do not read these
 * values, so a change here has to be matched where that attribute is styled.
 */
const HEAT = [
  ['Good', '#10B981'],
  ['Watch', '#F59E0B'],
  ['Critical', '#EF4444'],
] as const;

const minuteText = (moment: number) =>
  new Date(moment).toLocaleString('en-GB', {
    day: '2-digit',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });

/** The programmes side by side, by region, district or facility. */
export function RegionalComparisonTable() {
  const { countryCode, countryName } = useGeoScope();
  const [grouping, setGrouping] = useState<Grouping>('Regions');
  const [programme, setProgramme] = useState('All');
  // Worked out at each drawing and part of the comparison's choice, so a panel left open overnight
  // moves on to the new day. The file name and the caption use the same value.
  const date = isoDateFromToday();
  const programmes = useLoaded({
    choice: [countryCode],
    load: async signal => {
      const answer = await surveillanceApiClient.getProgrammes({ limit: 50 }, { signal });
      // The code identifies a programme, and its name stands in where there is no code. Empty
      // texts and repeats go: "A", "", "A" leave just "A".
      const codes = listOf(answer, 'programmes', 'programs')
        .filter(isRecord)
        .map(each => asText(firstOf(each.code, each.name)));
      return [...new Set(codes.filter(Boolean))];
    },
  });
  // One entry gives both the server's word for the grouping and the two halves of the first
  // column's heading, which keeps them in step.
  const { groupBy, label, sub } = GROUPINGS[grouping];
  const comparison = useLoaded({
    choice: [countryCode, date, grouping, programme],
    every: FIGURES_EVERY_MS,
    // For "All" the programme is left out of the request altogether, since spreading false adds no
    // key. Any other choice goes out as programCode just as it stands in the list.
    load: async signal =>
      comparisonRows(
        expectAnswer(
          await surveillanceApiClient.getRegionalComparison(
            { date, groupBy, ...(programme !== 'All' && { programCode: programme }) },
            { signal },
          ),
        ),
      ),
  });
  // Follows the chosen programme, and each row looks up its metrics by the keys of these columns.
  const columns = metricColumns(programme);
  const rows = comparison.data ?? NONE;
  // A country may have thousands of facilities.
  const pages = usePageOf(rows, 50);
  // The metric labels stand in while the programmes are loading, have failed or are none, so the
  // choice is not left with "All Programmes" alone. An entry called "All" is filtered out below,
  // as it would clash with the fixed one.
  const choices = programmes.data?.length
    ? programmes.data
    : REGIONAL_COMPARISON_METRICS.map(metric => metric.label);
  // Exports every loaded row and not just the 50 of the page on screen, with the columns now
  // shown.
  const save = () =>
    download(
      new Blob([comparisonCsv(rows, grouping, columns)], { type: 'text/csv' }),
      `regional-comparison-${grouping.toLowerCase()}-${date}.csv`,
    );
  // Noon makes this a local time. A bare date would be read as midnight UTC, and west of Greenwich
  // the first of May would then be captioned April.
  const month = new Date(`${date}T12:00`).toLocaleDateString('en-GB', { month: 'long', year: 'numeric' });

  // Loading is tested before the absence of data, or the first load would show as a failure. Data
  // that is there keeps the table standing through a failed refresh, and Oldness above it is given
  // the state to tell its age.
  const body = () => {
    if (comparison.loading)
      return (
        <p className="so-note" role="status">
          Loading…
        </p>
      );
    if (!comparison.data)
      return (
        <LoadFailed
          error={comparison.error}
          what="The comparison could not be loaded."
          onRetry={comparison.reload}
          busy={comparison.refreshing}
        />
      );
    if (rows.length === 0) return <p className="so-note">No data available</p>;
    return (
      <Table.ScrollContainer minWidth={900} mah={520} type="native">
        <Table verticalSpacing="xs" stickyHeader className="so-comparison">
          <Table.Thead>
            <Table.Tr>
              <Table.Th>
                {label} / {sub}
              </Table.Th>
              <Table.Th>FACILITIES</Table.Th>
              <Table.Th>COVERAGE</Table.Th>
              {columns.map(column => (
                <Table.Th key={column.key}>
                  {column.label}
                  <small>{column.sub}</small>
                </Table.Th>
              ))}
              <Table.Th>ALERTS</Table.Th>
              <Table.Th>STATUS</Table.Th>
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {pages.shown.map((row, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two health posts may share a name
              <ComparisonRow key={`${row.region} ${row.sub} ${at}`} row={row} columns={columns} />
            ))}
          </Table.Tbody>
        </Table>
      </Table.ScrollContainer>
    );
  };
  return (
    <PageCard
      title="Regional Comparison"
      flush
      tools={
        <Group gap="xs" wrap="nowrap">
          <Select
            size="xs"
            w={116}
            aria-label="Compare"
            allowDeselect={false}
            data={Object.keys(GROUPINGS)}
            value={grouping}
            onChange={chosen => chosen && setGrouping(chosen as Grouping)}
          />
          <Select
            size="xs"
            w={160}
            aria-label="Programme"
            allowDeselect={false}
            data={[{ value: 'All', label: 'All Programmes' }, ...choices.filter(code => code !== 'All')]}
            value={programme}
            onChange={chosen => chosen && setProgramme(chosen)}
          />
          <Button
            size="xs"
            variant="default"
            leftSection={<IconDownload size={14} />}
            disabled={!comparison.data}
            onClick={save}
          >
            Export
          </Button>
        </Group>
      }
    >
      <div className="so-heat">
        <p>
          Side-by-side programme metrics across {countryName} {grouping.toLowerCase()} · {month}, figures of{' '}
          {formatSurveillanceDate(date, 'short')}
        </p>
        <span>
          Heat Key:
          {HEAT.map(([word, color]) => (
            <span key={word} className="so-legend">
              <i style={{ background: color }} /> {word}
            </span>
          ))}
        </span>
      </div>
      {comparison.data && <Oldness from={comparison} />}
      {body()}
      <ShortPager {...pages} label="Regional Comparison" />
      <footer className="so-foot">
        {comparison.data ? rows.length : '—'} {grouping.toLowerCase()} · Last refreshed:{' '}
        {comparison.loadedAt ? minuteText(byServers(comparison.loadedAt)) : '—'}
        <Button size="compact-xs" variant="subtle" disabled={!comparison.data} onClick={save}>
          Download CSV
        </Button>
      </footer>
    </PageCard>
  );
}

function ComparisonRow({
  row,
  columns,
}: {
  row: RegionalComparisonRow;
  columns: ReturnType<typeof metricColumns>;
}) {
  // "No reports" counts as unknown although it was told. Both tags then turn grey, so a place that
  // is silent does not look like one in good order.
  const isKnown = row.isStatusTold && row.status.toLowerCase() !== 'no reports';
  const color = isKnown ? COLORS[row.statusType] : 'gray';
  // The coverage bar stops at full width while its title keeps the true figure: a coverage of 130
  // draws a full bar titled "130%".
  return (
    <Table.Tr>
      <Table.Td>
        <b>{row.region}</b>
        {row.sub && <small>{row.sub}</small>}
      </Table.Td>
      <Table.Td>{row.facilities}</Table.Td>
      <Table.Td>
        <div className="so-track" title={`${row.coverage}%`}>
          <i style={{ width: `${Math.min(100, row.coverage)}%` }} />
        </div>
      </Table.Td>
      {columns.map(({ key }) => {
        // Every row needs an entry for each column key; taking the fields out of an absent one
        // would throw and bring down the table. An empty status leaves the cell without heat.
        const { text, status, note } = row.metrics[key];
        return (
          <Table.Td key={key} data-heat={status.toLowerCase() || undefined}>
            {text}
            {note && <small>{note}</small>}
          </Table.Td>
        );
      })}
      <Table.Td>
        <Tag color={color}>{row.alerts}</Tag>
      </Table.Td>
      <Table.Td>
        <Tag color={color}>
          {inCapitals(row.status)}
          {!row.isStatusTold && ' · not reported'}
        </Tag>
      </Table.Td>
    </Table.Tr>
  );
}
