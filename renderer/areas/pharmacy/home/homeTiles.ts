/*
 * Turns the loaded figures into the tiles of the dashboard. A tile's value tells three states
 * apart: a figure or a dash once data is there, null after a failed load, and undefined while
 * neither data nor an error has come. Data goes before an error, so figures from an earlier load
 * stay visible when a later one fails.
 */
import type { LoadedState } from '#ui/data/useLoaded';
import type { StatTile } from '#ui/page/StatTiles';
import type { Navigate } from '#ui/shell/views';
import { durationText } from '../prescriptions/prescriptionWords';
import type { HomeFigures } from './homeFigures';

/** The figures on top, each the way to the work that it counts. */
export function homeTiles({ data, error }: LoadedState<HomeFigures>, go: Navigate): StatTile[] {
  // A failed load is no zero.
  const missing = error ? null : undefined;
  // Without data both parts can still be read: kpis is undefined and dispensing an empty record.
  const { kpis, dispensing = {} } = data ?? {};
  const { overrides, medianWait, target, stockHolds } = dispensing;
  // Needs both numbers and a wait above the target: 25 minutes against 20 is late, 20 against 20
  // is not.
  const isLate = medianWait !== undefined && target !== undefined && medianWait > target;
  // 3 reads "3 urgent" and colours the tile; 0 reads "None urgent" without a colour. Before the
  // figures are there, the detail is left out.
  const urgent = kpis?.urgentDispensingCount;
  return [
    {
      label: 'To dispense',
      value: kpis ? kpis.pendingDispensing : missing,
      detail: kpis && (urgent ? `${urgent} urgent` : 'None urgent'),
      color: urgent ? 'urgent' : undefined,
      onClick: () => go('dispensing-queue', { tab: 'queue' }),
    },
    {
      label: 'Median wait',
      value: data ? (medianWait === undefined ? '—' : durationText(medianWait)) : missing,
      detail: target === undefined ? 'At the counter' : `Target ${target} min`,
      color: isLate ? 'warning' : undefined,
    },
    {
      label: 'Overrides',
      value: data ? (overrides ?? '—') : missing,
      detail: 'To acknowledge',
      color: overrides ? 'critical' : undefined,
      onClick: () => go('dispensing-queue', { tab: 'queue' }),
    },
    {
      label: 'Stock holds',
      value: data ? (stockHolds ?? '—') : missing,
      detail: 'Wait for stock',
      onClick: () => go('prescriptions', { tab: 'stock-hold' }),
    },
    {
      label: 'Dispensed',
      value: kpis ? kpis.todayDispensed : missing,
      detail: kpis && `${kpis.newPrescriptions} new`,
      onClick: () => go('dispensing-queue', { tab: 'history' }),
    },
    {
      label: 'Referrals',
      value: kpis ? kpis.referredOrders : missing,
      detail: 'Undecided',
      // The count may be null within a successful load, and then the tile shows the same as after
      // a failed one.
      onClick: () => go('referrals'),
    },
    {
      label: 'Low on stock',
      value: kpis ? kpis.lowStockAlerts : missing,
      detail: 'Medicines',
      color: kpis?.lowStockAlerts ? 'warning' : undefined,
      onClick: () => go('stock', { tab: 'replenishment' }),
    },
    {
      label: 'Expire soon',
      value: kpis ? kpis.expiringBatches : missing,
      detail: 'Within 90 days',
      onClick: () => go('stock', { tab: 'expiry-horizons' }),
    },
  ];
}
