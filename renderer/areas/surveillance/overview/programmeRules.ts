/*
 * Turns the programmes of a server into summaries ready to show, and those into a CSV.
 * `programmesIn` finds the list, `programmeSummary` makes one summary of each entry, and
 * `programmesCsv` writes finished summaries, so the export has the same texts as the screen.
 * Missing facts get a usual text, and `untold` keeps the difference between a real "+0%" and one
 * that nobody sent. The days to ask for are worked out separately by `programmeDays`.
 */
import { asNumber, asText, type Fields, firstOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import { addMonths } from '#core/kit/dates';
import { withoutFormula } from '#ui/files/csv';
import { isoDateFromToday } from '../services/surveillanceDays';

const PALETTE = ['#4599F6', '#EF4444', '#10B981', '#475569', '#8B5CF6', '#6366F1', '#F59E0B', '#14B8A6'];

export type ProgrammeStatus = 'Critical' | 'Alert' | 'Normal';

export interface ProgrammeSummary {
  id: string;
  title: string;
  subtitle: string;
  status: ProgrammeStatus;
  value: string;
  label: string;
  trend: string;
  coverage: string;
  progress: number;
  color: string;
  /** What the server did not tell has its usual text, and says so. */
  untold: { status: boolean; trend: boolean; coverage: boolean };
}

/**
 * Keys are in lower case because the lookup lowers the server's word first. The words shift by one
 * step: "alert" counts as Critical and "watch" as Alert. A word not listed here ends as Normal.
 */
const STATUSES: Readonly<Record<string, ProgrammeStatus>> = {
  critical: 'Critical',
  alert: 'Critical',
  watch: 'Alert',
  warning: 'Alert',
  beta: 'Alert',
  draft: 'Alert',
};

/**
 * Takes a record, a number or a text: "82%" is read up to the sign as 82, and a text without a
 * leading number as 0.
 */
function coveragePercent(coverage: unknown): number {
  if (isRecord(coverage)) return asNumber(firstOf(coverage.percent, coverage.coveragePercent)) ?? 0;
  return Number.parseFloat(asText(coverage)) || 0;
}

function trendOf(programme: Fields): string {
  const { momChangePct, momDirection } = inside(programme.primaryMetric);
  const change = asNumber(momChangePct);
  if (change !== undefined) {
    // A change of 1.5 with the direction "down" is "-1.5%". The sign is settled here, so the size
    // below goes without its own; otherwise -2.46 would get two.
    const sign = momDirection === 'down' || change < 0 ? '-' : '+';
    return `${sign}${Math.round(10 * Math.abs(change)) / 10}%`;
  }
  const told = asText(firstOf(programme.trend, programme.changePercent));
  if (!told) return '+0%';
  // A text from the server is kept as it is, apart from a plus where it has no sign: "4" becomes
  // "+4", without a percent sign.
  return /^[+-]/.test(told) ? told : `+${told}`;
}

export function programmeSummary(programme: Fields, at: number): ProgrammeSummary {
  const code = asText(programme.code);
  const [name, description] = [asText(programme.name), asText(programme.description)];
  const status = asText(firstOf(programme.performanceStatus, programme.alertStatus, programme.status));
  const metric = inside(programme.primaryMetric);
  const percent = coveragePercent(programme.coverage);
  // The closing 0 makes a programme without any figure show "0".
  const value = firstOf(
    metric.value,
    programme.metric,
    programme.value,
    programme.totalCases,
    programme.indicatorCount,
    0,
  );
  // The bar stops at 100 while the text does not: 135 gives "Coverage 135%" and a progress of 100.
  // `at` is the place in the list and picks a colour if none was sent; after the eighth the
  // palette begins again.
  return {
    id: asText(firstOf(programme.id, programme._id, programme.code)),
    title: code || name || 'Unnamed',
    subtitle: code ? name || description : description || 'Surveillance module',
    status: STATUSES[status.toLowerCase()] ?? 'Normal',
    value: typeof value === 'number' ? value.toLocaleString('en') : asText(value),
    label: asText(firstOf(programme.metricLabel, programme.label)) || 'Monitored cases',
    trend: trendOf(programme),
    coverage: `Coverage ${percent}%`,
    progress: Math.min(100, percent),
    color: asText(programme.color) || PALETTE[at % PALETTE.length]!,
    untold: {
      status: !status,
      trend: firstOf(metric.momChangePct, programme.trend, programme.changePercent) === undefined,
      coverage: firstOf(programme.coverage) === undefined,
    },
  };
}

/** The list of an answer; anything else counts as none. */
export function programmesIn(answer: unknown): Fields[] {
  const root = inside(answer);
  // From the most to the least specific: `data` may itself be the list or hold one, so its
  // `programmes` are tried first. The bare answer comes last.
  const list = firstOf(root.programmes, inside(root.data).programmes, root.data, answer);
  return recordsIn(list);
}

const monday = (day: string): string => {
  const date = new Date(`${day}T00:00:00Z`);
  // getUTCDay has Sunday as 0, so Sunday goes back (0 + 6) % 7 = 6 days and Monday none. Reading
  // and writing in UTC keeps the computer's time zone from shifting the day.
  date.setUTCDate(date.getUTCDate() - ((date.getUTCDay() + 6) % 7));
  return date.toISOString().slice(0, 10);
};

/** With which day each period begins; the server counts days as Greenwich does. */
export const PROGRAMME_PERIODS: Readonly<Record<string, (today: string) => string>> = {
  'This Week': monday,
  'This Month': today => `${today.slice(0, 7)}-01`,
  'Last 3 Months': today => addMonths(today, -3),
};

export function programmeDays(period: string): { from: string; to: string } {
  const to = isoDateFromToday();
  // A period that isn't in the table counts as this week.
  return { from: (PROGRAMME_PERIODS[period] ?? monday)(to), to };
}

/** A cell between quotes; a name never runs as a formula, while "+4.2%" stays what it is. */
export const csvCell = (text: string): string =>
  `"${(/^[+-][\d.]+%$/.test(text) ? text : withoutFormula(text)).replaceAll('"', '""')}"`;

/**
 * The cells of a row have to keep the order of the heading. No line break follows the last row.
 */
export const programmesCsv = (programmes: readonly ProgrammeSummary[]): string =>
  [
    'Programme,Status,Coverage %,Trend',
    ...programmes.map(({ title, status, coverage, trend }) =>
      [title, status, coverage, trend].map(csvCell).join(','),
    ),
  ].join('\n');
