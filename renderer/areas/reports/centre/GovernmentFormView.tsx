/*
 * Loads a national form and shows it page by page, with tabs when there is more than one label.
 * Pages may have any shape: `GovernmentFormPage` picks a table for the outermost level, and
 * `renderReportValue` calls the same tables again for whatever is nested in a cell. The loaded
 * pages are also passed up through `onPages`.
 */
import { Table, Text } from '@mantine/core';
import { type ReactNode, useEffect, useState } from 'react';
import { type Fields, isRecord } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ReportDefinition, ReportRange } from '../services/reportCatalogue';
import { pagesOfForm } from './centreRules';
import { fieldTitle } from './reportPaper';

interface GovernmentFormViewProps {
  report: Pick<ReportDefinition, 'governmentForm'>;
  dateRange: ReportRange;
  /** The pages that came, for their PDF. */
  onPages: (pages: readonly unknown[]) => void;
}

/** The national form that a report fills, page by page. */
export function GovernmentFormView({ report, dateRange, onPages }: GovernmentFormViewProps) {
  const form = report.governmentForm;
  // A place in the list, used for labels and pages alike, so the two must be in the same order.
  const [tab, setTab] = useState(0);
  const pages = useLoaded({
    choice: [form?.id, form?.pageLabels, dateRange.startDate, dateRange.endDate],
    load: async () => {
      // Thrown inside the load, a missing form rejects it in the same way as a failed request.
      if (!form) throw new Error('No government form data source');
      return pagesOfForm(form, await form.fetcher(dateRange));
    },
  });
  const { data } = pages;
  // The parent gets an empty list while there is no data. `onPages` should keep its identity
  // between renders, since a new function makes the effect run and report again.
  useEffect(() => onPages(data ?? []), [data, onPages]);
  // Without labels from the catalogue the pages are numbered from one, so three pages become Page
  // 1 to Page 3. Given labels decide the tabs even if fewer pages came; a tab without a page says
  // that it has no data.
  const labels = form?.pageLabels ?? (data ?? []).map((_, at) => `Page ${at + 1}`);
  // `isEmpty` is switched off because emptiness is told for the single page, with the tabs still
  // in reach.
  return (
    <Loaded from={pages} failed="Failed to load government form data" isEmpty={() => false}>
      {all => (
        <div className="rc-form">
          {labels.length > 1 && (
            <ViewTabs
              label="Page of the form"
              value={String(tab)}
              onChange={next => setTab(Number(next))}
              options={labels.map((label, at) => ({ value: String(at), label }))}
            />
          )}
          <GovernmentFormPage data={all[tab]} />
        </div>
      )}
    </Loaded>
  );
}

/** A cell of the form; what it holds in itself stands there as a small table. */
export function renderReportValue(value: unknown): ReactNode {
  // Zero, false and an empty text are values and do not become a dash.
  if (value === undefined || value === null) return '—';
  if (Array.isArray(value)) {
    if (value.length === 0) return '—';
    // The first entry decides for the whole list. If it is a record, the list becomes a table and
    // entries that are not records are dropped; otherwise the entries are joined by commas, with a
    // dash for each gap.
    if (isRecord(value[0])) return <RowsTable rows={value.filter(isRecord)} />;
    return value.map(each => (each === undefined || each === null ? '—' : String(each))).join(', ');
  }
  // Numbers are grouped in the English way whatever the language of the system: 1234.5 becomes
  // 1,234.5.
  if (!isRecord(value)) return typeof value === 'number' ? value.toLocaleString('en') : String(value);
  return <FieldsTable of={value} />;
}

const RowsTable = ({ rows }: { rows: readonly Fields[] }) => {
  // The first row sets the columns and their order. A later row that lacks one of the keys shows a
  // dash there, and a key that the first row lacks gets no column.
  const names = Object.keys(rows[0] ?? {});
  return (
    <Table striped={false}>
      <Table.Thead>
        <Table.Tr>
          {names.map(name => (
            <Table.Th key={name}>{fieldTitle(name)}</Table.Th>
          ))}
        </Table.Tr>
      </Table.Thead>
      <Table.Tbody>
        {rows.map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines of a form have no identity but their place
          <Table.Tr key={at}>
            {names.map(name => (
              <Table.Td key={name}>{renderReportValue(row[name])}</Table.Td>
            ))}
          </Table.Tr>
        ))}
      </Table.Tbody>
    </Table>
  );
};

/**
 * `headed` is set for a whole page and left out for a record within a cell, where a second heading
 * would only take room.
 */
const FieldsTable = ({ of, headed }: { of: Fields; headed?: boolean }) => (
  <Table>
    {headed && (
      <Table.Thead>
        <Table.Tr>
          <Table.Th>Indicator</Table.Th>
          <Table.Th>Value</Table.Th>
        </Table.Tr>
      </Table.Thead>
    )}
    <Table.Tbody>
      {Object.entries(of).map(([name, value]) => (
        <Table.Tr key={name}>
          <Table.Td>{fieldTitle(name)}</Table.Td>
          <Table.Td>{renderReportValue(value)}</Table.Td>
        </Table.Tr>
      ))}
    </Table.Tbody>
  </Table>
);

/**
 * Takes a list of records or a record with at least one field. Anything else, such as an empty
 * list, a bare text or a page that did not come, ends in the sentence below.
 */
export function GovernmentFormPage({ data }: { data: unknown }) {
  if (Array.isArray(data) && isRecord(data[0])) return <RowsTable rows={data.filter(isRecord)} />;
  if (isRecord(data) && Object.keys(data).length > 0) return <FieldsTable of={data} headed />;
  return (
    <Text size="sm" c="gray.7" py="lg" ta="center">
      No data for this page
    </Text>
  );
}
