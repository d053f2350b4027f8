/*
 * Shows server data whose fields are not known beforehand: rows as a table, one record as a grid
 * of small figures, and a titled card to put around such parts. Columns, labels and texts are
 * derived from the data by the helpers of `reportRows`.
 */
import { Text } from '@mantine/core';
import { type ReactNode, useMemo } from 'react';
import { type Fields, isRecord } from '#core/kit/answers';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import { AnalyticsStatCell } from './AnalyticsKpiTile';
import { figureText, humanizeFieldKey, reportColumns, summaryEntries } from './reportRows';
import './reports.css';

/** Any rows of a server as a table; records are read by nobody, so their identifiers stay away. */
export function ReportDataTable({ rows, label = 'Records' }: { rows: readonly Fields[]; label?: string }) {
  // Runs before the early return because React needs the same hooks at each render. The columns
  // are worked out again only when `rows` is another array.
  const columns = useMemo(() => reportColumns(rows), [rows]);
  if (rows.length === 0)
    return (
      <Text size="sm" c="gray.7" p="md">
        No data available.
      </Text>
    );
  return <DataTable label={label} rows={rows} columns={columns} />;
}

/** The plain fields of one record, as tiles. */
export function ReportSummaryGrid({ data }: { data: unknown }) {
  // What is not a record draws nothing, while a record without entries to show gets a sentence.
  if (!isRecord(data)) return null;
  const entries = summaryEntries(data);
  if (entries.length === 0)
    return (
      <Text size="sm" c="gray.7">
        No summary data returned.
      </Text>
    );
  return (
    <div className="rp-summary">
      {entries.map(([key, value]) => (
        <AnalyticsStatCell key={key} label={humanizeFieldKey(key)} value={figureText(key, value)} />
      ))}
    </div>
  );
}

interface ReportContentCardProps {
  title?: string;
  subtitle?: string;
  flush?: boolean;
  children?: ReactNode;
}

/** A titled part of a report. */
export function ReportContentCard({ title, subtitle, flush, children }: ReportContentCardProps) {
  // A subtitle without a title is not shown.
  return (
    <PageCard title={title} flush={flush}>
      {title && subtitle && (
        <Text size="sm" c="gray.7" px={flush ? 'md' : 0} py={flush ? 'xs' : 0} mb={flush ? 0 : 'sm'}>
          {subtitle}
        </Text>
      )}
      {children}
    </PageCard>
  );
}
