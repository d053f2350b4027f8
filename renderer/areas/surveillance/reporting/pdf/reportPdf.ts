interface PdfTextLine {
  text: string;
  size: number;
  /** From this line's baseline to the next one's. */
  gap: number;
}
type PlacedLine = PdfTextLine & { y: number };

/** A4 in points; a line stands between the two baselines. */
const PAGE = { width: 595, height: 842, left: 50, first: 792, last: 50 };
const COLUMN = { least: 6, most: 30 };

/** A letter that the file's one font lacks loses its mark, not itself: "Sāmoa" is printed "Samoa". */
const plain = (text: string) =>
  text
    .normalize('NFD')
    .replace(/(?<=[A-Za-z])\p{M}+/gu, '')
    .normalize('NFC')
    .replace(/[‘’‛ʻʼʽʾʿ´′]/g, "'");

/** What that font can print: everything else becomes a space. */
const printable = (text: string) => text.replace(/[^\x20-\x7e]/g, ' ').replace(/[\\()]/g, '\\$&');

const tableRow = (cells: readonly string[], widths: readonly number[]) =>
  cells.map((cell, at) => cell.slice(0, COLUMN.most).padEnd(widths[at] ?? COLUMN.least)).join('  ');

function widthsOf(header: readonly string[], rows: readonly string[][]): number[] {
  const columns = (header.length > 0 ? header : (rows[0] ?? [])).length;
  const widths = new Array<number>(columns).fill(COLUMN.least);
  for (const row of [header, ...rows])
    for (let at = 0; at < columns; at++)
      widths[at] = Math.max(widths[at]!, Math.min(row[at]?.length ?? 0, COLUMN.most));
  return widths;
}

function linesOf(title: string, subtitles: readonly string[], header: readonly string[], rows: string[][]) {
  const widths = widthsOf(header, rows);
  const lines: PdfTextLine[] = subtitles.map(text => ({ text, size: 10, gap: 15 }));
  if (title) lines.unshift({ text: title, size: 16, gap: 26 });
  if (header.length > 0)
    lines.push(
      { text: '', size: 6, gap: 10 },
      { text: tableRow(header, widths), size: 9, gap: 15 },
      { text: widths.map(width => '-'.repeat(width)).join('--'), size: 9, gap: 12 },
    );
  for (const row of rows) lines.push({ text: tableRow(row, widths), size: 9, gap: 13 });
  return lines;
}

function paginate(lines: readonly PdfTextLine[], title: string): PlacedLine[][] {
  const pages: PlacedLine[][] = [];
  let y = Number.NEGATIVE_INFINITY;
  for (const line of lines) {
    if (y - line.gap < PAGE.last) {
      pages.push([]);
      y = PAGE.first;
    }
    pages.at(-1)!.push({ ...line, y });
    y -= line.gap;
  }
  return pages.length > 0 ? pages : [[{ text: title, size: 16, gap: 0, y: PAGE.first }]];
}

function contentOf(page: readonly PlacedLine[]): string {
  const commands = ['BT'];
  page.forEach(({ text, size, y }, at) => {
    if (size !== page[at - 1]?.size) commands.push(`/F1 ${size} Tf`);
    commands.push(`1 0 0 1 ${PAGE.left} ${y} Tm`, `(${printable(text)}) Tj`);
  });
  return [...commands, 'ET'].join('\n');
}

/** The numbered objects of the file: catalogue, page tree, font, then all pages, then what stands on them. */
function objectsOf(pages: readonly PlacedLine[][]): string[] {
  const firstPage = 4;
  const contents = pages.map(contentOf);
  return [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pages.map((_, at) => `${firstPage + at} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.map(
      (_, at) =>
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE.width} ${PAGE.height}] /Resources << /Font << /F1 3 0 R >> >> /Contents ${firstPage + pages.length + at} 0 R >>`,
    ),
    ...contents.map(content => `<< /Length ${content.length} >>\nstream\n${content}\nendstream`),
  ];
}

function fileOf(objects: readonly string[]): string {
  const parts = ['%PDF-1.4\n'];
  let length = parts[0]!.length;
  const places = objects.map((body, at) => {
    const place = length;
    const object = `${at + 1} 0 obj\n${body}\nendobj\n`;
    parts.push(object);
    length += object.length;
    return place;
  });
  const size = objects.length + 1;
  parts.push(
    `xref\n0 ${size}\n0000000000 65535 f \n`,
    ...places.map(place => `${String(place).padStart(10, '0')} 00000 n \n`),
    `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${length}\n%%EOF`,
  );
  return parts.join('');
}

/**
 * A report as a plain PDF of text lines, the same to the byte on every computer: what two people print of one report
 * can be compared.
 */
export function buildReportPdf(
  title = 'Report',
  subtitles: readonly string[] = [],
  header: readonly string[] = [],
  rows: string[][] = [],
): Uint8Array<ArrayBuffer> {
  const cells = rows.map(row => row.map(plain));
  const pages = paginate(linesOf(plain(title), subtitles.map(plain), header.map(plain), cells), title);
  return new TextEncoder().encode(fileOf(objectsOf(pages)));
}

/** "Weekly NCD Summary (Q1)" is saved as "weekly-ncd-summary-q1.pdf". */
export function pdfFileName(name: string): string {
  const words = plain(name || 'surveillance-report')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '');
  return `${words.toLowerCase() || 'report'}.pdf`;
}
