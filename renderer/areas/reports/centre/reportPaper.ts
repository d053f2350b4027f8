/*
 * Writes the HTML from which reports and national forms are drawn as PDF. A report is cut into
 * pages by a fixed number of rows, each page a section with its own heading, table and footer. A
 * form brings its own pages, whose figures and lists become tables that are cut and then packed
 * onto sheets. Both end in the same document, where every section after the first starts a new
 * sheet. Texts are escaped where they are put into the markup, so they have to arrive here
 * unescaped.
 */
import { type Fields, isRecord } from '#core/kit/answers';
import { escapePrintText as escaped } from '#ui/print/printParts';
import type { ReportColumn, ReportRange } from '../services/reportCatalogue';
import { humanizeFieldKey } from '../shared/reportRows';
import { displayValue, exportValue, recordCount } from './reportValues';

/**
 * Six columns still stand upright; the seventh turns the page.
 */
const WIDE = 6;

/** So many rows fit below the heading of the first page and of the later ones. */
const FIT = { portrait: { first: 31, later: 34 }, landscape: { first: 19, later: 22 } };

export const isWide = (columns: readonly unknown[]): boolean => columns.length > WIDE;

/** The rows of each page; a report without any has one empty page. */
export function pagesOfRows<Row>(rows: readonly Row[], wide: boolean): readonly Row[][] {
  const { first, later } = wide ? FIT.landscape : FIT.portrait;
  // The first page is made whether or not there are rows, which is how an empty report still gets
  // its headings.
  const pages = [rows.slice(0, first)];
  // Upright, 70 rows give pages of 31, 34 and 5.
  for (let from = first; from < rows.length; from += later) pages.push(rows.slice(from, from + later));
  return pages;
}

/** "01/03/2026 – 31/03/2026" */
function periodText({ startDate, endDate }: ReportRange): string {
  // Without a start there is no period at all, even if an end is given, and the papers leave out
  // their line for it.
  if (!startDate) return '';
  return `${displayValue(startDate, 'date')} – ${endDate ? displayValue(endDate, 'date') : 'now'}`;
}

interface PaperTable {
  headings: readonly string[];
  rows: readonly (readonly string[])[];
  /** Which columns hold numbers, and stand right. */
  numeric?: readonly boolean[];
}

function table({ headings, rows, numeric = [] }: PaperTable): string {
  // A column is numeric by its position, and its heading is aligned with its cells. The text is
  // escaped here, so callers must not do it before.
  const line = (tag: 'th' | 'td') => (texts: readonly string[]) =>
    `<tr>${texts.map((text, at) => `<${tag}${numeric[at] ? ' class="n"' : ''}>${escaped(text)}</${tag}>`).join('')}</tr>`;
  return `<table><thead>${line('th')(headings)}</thead><tbody>${rows.map(line('td')).join('')}</tbody></table>`;
}

/**
 * Rows are not split between sheets, and a table that runs over repeats its headings on the next
 * one.
 */
const STYLE = `
  body { margin: 0; color: #0f172a; font: 10px/1.35 Inter, 'Segoe UI', sans-serif; }
  section + section { break-before: page; }
  h1 { margin: 0; font-size: 16px; } h2 { margin: 2px 0; font-size: 13px; } h3 { margin: 8px 0 4px; font-size: 11px; } p { margin: 2px 0 8px; color: #475569; }
  table { width: 100%; border-collapse: collapse; } thead { display: table-header-group; }
  th, td { padding: 3px 6px; border-bottom: 1px solid #e2e8f0; text-align: left; vertical-align: top; overflow-wrap: anywhere; }
  th { background: #f1f5f9; font-weight: 600; } th.n, td.n { text-align: right; } tr { break-inside: avoid; }
  footer { margin-top: 6px; color: #475569; text-align: right; }`;

