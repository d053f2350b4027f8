import type { ReactNode } from 'react';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import type { DayRange } from '#core/kit/periods';
import { inCapitals } from '#core/kit/words';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ReportFigures, ReportPart } from '#ui/report/ReportParts';
import type { ReportSectionName } from '../services/pharmacyReportCalls';
import { pharmacyService } from '../services/pharmacyService';
import { CDS_SEVERITY_STYLES, type PharmacyPeriod } from '../vocabulary';
import {
  barShares,
  count,
  groupIn,
  hasFigures,
  minutes,
  money,
  percent,
  REPORT_FIGURES,
} from './reportFigures';

interface ReportSectionProps {
  name: ReportSectionName;
  period: PharmacyPeriod;
}

/** One part of the report. Each is asked for by itself, so that one that fails leaves the others. */
export function ReportSection({ name, period }: ReportSectionProps) {
  const load = (_days: DayRange | undefined, signal: AbortSignal): Promise<Fields> =>
    pharmacyService.getReportSection(name, { period }, signal);
  const more = MORE[name];
  // Its server leaves out what is not for everybody's eyes.
  const isAllowed = useLoaded({
    when: name === 'financial',
    choice: [period],
    load: async signal => hasFigures(name, await load(undefined, signal)),
  });
  if (isAllowed.data === false)
    return (
      <div className="ui-report-wide">
        <EmptyState title="No financial data" description="Admin or Senior Pharmacist access required." />
      </div>
    );
  return (
    <>
      {name === 'service' && (
        <ReportPart title="Turnaround distribution" load={load} wide>
          {data => <Turnaround of={groupIn(data, 'turnaroundMinutes')} />}
        </ReportPart>
      )}
      <ReportFigures title="Figures" load={load} figures={REPORT_FIGURES[name]} most={4} />
      {more && (
        <ReportPart title={more.title} load={load}>
          {data => <Lines detail={more.detail} rows={more.rows(data)} />}
        </ReportPart>
      )}
    </>
  );
}

const entriesOf = (value: unknown) => (isRecord(value) ? Object.entries(value) : []);

const ABC = ['A', 'B', 'C', 'unclassified'];

type Line = readonly [label: string, value: string, color?: string];

const MORE: Partial<
  Record<ReportSectionName, { title: string; detail?: string; rows: (data: Fields) => Line[] }>
> = {
  service: {
    title: 'Uncollected',
    rows: data => {
      const { buckets, total } = groupIn(data, 'uncollected');
      return [...entriesOf(buckets), ['Total', total] as const].map(([label, value]) => [
        label,
        count(value),
      ]);
    },
  },
  inventory: {
    title: 'Days of stock by ABC',
    detail: 'A: what most of the money is spent on. C: the least.',
    rows: data => {
      const groups = groupIn(data, 'daysOfStockByAbc');
      return ABC.filter(group => isRecord(groups[group])).map(group => {
        const { medianDaysOfStock, items } = groupIn(groups, group);
        return [group.toUpperCase(), `${count(medianDaysOfStock)}d · ${count(items)} items`];
      });
    },
  },
  financial: {
    title: 'Revenue by payer type',
    rows: data =>
      entriesOf(data.revenueByPayerType).map(([type, amount]) => [inCapitals(type), money(amount)]),
  },
  clinical: {
    title: 'Override rate by severity',
    detail: 'Per-severity — an aggregate number is close to useless',
    rows: data => {
      const groups = groupIn(groupIn(data, 'alerts'), 'bySeverity');
      return CDS_SEVERITY_STYLES.codes
        .filter(severity => isRecord(groups[severity]))
        .map(severity => {
          const { alerts, overridden, overrideRate } = groupIn(groups, severity);
          const text = `${count(alerts)} ${alerts === 1 ? 'alert' : 'alerts'} · ${count(overridden)} overridden · ${percent(overrideRate)}`;
          return [CDS_SEVERITY_STYLES.label(severity), text, `${CDS_SEVERITY_STYLES.color(severity)}.8`];
        });
    },
  },
};

function Lines({ detail, rows }: { detail?: string; rows: readonly Line[] }): ReactNode {
  if (rows.length === 0) return 'Nothing in this time';
  return (
    <>
      {detail && <small>{detail}</small>}
      <ul className="rp-lines">
        {rows.map(([label, value, color = '']) => (
          <li key={label}>
            <b style={color ? { color: `var(--mantine-color-${color.replace('.', '-')})` } : undefined}>
              {label}
            </b>
            {value}
          </li>
        ))}
      </ul>
    </>
  );
}

const BARS = [
  ['P50', 'p50'],
  ['P90', 'p90'],
  ['P95', 'p95'],
] as const;

/** How long prescriptions take, from the middle one to the slowest. */
function Turnaround({ of }: { of: Fields }) {
  if (Object.keys(of).length === 0) return 'Nothing in this time';
  const shares = barShares(BARS.map(([, name]) => of[name]));
  const mean = asNumber(of.mean);
  return (
    <>
      Target: {minutes(of.targetMinutes)} · Compliance: {percent(of.complianceRate)}
      {mean !== undefined && ` · Mean: ${minutes(mean)}`}
      <div className="rp-bars">
        {BARS.map(([label, name], at) => (
          <div key={label}>
            <b>{label}</b>
            <i style={{ width: `${(shares[at] ?? 0) * 100}%` }} />
            <span>{minutes(of[name])}</span>
          </div>
        ))}
      </div>
      Min: {minutes(of.min)} · Max: {minutes(of.max)} · Count: {count(of.count)}
      <br />
      <small>P50: half of them took no longer. P90: 90 of 100. P95: 95 of 100.</small>
    </>
  );
}
