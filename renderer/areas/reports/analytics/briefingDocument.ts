/*
 * Turns up to four answers of the server into one HTML page with its own styles, ready to be made
 * into a PDF. `briefingHtml` first works out which answers are missing, the period and the time
 * stamp, then fills four sections through `cells` and `table`, which escape what they are given.
 * Missing figures become placeholders and are named in a note at the top, so a partial failure
 * still yields a page. Nothing is requested or saved here; the same answers and the same `now` are
 * meant to give the same text.
 */
import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import {
  formatBriefingDate,
  formatBriefingMoney,
  formatCount,
  formatWholePercent,
  toFiniteNumber,
} from '../shared/reportFormats';

/** What the briefing is made of; a record is missing where its request failed. */
export interface BriefingAnswers {
  /**
   * Comes first for the active total; its counts of IPD, OPD and emergency are used only where the
   * census has none.
   */
  summary?: Fields;
  census?: Fields;
  /**
   * `total` fills a figure, `buckets` the rows of the table under it.
   */
  revenue?: Fields;
  /**
   * The doctors are read from `doctors`, or from `data` where that is absent.
   */
  caseload?: Fields;
}

/**
 * What stands around the figures: whose report it is, for which time and on what paper.
 */
interface BriefingHead {
  /**
   * May be empty; the page then says "Hospital".
   */
  facility: string;
  /**
   * Counts only together with `to`; with one of them alone the page says "As of" the present day.
   */
  from?: string;
  to?: string;
  /**
   * Defaults to the present time; tests pass a fixed one.
   */
  now?: Date;
  landscape?: boolean;
  /** The server was out of reach, and the device gave what it had. */
  isCopy?: boolean;
}

/**
 * Serves as the list of expected answers as well as their wording: the keys are walked to find
 * what is missing, and their order is the order in the note. The type demands an entry here for
 * each field added to `BriefingAnswers`.
 */
const NAMES: Record<keyof BriefingAnswers, string> = {
  summary: 'the summary',
  census: 'the patient census',
  revenue: 'the revenue',
  caseload: 'the doctors’ caseload',
};

/** "14:07" */
const formatClockOfDay = (moment: Date) =>
  moment.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });

