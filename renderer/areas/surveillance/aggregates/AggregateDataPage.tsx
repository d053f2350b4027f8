import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { download } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { Toolbar } from '#ui/page/Toolbar';
import { aggregateRowOf } from '../services/surveillanceAggregate';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { tileValue } from '../shared/counts';
import { AggregateFields } from './AggregateFields';
import { AggregateTable } from './AggregateTable';
import {
  type AggregateFilters,
  aggregatesCsv,
  buildFhirExportQuery,
  fhirText,
  setFilters,
} from './aggregateRules';
import { useAggregates } from './useAggregates';

const CSV_ROWS = 2000;
const FHIR_ROWS = 500;

/** A file that ends before the selection does says so. */
function tellCut(most: number, total: number | undefined): void {
  if (total !== undefined && total > most)
    Toast.warning(
      `The file holds the first ${most.toLocaleString()} of ${total.toLocaleString()} aggregates. Narrow the selection for the others.`,
      8000,
    );
}

async function exportAggregatesCsv(filters: AggregateFilters) {
  const answer = await surveillanceApiClient.getAggregates(
    { page: 1, limit: CSV_ROWS, ...setFilters(filters) },
    { noOffline: true },
  );
  const { rows, total } = aggregateRowOf.page(answer);
  if (rows.length === 0) return;
  download(
    new Blob([aggregatesCsv(rows)], { type: 'text/csv;charset=utf-8' }),
    `aggregate-data-${isoDateFromToday()}.csv`,
  );
  tellCut(rows.length, total);
}

async function exportAggregatesFhir(filters: AggregateFilters, total: number | undefined) {
  const answer = await surveillanceApiClient.getFhirExport(buildFhirExportQuery(filters, FHIR_ROWS));
  download(
    new Blob([fhirText(answer).text], { type: 'application/fhir+json' }),
    `fhir-measure-reports-${isoDateFromToday()}.json`,
  );
  tellCut(FHIR_ROWS, total);
}

/** The counts that the server works out of all reports. */
export function AggregateDataPage() {
  const { filters, change, list } = useAggregates();
  const { loaded } = list;
  const total = loaded.data?.total;
  const rows = loaded.data?.rows ?? [];
  const save = useAction(
    (kind: 'csv' | 'fhir') =>
      kind === 'csv' ? exportAggregatesCsv(filters) : exportAggregatesFhir(filters, total),
    { done: false, onFailed: () => Toast.error('The aggregates could not be exported.') },
  );
  const refreshed = rows
    .map(row => row.refreshedAt)
    .sort()
    .at(-1);
  const button = (kind: 'csv' | 'fhir', label: string) => (
    <Button
      variant="default"
      leftSection={<IconDownload size={16} />}
      disabled={save.busy || !total}
      onClick={() => save.run(kind)}
    >
      {label}
    </Button>
  );
  return (
    <>
      <PageHeader
        title="Aggregate Data"
        detail={
          filters.from && filters.to
            ? `Counts of ${formatDay(filters.from)} to ${formatDay(filters.to)}`
            : 'Counts that the server works out of all reports'
        }
      >
        {button('csv', 'CSV')}
        {button('fhir', 'FHIR')}
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Aggregates', value: tileValue(loaded, total), detail: 'that fit the filters' },
          {
            label: 'Cases on this page',
            value: tileValue(
              loaded,
              rows.reduce((sum, { countValue = 0 }) => sum + countValue, 0),
            ),
            detail: loaded.data && `in ${rows.length} rows`,
          },
          {
            label: 'Refreshed',
            value: loaded.data ? formatDateTime(refreshed) : tileValue(loaded, undefined),
            detail: 'by the server',
          },
        ]}
      />
      <PageCard flush>
        <Toolbar>
          <AggregateFields filters={filters} change={change} />
        </Toolbar>
        <AggregateTable of={list} />
      </PageCard>
    </>
  );
}
