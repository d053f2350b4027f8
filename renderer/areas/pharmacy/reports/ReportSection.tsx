import type { CSSProperties } from 'react';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import type { ReportSectionName } from '../services/pharmacyReportCalls';
import { pharmacyService } from '../services/pharmacyService';
import { CDS_SEVERITY_STYLES, type PharmacyPeriod } from '../vocabulary';
import { barShares, count, groupIn, hasFigures, minutes, money, percent, REPORT_TILES } from './reportTiles';

interface ReportSectionProps {
  name: ReportSectionName;
  period: PharmacyPeriod;
}

/** One part of the report. Each is asked for by itself, so that one that fails leaves the others. */
export function ReportSection({ name, period }: ReportSectionProps) {
  const section = useLoaded({
    choice: [name, period],
    load: signal => pharmacyService.getReportSection(name, { period }, signal),
  });
  return (
    <Loaded from={section} failed={`The ${name} figures could not be loaded.`}>
      {data => {
        const tiles = REPORT_TILES[name](data);
        if (!hasFigures(tiles)) {
          const isMoney = name === 'financial';
          return (
            <EmptyState
              title={`No ${name} data`}
              description={isMoney ? 'Admin or Senior Pharmacist access required.' : undefined}
            />
          );
        }
        return (
          <>
            {name === 'service' && <TurnaroundDistributionCard of={groupIn(data, 'turnaroundMinutes')} />}
            <StatTiles tiles={tiles} most={4} />
            <div className="rp-cards">
              <More name={name} data={data} />
            </div>
          </>
        );
      }}
    </Loaded>
  );
}

const entriesOf = (value: unknown) => (isRecord(value) ? Object.entries(value) : []);

/** "self_pay" as "Self Pay" */
const titled = (code: string) =>
  code.replaceAll('_', ' ').replace(/\b[a-z]/g, letter => letter.toUpperCase());

const ABC: readonly [name: string, color: string][] = [
  ['A', 'red.7'],
  ['B', 'yellow.8'],
  ['C', 'gray.7'],
  ['unclassified', 'gray.7'],
];

function More({ name, data }: { name: ReportSectionName; data: Fields }) {
  if (name === 'service') {
    const uncollected = groupIn(data, 'uncollected');
    const buckets = entriesOf(uncollected.buckets);
    return (
      isRecord(data.uncollected) && (
        <Lines
          title="Uncollected"
          rows={[...buckets, ['Total', uncollected.total]].map(([label, value]) => [
            String(label),
            count(value),
          ])}
        />
      )
    );
  }
  if (name === 'inventory') {
    const groups = groupIn(data, 'daysOfStockByAbc');
    return (
      <Lines
        title="Days of stock by ABC"
        rows={ABC.filter(([group]) => isRecord(groups[group])).map(([group, color]) => {
          const { medianDaysOfStock, items } = groupIn(groups, group);
          return [group.toUpperCase(), `${count(medianDaysOfStock)}d · ${count(items)} items`, color];
        })}
      />
    );
  }
  if (name === 'financial') {
    const rows = entriesOf(data.revenueByPayerType);
    return (
      rows.length > 0 && (
        <Lines
          title="Revenue by payer type"
          rows={rows.map(([type, amount]) => [titled(type), money(amount)])}
        />
      )
    );
  }
  if (name === 'clinical') {
    const groups = groupIn(groupIn(data, 'alerts'), 'bySeverity');
    const rows = CDS_SEVERITY_STYLES.codes.filter(severity => isRecord(groups[severity]));
    return (
      rows.length > 0 && (
        <Lines
          title="Override rate by severity"
          detail="Per-severity — an aggregate number is close to useless"
          rows={rows.map(severity => {
            const { alerts, overridden, overrideRate } = groupIn(groups, severity);
            const text = `${count(alerts)} alerts · ${count(overridden)} overridden · ${percent(overrideRate)}`;
            return [CDS_SEVERITY_STYLES.label(severity), text, `${CDS_SEVERITY_STYLES.color(severity)}.8`];
          })}
        />
      )
    );
  }
  return null;
}

interface LinesProps {
  title: string;
  detail?: string;
  rows: readonly (readonly string[])[];
}

const Lines = ({ title, detail, rows }: LinesProps) => (
  <PageCard title={title}>
    {detail && <small>{detail}</small>}
    <ul className="rp-lines">
      {rows.map(([label = '', value, color = '']) => (
        <li key={label}>
          <b style={color ? { color: `var(--mantine-color-${color.replace('.', '-')})` } : undefined}>
            {label}
          </b>
          {value}
        </li>
      ))}
    </ul>
  </PageCard>
);

const BARS = [
  ['P50', 'p50', 'green-7'],
  ['P90', 'p90', 'yellow-7'],
  ['P95', 'p95', 'red-7'],
] as const;

/** How long prescriptions take, from the middle one to the slowest. */
function TurnaroundDistributionCard({ of }: { of: Fields }) {
  if (Object.keys(of).length === 0) return null;
  const shares = barShares(BARS.map(([, name]) => of[name]));
  const mean = asNumber(of.mean);
  return (
    <div style={{ marginBottom: 16 }}>
      <PageCard title="Turnaround distribution">
        Target: {minutes(of.targetMinutes)} · Compliance: {percent(of.complianceRate)}
        {mean !== undefined && ` · Mean: ${minutes(mean)}`}
        <div className="rp-bars">
          {BARS.map(([label, name, color], at) => (
            <div key={label}>
              <b>{label}</b>
              <i
                style={
                  {
                    width: `${(shares[at] ?? 0) * 100}%`,
                    '--rp-bar': `var(--mantine-color-${color})`,
                  } as CSSProperties
                }
              />
              <span>{minutes(of[name])}</span>
            </div>
          ))}
        </div>
        Min: {minutes(of.min)} · Max: {minutes(of.max)} · Count: {count(of.count)}
      </PageCard>
    </div>
  );
}
