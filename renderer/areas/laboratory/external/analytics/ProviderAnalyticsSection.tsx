/*
 * Loads one row of figures per provider, reloads them at a fixed interval, and shows them as
 * totals in tiles and as a table. The totals are summed here from the same rows as the table, so
 * both come from one answer. Columns give a plain value next to the cell that is drawn, and
 * figures that can't be read appear as a dash.
 */
import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { asNumber } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  diagnosticsExchangeService,
  type ProviderAnalyticsRow,
} from '../../services/diagnosticsExchangeService';
import { onTimeTone, sumOf, turnaroundText } from './analyticsRules';

const columns: Column<ProviderAnalyticsRow>[] = [
  { id: 'provider', title: 'Provider', value: row => row.providerName, whole: true },
  { id: 'orders', title: 'Orders', value: row => row.orders },
  { id: 'lab', title: 'Lab', value: row => row.labItems },
  { id: 'imaging', title: 'Imaging', value: row => row.imagingItems },
  { id: 'resulted', title: 'Resulted', value: row => row.resultedOrders },
  {
    id: 'turnaround',
    title: 'Avg TAT',
    // The value stays in raw minutes while the cell shows rounded text, so "2d" and "59m" don't
    // have to be compared as words.
    value: row => row.avgTatMinutes,
    cell: row => (
      <span title="Average order turnaround (ordered → resulted)">{turnaroundText(row.avgTatMinutes)}</span>
    ),
  },
  {
    id: 'onTime',
    title: 'On-Time',
    value: row => row.onTimeRate,
    // A rate that isn't a number gets a dash instead of a coloured tag, so an unknown rate doesn't
    // look like a bad one. A real 0 is shown as 0% in the critical colour.
    cell: row => {
      const rate = asNumber(row.onTimeRate);
      if (rate === undefined) return '—';
      return (
        <Tag color={onTimeTone(rate)} title="Within SLA: STAT 60m · Urgent 4h · Routine 24h">
          {rate}%
        </Tag>
      );
    },
  },
  {
    id: 'criticals',
    title: 'Criticals',
    // A missing count is taken as 0 both here and in the cell, which colours only counts above 0.
    value: row => row.criticals ?? 0,
    cell: ({ criticals = 0 }) => (criticals > 0 ? <Tag color="critical">{criticals}</Tag> : '0'),
  },
  {
    id: 'invoiced',
    title: 'Invoiced',
    value: row => row.invoicedAmount,
    // Zero and an unreadable amount both end as a dash, because either is falsy after asNumber.
    cell: row => (asNumber(row.invoicedAmount) ? formatMoney(row.invoicedAmount) : '—'),
  },
];

/**
 * In milliseconds: the figures are asked for again every half minute.
 */
const REFRESH_MS = 30_000;

/** How the providers compare: how much, how fast, and at what cost. */
export function ProviderAnalyticsSection() {
  // The signal is handed to the service so that a load can be cancelled.
  const providers = useLoaded({
    load: signal => diagnosticsExchangeService.getProviderAnalytics(signal),
    every: REFRESH_MS,
  });
  return (
    <Loaded
      from={providers}
      failed="Failed to load analytics"
      empty="No external orders yet — analytics appear after the first order."
    >
      {rows => {
        // Summed once, since the tile needs it for its number and for its colour; at 0 the tile
        // has no colour.
        const criticals = sumOf(rows, 'criticals');
        return (
          <>
            <StatTiles
              tiles={[
                { label: 'External Orders', value: sumOf(rows, 'orders') },
                { label: 'Resulted', value: sumOf(rows, 'resultedOrders') },
                {
                  label: 'Criticals Pending Ack',
                  value: criticals,
                  color: criticals > 0 ? 'critical' : undefined,
                },
                { label: 'Invoiced', value: formatMoney(sumOf(rows, 'invoicedAmount')) },
              ]}
            />
            <PageCard title="Providers" flush>
              <DataTable label="Providers" rows={rows} rowKey={row => row.providerId} columns={columns} />
            </PageCard>
            <Text size="xs" c="dimmed" mt="xs">
              SLA targets: STAT 60m · Urgent 4h · Routine 24h — computed over the latest orders
              (facility-scoped).
            </Text>
          </>
        );
      }}
    </Loaded>
  );
}
