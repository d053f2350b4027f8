import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, dateOnly, MONTHS, parseMoment } from '#core/kit/dates';

/** Stands for every value that is absent. */
export const BLANK = '--';

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A value as text of the page: whatever it holds, it stays text. */
export const escapePrintText = (value: unknown): string =>
  value === null || value === undefined ? BLANK : asText(value).replace(/[&<>"]/g, sign => ESCAPES[sign]!);

/** "March 5, 2024"; what is no date is printed as it came. */
export function formatPrintDate(value: unknown): string {
  if (value === null || value === undefined || value === '') return BLANK;
  // Births and doses are calendar dates, though they are sent as midnight UTC.
  const date = parseMoment(dateOnly(value as DateValue) || (value as DateValue));
  return date ? `${MONTHS[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}` : asText(value);
}

export const printFieldRow = (label: string, value: unknown): string =>
  `<div class="row"><span>${label}</span><b>${escapePrintText(firstOf(value))}</b></div>`;

export const rowIfGiven = (label: string, value: unknown): string =>
  firstOf(value) === undefined ? '' : printFieldRow(label, value);

export const facilityOf = (content: Fields): unknown =>
  firstOf(isRecord(content.facility) ? content.facility.name : content.facility) ?? BLANK;

export const personName = (person: Fields): string =>
  asText(person.name) || [person.firstName, person.lastName].map(asText).join(' ').trim();

export const section = (title: string, body: string): string => `<section><h2>${title}</h2>${body}</section>`;

export const twoColumns = (left: string, right: string): string =>
  `<div class="columns"><div>${left}</div><div>${right}</div></div>`;

export const signatures = (...captions: string[]): string =>
  `<div class="signatures">${captions.map(caption => `<div>${caption}</div>`).join('')}</div>`;

const STYLE = `
@page{size:A4;margin:0}
*{box-sizing:border-box}
body{margin:0;background:#fff;color:#1e293b;font:11pt/1.45 Georgia,'Times New Roman',serif}
.cert-page{width:210mm;min-height:297mm;padding:8mm;background:#fff}
.frame{position:relative;min-height:281mm;padding:9mm 10mm;border:5px double #334155}
header{padding-bottom:5mm;border-bottom:1px solid #94a3b8;text-align:center}
header p{margin:1mm 0 0}
h1{margin:2mm 0 0;font-size:19pt;font-weight:600;letter-spacing:.14em;text-transform:uppercase}
h2{margin:7mm 0 2.5mm;padding-bottom:1mm;border-bottom:1px solid #cbd5e1;font-size:10.5pt;letter-spacing:.08em;text-transform:uppercase}
.columns{display:grid;grid-template-columns:1fr 1fr;gap:0 10mm}
.row{display:grid;grid-template-columns:2fr 3fr;gap:3mm;padding:1mm 0}
.row span{color:#475569;white-space:nowrap}
table{width:100%;border-collapse:collapse;font-size:9.5pt}
th,td{padding:1.6mm 2mm;border:1px solid #cbd5e1;text-align:left}
th{background:#f1f5f9;font-weight:600}
.role{display:inline-block;margin-left:1mm;padding:0 1.6mm;border-radius:3mm;font-size:8pt}
.notes{min-height:20mm;padding:2.5mm;border:1px dashed #94a3b8;color:#475569;white-space:pre-line}
.signatures{display:flex;gap:12mm;margin-top:16mm}
.signatures div{flex:1;padding-top:1.5mm;border-top:1px solid #475569;color:#475569;font-size:9pt;text-align:center}
footer{margin-top:10mm;padding-top:2mm;border-top:1px solid #e2e8f0;color:#64748b;font-size:8.5pt;text-align:center}
`;

/** One complete page that fetches nothing and runs nothing. */
export const printPage = (body: string): string =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><style>${STYLE}</style></head>` +
  `<body><div class="cert-page"><div class="frame">${body}</div></div></body></html>`;
