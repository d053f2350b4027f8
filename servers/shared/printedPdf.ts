import { PdfPages } from './pdfPages';

/** A table of a paper: its columns share the width as these numbers say. */
export interface PrintedTable {
  heading?: string;
  columns: readonly (readonly [title: string, share: number])[];
  rows: readonly (readonly unknown[])[];
  /** Said in place of rows. */
  empty?: string;
}

export interface Paper {
  /** The facility. */
  from: string;
  title: string;
  /** Under the title: the day, the ward. */
  sub?: string;
  landscape?: boolean;
  parts: readonly (PrintedTable | string)[];
  /** Lines to sign on, at the end. */
  signatures?: readonly string[];
}

/** A label for a tray or a shelf: the large line says what matters. */
export interface Label {
  head: string;
  large: string;
  lines: readonly string[];
  /** White on black. */
  isDark?: boolean;
}

const [SHORT, LONG, MARGIN, LINE] = [595, 842, 42, 15] as const;

interface Look {
  size?: number;
  bold?: boolean;
  /** 0 is black, 1 is white. */
  ink?: number;
}

/** The pages of one paper, in points from the top left. */
class Sheets {
  count = 1;
  constructor(
    private readonly pages: PdfPages,
    readonly width: number,
    readonly height: number,
  ) {}

  static async open(width: number, height: number): Promise<Sheets> {
    const orientation = width > height ? 'landscape' : 'portrait';
    return new Sheets(
      await PdfPages.open({ unit: 'pt', format: [width, height], orientation }),
      width,
      height,
    );
  }

  turn(): void {
    this.pages.page.addPage();
    this.count++;
  }

  lines(text: string, width: number, { size = 9, bold = false }: Look = {}): string[] {
    this.pages.use(size, bold ? 'bold' : 'normal');
    return this.pages.linesOf(text, width);
  }

  text(x: number, y: number, text: string, { size = 9, bold = false, ink = 0 }: Look = {}): void {
    this.pages.use(size, bold ? 'bold' : 'normal');
    this.pages.page.setTextColor(ink * 255, ink * 255, ink * 255);
    this.pages.write(text, x, y);
  }

  rule(x: number, y: number, width: number, ink = 0.75): void {
    this.pages.page
      .setDrawColor(ink * 255)
      .setLineWidth(0.6)
      .line(x, y, x + width, y);
  }

  box(x: number, y: number, width: number, height: number, isDark = false): void {
    this.pages.page
      .setDrawColor(178)
      .setFillColor(0, 0, 0)
      .setLineWidth(0.5)
      .rect(x, y, width, height, isDark ? 'F' : 'S');
  }

  toPdf(): Buffer {
    return Buffer.from(this.pages.toBytes());
  }
}

/** A paper as a facility prints it: its name, a title, tables, lines to sign on. */
export async function printedPdf({
  from,
  title,
  sub = '',
  landscape,
  parts,
  signatures = [],
}: Paper): Promise<Buffer> {
  const out = await (landscape ? Sheets.open(LONG, SHORT) : Sheets.open(SHORT, LONG));
  const width = out.width - 2 * MARGIN;
  let y = 0;
  const begin = () => {
    out.text(MARGIN, MARGIN, from, { bold: true });
    out.text(out.width - MARGIN - 36, MARGIN, `Page ${out.count}`, { size: 8, ink: 0.4 });
    out.rule(MARGIN, MARGIN + 6, width);
    y = MARGIN + 28;
  };
  const need = (height: number) => {
    if (y + height <= out.height - MARGIN) return;
    out.turn();
    begin();
  };
  begin();
  out.text(MARGIN, y, title, { size: 16, bold: true });
  y += 16;
  if (sub) out.text(MARGIN, y, sub, { size: 10, ink: 0.35 });
  y += 20;
  for (const part of parts) {
    if (typeof part === 'string') {
      for (const line of out.lines(part, width, { size: 10 })) {
        need(LINE);
        out.text(MARGIN, y, line, { size: 10 });
        y += LINE;
      }
      y += 6;
      continue;
    }
    const total = part.columns.reduce((sum, [, share]) => sum + share, 0);
    const widths = part.columns.map(([, share]) => (width * share) / total);
    const cells = (row: readonly unknown[], bold: boolean) => {
      const lines = row.map((cell, at) =>
        out.lines(cell === null || cell === undefined ? '' : String(cell), (widths[at] ?? width) - 6, {
          bold,
        }),
      );
      const height = Math.max(...lines.map(each => each.length)) * 11 + 5;
      need(height);
      let x = MARGIN;
      for (const [at, cell] of lines.entries()) {
        for (const [index, line] of cell.entries()) out.text(x, y + index * 11, line, { bold });
        x += widths[at] ?? 0;
      }
      y += height;
      out.rule(MARGIN, y - 11, width, bold ? 0.3 : 0.85);
    };
    need(60);
    if (part.heading) {
      out.text(MARGIN, y, part.heading, { size: 11, bold: true });
      y += 16;
    }
    cells(
      part.columns.map(([name]) => name),
      true,
    );
    for (const row of part.rows) cells(row, false);
    if (part.rows.length === 0) cells([part.empty ?? 'None'], false);
    y += 12;
  }
  if (signatures.length > 0) {
    need(60);
    y += 34;
    for (const [at, name] of signatures.entries()) {
      const x = MARGIN + (at * width) / signatures.length;
      out.rule(x, y, width / signatures.length - 20, 0.2);
      out.text(x, y + 12, name, { size: 8, ink: 0.35 });
    }
  }
  return out.toPdf();
}

/** So many fit below the large one of a label. */
const SMALL_LINES = 6;

/** Labels to cut out, three beside each other. */
export async function labelsPdf(labels: readonly Label[]): Promise<Buffer> {
  const out = await Sheets.open(SHORT, LONG);
  const [across, down] = [3, 8];
  const [width, height] = [(SHORT - 40) / across, (LONG - 40) / down];
  for (const [at, { head, large, lines, isDark }] of labels.entries()) {
    const place = at % (across * down);
    if (place === 0 && at > 0) out.turn();
    const [x, y] = [20 + (place % across) * width, 20 + Math.floor(place / across) * height];
    out.box(x + 2, y + 2, width - 4, height - 4, isDark);
    const ink = isDark ? 1 : 0;
    out.text(x + 9, y + 17, head, { size: 9, ink });
    out.text(x + 9, y + 38, large, { size: 15, bold: true, ink });
    const small = lines.flatMap(line => out.lines(line, width - 16, { size: 8 }));
    for (const [index, line] of small.slice(0, SMALL_LINES).entries()) {
      const isCut = index === SMALL_LINES - 1 && small.length > SMALL_LINES;
      out.text(x + 9, y + 50 + index * 9, isCut ? `${line} …` : line, { size: 8, ink });
    }
  }
  if (labels.length === 0) out.text(MARGIN, MARGIN, 'No labels', { size: 12 });
  return out.toPdf();
}
