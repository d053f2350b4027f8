import { formatMoney } from '#core/display/money';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import type { PeriodPreset } from '#core/kit/periods';
import type { Figure } from '#ui/report/ReportParts';
import { firstDayOf } from '../services/periodDays';
import type { ReportSectionName } from '../services/pharmacyReportCalls';
import { PHARMACY_PERIODS } from '../vocabulary';

/** The pharmacy's periods with their days. */
export const REPORT_PERIODS: readonly PeriodPreset[] = PHARMACY_PERIODS.map(({ value, label }) => ({
  value,
  label,
  days: day => ({ start: firstDayOf(value, day) ?? day, end: day }),
}));

const NONE = '—';
const rounded = (value: number) => value.toLocaleString('en', { maximumFractionDigits: 1 });
const inPercent = (value: number) => `${rounded(value)}%`;
const inMoney = (value: number) => formatMoney(value);

const worded = (word: (value: number) => string) => (value: unknown) => {
  const number = asNumber(value);
  return number === undefined ? NONE : word(number);
};
export const count = worded(rounded);
export const percent = worded(inPercent);
export const minutes = worded(value => `${rounded(value)}\u00a0min`);
export const money = worded(inMoney);

export const groupIn = (data: Fields, name: string): Fields => (isRecord(data[name]) ? data[name] : {});

type Own = Figure<Fields>;

/** A figure at "writeOff.value", or at the top of the answer. */
function figure(label: string, place: string, shown = rounded, more: Partial<Own> = {}): Own {
  const [name, own] = place.split('.') as [string, string?];
  const value = (data: Fields) => asNumber(own ? groupIn(data, name)[own] : data[name]);
  return { label, value, shown, ...more };
}

/** Says something of a group beside its figure. */
const beside =
  (name: string, text: (group: Fields) => string | false) =>
  (data: Fields): string | undefined =>
    text(groupIn(data, name)) || undefined;

const warnAbove =
  (place: string, limit: number) =>
  (data: Fields): string | undefined =>
    Number(figure('', place).value(data) ?? 0) > limit ? 'warning' : undefined;

export const REPORT_FIGURES: Readonly<Record<ReportSectionName, readonly Own[]>> = {
  safety: [
    figure('Incidents', 'incidents.total', rounded, {
      detail: beside(
        'incidents',
        each => `Near-miss: ${count(each.nearMiss)} · Reached patient: ${count(each.reachedPatient)}`,
      ),
    }),
    figure('Error rate', 'incidents.errorRate', inPercent, {
      detail: beside(
        'incidents',
        each => asNumber(each.harmfulCount) !== undefined && `Harmful: ${count(each.harmfulCount)}`,
      ),
    }),
    figure('First-pass rate', 'verification.firstPassRate', inPercent, {
      detail: beside(
        'verification',
        each => `${count(each.approved)} approved / ${count(each.total)} verified`,
      ),
    }),
    figure('Interventions', 'interventions.total', rounded, {
      detail: beside(
        'interventions',
        each => `Rate: ${count(each.ratePer100Dispenses)}/100 · Accepted: ${percent(each.acceptanceRate)}`,
      ),
    }),
    figure('Counselling', 'counselling.completionRate', inPercent, {
      detail: beside(
        'counselling',
        each => `${count(each.counselled)} of ${count(each.dispenses)} dispenses`,
      ),
    }),
    figure('CD counts', 'controlledDrugs.counts', rounded, {
      detail: beside(
        'controlledDrugs',
        each => `Discrepancies: ${count(each.discrepancies)} (${percent(each.discrepancyRate)})`,
      ),
    }),
  ],
  service: [
    figure('Queue depth', 'queueDepth'),
    figure('Dispensed', 'dispensesCompleted'),
    figure('Full-fill rate', 'serviceLevel.fullFillRate', inPercent, {
      detail: beside('serviceLevel', each => `Full: ${count(each.full)} · Partial: ${count(each.partial)}`),
    }),
    figure('Open owings', 'owings.open', rounded, {
      detail: beside(
        'owings',
        each =>
          asNumber(each.totalQuantityOwed) !== undefined && `${count(each.totalQuantityOwed)} units owed`,
      ),
    }),
  ],
  inventory: [
    figure('Stock value', 'stockValue', inMoney),
    figure('Consumption', 'consumptionValue', inMoney),
    figure('Inventory turns', 'inventoryTurns', rounded, { detail: () => 'Annualised' }),
    figure('Write-off', 'writeOff.value', inMoney, {
      detail: beside(
        'writeOff',
        each =>
          asNumber(each.percentOfConsumption) !== undefined &&
          `${percent(each.percentOfConsumption)} of consumption`,
      ),
      color: warnAbove('writeOff.percentOfConsumption', 5),
    }),
    figure('Active batches', 'expiry.activeBatches'),
    figure('Quarantined', 'expiry.quarantined'),
    figure('Expired', 'expiry.expired'),
    figure('Destroyed', 'expiry.destroyed'),
  ],
  financial: [
    figure('Billed', 'billed', inMoney),
    figure('Collected', 'collected', inMoney),
    figure('Outstanding', 'outstanding', inMoney),
    figure('Collection rate', 'collectionRate', inPercent),
    figure('Revenue/Rx', 'perPrescription.revenuePerRx', inMoney, {
      detail: beside('perPrescription', each => `${count(each.dispensesCharged)} charged`),
    }),
    figure('Claims rejected', 'claims.rejectionRate', inPercent, {
      detail: beside('claims', each => `${count(each.rejected)} of ${count(each.total)}`),
    }),
    figure('Unbilled dispenses', 'unbilledDispenses', rounded, { color: warnAbove('unbilledDispenses', 0) }),
  ],
  clinical: [
    figure('Orders with alerts', 'alerts.ordersWithAlerts', rounded, {
      detail: beside('alerts', each => `Alert rate: ${percent(each.alertRate)}`),
    }),
    figure('Total overridden', 'alerts.totalOverridden'),
    figure('AMS courses', 'antimicrobial.approvedCourses'),
    figure('Total DDD', 'antimicrobial.totalDdd'),
  ],
};

/** Whether the server said anything of a part; it leaves parts out for whom they do not concern. */
export const hasFigures = (name: ReportSectionName, data: Fields): boolean =>
  REPORT_FIGURES[name].some(({ value }) => value(data) !== undefined);

/** How long each bar of the turnaround is, as a share of the longest one. */
export function barShares(values: readonly unknown[]): number[] {
  const numbers = values.map(value => asNumber(value) ?? 0);
  const longest = Math.max(1, ...numbers);
  return numbers.map(value => Math.min(1, value / longest));
}

/** "a@x.org, b@x.org;c@x.org" in its addresses. */
export const recipientsIn = (text: string): string[] => text.split(/[,;\s]+/).filter(Boolean);
