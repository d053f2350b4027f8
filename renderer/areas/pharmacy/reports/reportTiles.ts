import { formatMoney } from '#core/display/money';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import type { StatTile } from '#ui/page/StatTiles';
import type { ReportSectionName } from '../services/pharmacyReportCalls';

const NONE = '—';
const rounded = (value: number) => value.toLocaleString('en', { maximumFractionDigits: 1 });

const worded = (word: (value: number) => string) => (value: unknown) => {
  const number = asNumber(value);
  return number === undefined ? NONE : word(number);
};
export const count = worded(rounded);
export const percent = worded(value => `${rounded(value)}%`);
export const minutes = worded(value => `${rounded(value)}\u00a0min`);
export const money = worded(value => formatMoney(value));

export const groupIn = (data: Fields, name: string): Fields => (isRecord(data[name]) ? data[name] : {});
const isAbove = (value: unknown, limit: number) => (asNumber(value) ?? 0) > limit;

const tile = (label: string, value: string, detail?: string | false, isWarning = false): StatTile => ({
  label,
  value,
  detail: detail || undefined,
  ...(isWarning && { color: 'warning' }),
});

function safetyTiles(data: Fields): StatTile[] {
  const [incidents, verification, interventions, counselling, controlled] = [
    ...['incidents', 'verification', 'interventions', 'counselling', 'controlledDrugs'],
  ].map(name => groupIn(data, name)) as [Fields, Fields, Fields, Fields, Fields];
  return [
    tile(
      'Incidents',
      count(incidents.total),
      `Near-miss: ${count(incidents.nearMiss)} · Reached patient: ${count(incidents.reachedPatient)}`,
    ),
    tile(
      'Error rate',
      percent(incidents.errorRate),
      asNumber(incidents.harmfulCount) !== undefined && `Harmful: ${count(incidents.harmfulCount)}`,
    ),
    tile(
      'First-pass rate',
      percent(verification.firstPassRate),
      `${count(verification.approved)} approved / ${count(verification.total)} verified`,
    ),
    tile(
      'Interventions',
      count(interventions.total),
      `Rate: ${count(interventions.ratePer100Dispenses)}/100 · Accepted: ${percent(interventions.acceptanceRate)}`,
    ),
    tile(
      'Counselling',
      percent(counselling.completionRate),
      `${count(counselling.counselled)} of ${count(counselling.dispenses)} dispenses`,
    ),
    tile(
      'CD counts',
      count(controlled.counts),
      `Discrepancies: ${count(controlled.discrepancies)} (${percent(controlled.discrepancyRate)})`,
    ),
  ];
}

function serviceTiles(data: Fields): StatTile[] {
  const [level, owings] = [groupIn(data, 'serviceLevel'), groupIn(data, 'owings')];
  return [
    tile('Queue depth', count(data.queueDepth)),
    tile('Dispensed', count(data.dispensesCompleted)),
    tile(
      'Full-fill rate',
      percent(level.fullFillRate),
      `Full: ${count(level.full)} · Partial: ${count(level.partial)}`,
    ),
    tile(
      'Open owings',
      count(owings.open),
      asNumber(owings.totalQuantityOwed) !== undefined && `${count(owings.totalQuantityOwed)} units owed`,
    ),
  ];
}

function inventoryTiles(data: Fields): StatTile[] {
  const [writeOff, expiry] = [groupIn(data, 'writeOff'), groupIn(data, 'expiry')];
  const share = asNumber(writeOff.percentOfConsumption);
  return [
    tile('Stock value', money(data.stockValue)),
    tile('Consumption', money(data.consumptionValue)),
    tile('Inventory turns', count(data.inventoryTurns), 'Annualised'),
    tile(
      'Write-off',
      money(writeOff.value),
      share !== undefined && `${percent(share)} of consumption`,
      isAbove(share, 5),
    ),
    tile('Active batches', count(expiry.activeBatches)),
    tile('Quarantined', count(expiry.quarantined)),
    tile('Expired', count(expiry.expired)),
    tile('Destroyed', count(expiry.destroyed)),
  ];
}

function financialTiles(data: Fields): StatTile[] {
  const [perRx, claims] = [groupIn(data, 'perPrescription'), groupIn(data, 'claims')];
  return [
    tile('Billed', money(data.billed)),
    tile('Collected', money(data.collected)),
    tile('Outstanding', money(data.outstanding)),
    tile('Collection rate', percent(data.collectionRate)),
    tile('Revenue/Rx', money(perRx.revenuePerRx), `${count(perRx.dispensesCharged)} charged`),
    tile(
      'Claims rejected',
      percent(claims.rejectionRate),
      `${count(claims.rejected)} of ${count(claims.total)}`,
    ),
    tile('Unbilled dispenses', count(data.unbilledDispenses), false, isAbove(data.unbilledDispenses, 0)),
  ];
}

function clinicalTiles(data: Fields): StatTile[] {
  const [alerts, antimicrobial] = [groupIn(data, 'alerts'), groupIn(data, 'antimicrobial')];
  return [
    tile('Orders with alerts', count(alerts.ordersWithAlerts), `Alert rate: ${percent(alerts.alertRate)}`),
    tile('Total overridden', count(alerts.totalOverridden)),
    tile('AMS courses', count(antimicrobial.approvedCourses)),
    tile('Total DDD', count(antimicrobial.totalDdd)),
  ];
}

export const REPORT_TILES: Readonly<Record<ReportSectionName, (data: Fields) => StatTile[]>> = {
  safety: safetyTiles,
  service: serviceTiles,
  inventory: inventoryTiles,
  financial: financialTiles,
  clinical: clinicalTiles,
};

/** Whether the server said anything of a part; it leaves parts out for whom they do not concern. */
export const hasFigures = (tiles: readonly StatTile[]): boolean => tiles.some(({ value }) => value !== NONE);

/** How long each bar of the turnaround is, as a share of the longest one. */
export function barShares(values: readonly unknown[]): number[] {
  const numbers = values.map(value => asNumber(value) ?? 0);
  const longest = Math.max(1, ...numbers);
  return numbers.map(value => Math.min(1, value / longest));
}

/** "a@x.org, b@x.org;c@x.org" in its addresses. */
export const recipientsIn = (text: string): string[] => text.split(/[,;\s]+/).filter(Boolean);