/** Names and notes come from outside: on paper they are text, whatever they hold. */
const escaped = (value: unknown): string =>
  String(value ?? '').replace(
    /[&<>"']/g,
    sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' })[sign]!,
  );

/**
 * A row of boxes with a label over a value. Both are escaped here, so callers pass plain text;
 * text escaped beforehand would show "&amp;amp;" on paper.
 */
const cells = (figures: readonly (readonly [label: string, value: string])[]) =>
  `<div class="cells">${figures
    .map(([label, value]) => `<div><span>${escaped(label)}</span><b>${escaped(value)}</b></div>`)
    .join('')}</div>`;

/**
 * Headings and cells are escaped, and a null cell stays blank. `kind` goes into the class as it
 * stands and selects the alignment in `STYLE`, so it has to be one of the fixed words used there.
 */
const table = (headings: readonly string[], rows: readonly (readonly unknown[])[], kind: string) =>
  `<table class="${kind}"><thead><tr>${headings.map(each => `<th>${escaped(each)}</th>`).join('')}</tr></thead><tbody>${rows
    .map(row => `<tr>${row.map(each => `<td>${escaped(each)}</td>`).join('')}</tr>`)
    .join('')}</tbody></table>`;

/** The census tells each number alone or with its change since yesterday. */
const figure = (value: unknown): unknown =>
  inside(value).count ?? (typeof value === 'object' ? undefined : value);
/**
 * Takes the first value that is there at all. A 0 counts as there: 0 active patients in the
 * summary is not replaced by 9 from the census, as it would be with `||`.
 */
const first = (...values: unknown[]) => values.find(value => value !== undefined && value !== null);
/**
 * For figures where a missing number must not look like 0: no number gives "N/A", while a real 0
 * is still worded by `shown`.
 */
const measured = (value: unknown, shown: (number: number) => string) => {
  const number = toFiniteNumber(value);
  return number === null ? 'N/A' : shown(number);
};

/** Around the text on each sheet, in millimetres. */
export const MARGIN = 12;

/**
 * Travels inside the page, which therefore needs no other stylesheet. The boxes flow into equal
 * columns, so a row of two fills the width just as a row of four does. Amounts stand to the right,
 * and the caseload is centred from its third column on, where the numbers begin.
 */
const STYLE = `
body { margin: 0; }
.eb { max-width: 980px; padding: 0 1px; background: #fff; color: #0f172a; font: 13px/1.45 Inter, Arial, sans-serif; }
.eb header, .eb footer { display: flex; justify-content: space-between; gap: 24px; }
.eb header { padding-bottom: 12px; border-bottom: 2px solid #2563eb; }
.eb footer { margin-top: 28px; padding-top: 8px; border-top: 1px solid #cbd5e1; color: #475569; font-size: 11px; }
.eb h1 { margin: 0 0 4px; font-size: 20px; }
.eb header > div:last-child { text-align: right; white-space: nowrap; }
.eb h2 { margin: 22px 0 8px; font-size: 13px; letter-spacing: .04em; text-transform: uppercase; }
.eb .cells { display: grid; grid-auto-columns: 1fr; grid-auto-flow: column; gap: 8px; }
.eb .cells > div { padding: 10px 12px; border: 1px solid #e2e8f0; border-radius: 6px; }
.eb .cells span { display: block; color: #475569; font-size: 11px; }
.eb .cells b { font-size: 20px; }
.eb table { width: 100%; margin-top: 10px; border-collapse: collapse; }
.eb th { text-align: left; }
.eb th, .eb td { padding: 6px 8px; border-bottom: 1px solid #e2e8f0; }
.eb .money :is(th, td):last-child { text-align: right; }
.eb .caseload :is(th, td):nth-child(n + 3) { text-align: center; }
.eb .missing { margin: 14px 0 0; padding: 8px 12px; border: 1px solid #b45309; color: #92400e; }
`;

/** The executive briefing as a whole page, ready for paper. */
export function briefingHtml(
  answers: BriefingAnswers,
  { facility, from, to, now = timeNow(), landscape, isCopy }: BriefingHead,
): string {
  // Empty records stand in for missing answers, so the reads below give undefined and do not
  // throw.
  const { summary = {}, census = {}, revenue = {}, caseload = {} } = answers;
  // Looks at `answers` and not at the defaults above, which would make each answer seem present.
  // An empty record counts as received.
  const failed = (Object.keys(NAMES) as (keyof BriefingAnswers)[]).filter(name => !answers[name]);
  const name = facility || 'Hospital';
  // A period needs both ends; otherwise the page speaks of the day on which it is made.
  const period =
    from && to
      ? `${formatBriefingDate(from)} — ${formatBriefingDate(to)}`
      : `As of ${formatBriefingDate(now)}`;
  // Made once, so that the header and the footer carry the same minute.
  const stamp = `${formatBriefingDate(now)}, ${formatClockOfDay(now)}`;
  const buckets = listOf<Fields>(revenue.buckets);
  const doctors = listOf<Fields>(caseload.doctors ?? caseload.data);
  // The lower margin is 16 mm, larger than the 12 mm on the other sides. The paper's direction is
  // set here as well as in the options of the PDF, so both have to agree.
  const page = `@page { size: A4 ${landscape ? 'landscape' : 'portrait'}; margin: ${MARGIN}mm ${MARGIN}mm 16mm; }`;
  // Optional parts turn into an empty string: without buckets only the table goes, without doctors
  // the whole fourth section with its heading. The caseload is kept from breaking across sheets,
  // and a doctor's missing counts read 0.
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Executive briefing</title><style>${page}${STYLE}</style></head><body><div class="eb">
<header><div><h1>${escaped(name)} — Executive Briefing Report</h1>Reporting Period: <b>${escaped(period)}</b>&nbsp;|&nbsp;Generated: ${escaped(stamp)}</div><div><b>VELTO EHR</b><br>Digital Health Platform</div></header>
${failed.length > 0 ? `<p class="missing">Could not be loaded, so the figures below say nothing of it: ${escaped(failed.map(each => NAMES[each]).join(', '))}.</p>` : ''}
${isCopy ? '<p class="missing">Without a connection: these are the copies on this device and may be out of date.</p>' : ''}
<h2>1. Patient Census</h2>${cells([
    ['Total Active', formatCount(first(summary.activePatients, figure(census.total)))],
    ['IPD', formatCount(first(figure(census.ipd ?? census.ipdPatients), summary.ipdCount))],
    ['OPD', formatCount(first(figure(census.opd ?? census.opdPatients), summary.opdCount))],
    ['Emergency', formatCount(first(figure(census.ed ?? census.edPatients), summary.edCount))],
  ])}
<h2>2. Operational Metrics</h2>${cells([
    ['Bed Occupancy', formatWholePercent(summary.bedOccupancyPercent)],
    ['Avg ED Wait', measured(summary.avgEdWaitMinutes, wait => `${Math.round(wait)} min`)],
    ['Theatre Utilisation', formatWholePercent(summary.theatreUtilisationPercent)],
    ['Avg Length of Stay', measured(summary.avgLengthOfStayDays, days => `${days.toFixed(1)} days`)],
  ])}
<h2>3. Revenue Summary</h2>${cells([
    ["Today's Revenue", formatBriefingMoney(summary.revenueToday)],
    ['Total (Period)', formatBriefingMoney(revenue.total)],
  ])}${
    buckets.length > 0
      ? table(
          ['Service Line', 'Amount'],
          buckets.map(({ serviceLine, category, amount }) => [
            asText(serviceLine) || asText(category) || 'N/A',
            formatBriefingMoney(amount),
          ]),
          'money',
        )
      : ''
  }
${
  doctors.length > 0
    ? `<section style="break-inside: avoid" data-keep-together><h2>4. Doctor Caseload</h2>${table(
        ['Doctor', 'Specialization', 'Active', 'Primary', 'Consulting'],
        doctors.map(doctor => [
          asText(doctor.name) || 'N/A',
          asText(doctor.specialization) || 'N/A',
          ...[doctor.activePatients, doctor.primaryCount, doctor.consultingCount].map(each => each ?? 0),
        ]),
        'caseload',
      )}</section>`
    : ''
}
<footer><span>Confidential — ${escaped(name)}</span><span>Generated by Velto EHR — ${escaped(stamp)}</span></footer></div></body></html>`;
}
