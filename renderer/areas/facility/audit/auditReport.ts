/*
 * Gathers audit events page by page and lays them out as one HTML document that needs no other
 * file. The result of gatherEvents goes straight into buildAuditReport: the events that were read,
 * and the total that the server named, which may be larger. Counts and tables rest on the events
 * read, so the labels say so where the two differ. Values of events are escaped at the last
 * moment, in the table cells and boxes, and must arrive there raw.
 */
import { asText } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import type { AuditEvent } from '../services/activityLogService';
import { auditActorName } from './auditRules';

/**
 * Both the limit that is asked for and the test for the last page: a load that answers with fewer
 * rows than this ends the gathering.
 */
const PAGE = 100;
const GATHERED = 500;
/**
 * Shortens the event log only; the flagged and breakglass tables show all that were gathered.
 */
const LISTED = 200;

interface EventPage {
  rows: AuditEvent[];
  total?: number;
}

/** At most five pages: a year of events would be no paper. */
export async function gatherEvents(load: (page: number, limit: number) => Promise<EventPage>) {
  const events: AuditEvent[] = [];
  let total: number | undefined;
  // Pages are read one after the other, because only the last answer tells whether another is
  // needed.
  for (let page = 1; events.length < GATHERED; page++) {
    const answer = await load(page, PAGE);
    // The first answer settles the total, so events that are written while later pages load do not
    // shift it.
    total ??= answer.total ?? answer.rows.length;
    events.push(...answer.rows);
    // A short page is the last: 42 events take one request. With exactly 200, a third and empty
    // page is read before this ends the loop.
    if (answer.rows.length < PAGE) break;
  }
  // The cut matters if a page brings more rows than the limit asked for.
  return { events: events.slice(0, GATHERED), total: total ?? 0 };
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
/**
 * All signs are replaced in a single pass, so the & of an entity just written is not escaped
 * again. The pattern and ENTITIES must list the same signs, or the lookup gives undefined.
 */
const safe = (value: unknown) => asText(value).replace(/[&<>"']/g, sign => ENTITIES[sign]!);

/**
 * A moment that cannot be parsed is printed as it was stored rather than dropped.
 */
const timeOf = ({ createdAt }: AuditEvent) =>
  createdAt ? (parseMoment(createdAt)?.toLocaleString('en-GB') ?? createdAt) : '--';

function countsOf(events: readonly AuditEvent[], field: 'action' | 'module'): [string, number][] {
  const counts = new Map<string, number>();
  for (const event of events) {
    // An empty name counts as unknown too, not just a missing one.
    const name = event[field] || 'unknown';
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  // A stable order: what occurs as often stands as it first occurred.
  return [...counts].sort(([, one], [, other]) => other - one);
}

/**
 * Gives the raw value; table escapes it, so a cell that returned markup would show it as text.
 */
type Cell = (event: AuditEvent) => unknown;
type Columns = readonly (readonly [title: string, cell: Cell])[];

/**
 * Titles go in unescaped and must be fixed words of the code, never data.
 */
const table = (columns: Columns, events: readonly AuditEvent[]) =>
  `<table><thead><tr>${columns.map(([title]) => `<th>${title}</th>`).join('')}</tr></thead><tbody>${events
    .map(
      event =>
        `<tr${event.flagged ? ' class="flagged"' : ''}>${columns.map(([, cell]) => `<td>${safe(cell(event))}</td>`).join('')}</tr>`,
    )
    .join('')}</tbody></table>`;

const STYLE = `body{margin:40px;font:13px/1.45 Arial,sans-serif;color:#111827}
h1{margin:0 0 4px;font-size:22px}h2{margin:24px 0 8px;font-size:15px}
table{width:100%;border-collapse:collapse}th,td{padding:5px 7px;border:1px solid #d1d5db;text-align:left;vertical-align:top;overflow-wrap:anywhere}
th{background:#e5e7eb}tbody tr:nth-child(even){background:#f9fafb}tbody tr.flagged{background:#fef3c7}
.boxes{display:flex;flex-wrap:wrap;gap:8px;margin:16px 0}.boxes div{padding:8px 14px;border:1px solid #d1d5db;border-radius:6px}
.boxes b{display:block;font-size:18px}.boxes .flag{border-left:4px solid #f59e0b}.boxes .glass{border-left:4px solid #dc2626}
@media print{body{margin:20px}}`;

interface Report {
  events: readonly AuditEvent[];
  total: number;
  startDate?: string;
  endDate?: string;
  /** Which events were asked for, in words; empty for all of the time. */
  only?: string;
  now?: Date;
}

/** The paper: a summary, what somebody should look at, and the newest events. */
export function buildAuditReport(report: Report): string {
  // With 500 events read of 1234, the smaller boxes say "(of the first 500)", while the first box
  // shows 1234.
  const { events, total, startDate, endDate, only, now = timeNow() } = report;
  const flagged = events.filter(event => event.flagged);
  const breakglass = events.filter(event => event.isBreakglass);
  const range =
    startDate && endDate
      ? `${new Date(startDate).toLocaleDateString()} – ${new Date(endDate).toLocaleDateString()}`
      : 'All time';
  // The others were not read: beside the full total this must not pass for all of them.
  const of = total > events.length ? ` (of the first ${events.length})` : '';
  // Labels are escaped here, since some are action names out of events. An empty look leaves the
  // class attribute away.
  const box = (count: number, label: string, look = '') =>
    `<div${look && ` class="${look}"`}><b>${count}</b>${safe(label)}</div>`;
  const user: Cell = auditActorName;
  // The content is finished HTML and is not escaped again.
  const section = (title: string, content: string) => `<h2>${title}</h2>${content}`;
  // Parts that do not apply come out as false, empty or undefined and are filtered out before
  // joining, so a paper without flagged events has no heading for them.
  return [
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Audit Report</title><style>${STYLE}</style></head><body>`,
    '<h1>Audit Log Report</h1>',
    `<p>Generated: ${safe(now.toLocaleString())} | Date Range: ${safe(range)} | Total Events: ${total}</p>`,
    only && `<p><b>Only: ${safe(only)}</b></p>`,
    '<div class="boxes">',
    box(total, 'Total Events'),
    box(flagged.length, `Flagged${of}`, 'flag'),
    box(breakglass.length, `Breakglass${of}`, 'glass'),
    ...countsOf(events, 'action')
      .slice(0, 4)
      .map(([action, count]) => box(count, action.replaceAll('_', ' ') + of)),
    '</div>',
    flagged.length > 0 &&
      section(
        `Flagged Events (${flagged.length})`,
        table(
          [
            ['Time', timeOf],
            ['User', user],
            ['Action', event => event.action],
            ['Module', event => event.module],
            ['Flag Reason', event => event.flagReason],
          ],
          flagged,
        ),
      ),
    breakglass.length > 0 &&
      section(
        `Breakglass Access (${breakglass.length})`,
        table(
          [
            ['Time', timeOf],
            ['User', user],
            ['Resource', event => event.resource],
            ['Reason', event => event.reason || '--'],
          ],
          breakglass,
        ),
      ),
    section(
      `Event Log (${events.length} shown of ${total})`,
      table(
        [
          ['Time', timeOf],
          ['User', user],
          ['Action', event => event.action],
          ['Module', event => event.module],
          ['Resource', event => event.resource],
          ['Summary', event => event.summary || '--'],
        ],
        events.slice(0, LISTED),
      ),
    ),
    section(
      'Module Breakdown',
      `<table><thead><tr><th>Module</th><th>Count</th></tr></thead><tbody>${countsOf(events, 'module')
        .map(([module, count]) => `<tr><td>${safe(module)}</td><td>${count}</td></tr>`)
        .join('')}</tbody></table>`,
    ),
    '</body></html>',
  ]
    .filter(Boolean)
    .join('\n');
}

export const auditReportName = (day: string) => `audit-report-${day}.html`;