/** A whole document: the host draws it with its text as text. */
const documentOf = (title: string, blocks: readonly string[], wide = false) =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${escaped(title)}</title><style>
  @page { size: A4 ${wide ? 'landscape' : 'portrait'}; margin: 10mm; }${STYLE}</style></head><body>${blocks
    .map((block, at) => `<section${at > 0 ? ' data-page-break' : ''}>${block}</section>`)
    .join('')}</body></html>`;

export interface PaperReport {
  title: string;
  columns: readonly ReportColumn[];
  rows: readonly Fields[];
  dateRange: ReportRange;
  facility: string;
}

/** All loaded rows, in the order in which they came. */
export function reportPaper({ title, columns, rows, dateRange, facility }: PaperReport): string {
  const wide = isWide(columns);
  const pages = pagesOfRows(rows, wide);
  const period = periodText(dateRange);
  const headings = columns.map(({ label }) => label);
  const numeric = columns.map(({ type }) => type === 'number' || type === 'currency');
  // The number of records shares the line of the period and goes away with it.
  const head = `<h1>${escaped(facility)}</h1><h2>${escaped(title)}</h2>${
    period ? `<p>Period: ${escaped(period)} · ${recordCount(rows.length)}</p>` : ''
  }`;
  const blocks = pages.map((own, at) => {
    // Later pages carry one line in place of the headings, which leaves room for the three more
    // rows that FIT allows them.
    const later = `<p><b>${escaped(facility)}</b> — ${escaped(title)}${period ? ` · ${escaped(period)}` : ''} · Page ${at + 1}/${pages.length}</p>`;
    const lines = own.map(row => columns.map(({ key, type }) => exportValue(row[key], type)));
    return `${at === 0 ? head : later}${table({ headings, rows: lines, numeric })}<footer>Page ${at + 1} of ${pages.length}</footer>`;
  });
  return documentOf(title, blocks, wide);
}

const ROWS_OF_FORM = 30;
/** What a further list on a sheet takes besides its rows. */
const HEADING_ROWS = 3;

/** Headings that a form brings stand as they are, names of fields in words. */
export const fieldTitle = (name: string): string => (/^[a-z]\S*$/.test(name) ? humanizeFieldKey(name) : name);

/** What one page of a national form holds: its figures, and each of its lists under its name. */
function formTables(page: unknown): (PaperTable & { name?: string })[] {
  if (Array.isArray(page)) {
    // The first entry decides: if it is no record, the list gives no table.
    if (!isRecord(page[0])) return [];
    // The columns are the fields of the first row; a later row that lacks one is still given a
    // cell for it.
    const names = Object.keys(page[0]);
    const rows = page.filter(isRecord).map(row => names.map(name => exportValue(row[name])));
    return [{ headings: names.map(fieldTitle), rows }];
  }
  if (!isRecord(page)) return [];
  const fields = Object.entries(page);
  const isList = ([, value]: [string, unknown]) => Array.isArray(value) && isRecord(value[0]);
  // Whatever is not a list of records becomes a line of name and value, in the order of the page.
  const figures = fields
    .filter(field => !isList(field))
    .map(([name, value]) => [fieldTitle(name), exportValue(value)]);
  return [
    ...(figures.length > 0 ? [{ headings: ['Indicator', 'Value'], rows: figures }] : []),
    ...fields.filter(isList).flatMap(([name, value]) => formTables(value).map(each => ({ ...each, name }))),
  ];
}

interface PaperForm {
  title: string;
  pageLabels?: readonly string[];
  pages: readonly unknown[];
  dateRange: ReportRange;
  facility: string;
}

export function governmentFormPaper({ title, pageLabels, pages, dateRange, facility }: PaperForm): string {
  const period = periodText(dateRange);
  // Each table is first cut into parts of at most 30 rows, so 65 rows become 30, 30 and 5, each
  // with the headings and the name of its list. A table without rows gives no part.
  const blocks = pages.flatMap((page, at) => {
    const label = pageLabels?.[at] ?? `Page ${at + 1}`;
    const parts = formTables(page).flatMap(({ rows, ...more }) =>
      Array.from({ length: Math.ceil(rows.length / ROWS_OF_FORM) }, (_, part) => ({
        ...more,
        rows: rows.slice(part * ROWS_OF_FORM, (part + 1) * ROWS_OF_FORM),
      })),
    );
    // Short lists share a sheet.
    const sheets: (typeof parts)[] = [];
    // Starts at nothing, so the first part opens a sheet.
    let room = 0;
    for (const part of parts) {
      // Parts keep their order, and no earlier sheet is filled up afterwards. After a part of 10
      // rows there is room for 30 − 13 = 17, so one of 12 joins it and leaves 2, and one of 3 then
      // opens a new sheet. A full part leaves less than nothing, and whatever follows moves on.
      if (part.rows.length > room) {
        sheets.push([]);
        room = ROWS_OF_FORM;
      }
      sheets.at(-1)?.push(part);
      // The heading is charged after a part is placed, so that a full part of 30 still fits an
      // empty sheet.
      room -= part.rows.length + HEADING_ROWS;
    }
    const bodies = sheets.map(own =>
      own.map(({ name, ...part }) => `${name ? `<h3>${escaped(name)}</h3>` : ''}${table(part)}`).join(''),
    );
    // A page without tables still gets its sheet, so a reader sees that it was not forgotten.
    // Further sheets of the same page repeat its label as continued.
    return (bodies.length > 0 ? bodies : ['<p>No data for this page</p>']).map((body, part) => {
      const head = `<h1>${escaped(facility)} — ${escaped(title)}</h1><h2>${escaped(label)}${part > 0 ? ' (continued)' : ''}</h2>`;
      return `${head}${period ? `<p>Period: ${escaped(period)}</p>` : ''}${body}`;
    });
  });
  return documentOf(title, blocks);
}
