import { deflateSync } from 'node:zlib';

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

const escaped = (text: string) =>
  [...text.replaceAll(/[–—]/g, '-').replaceAll(/[“”]/g, '"').replaceAll('’', "'")]
    .map(letter => {
      const code = letter.charCodeAt(0);
      if ('()\\'.includes(letter)) return `\\${letter}`;
      if (code < 127) return letter;
      return code < 256 ? `\\${code.toString(8).padStart(3, '0')}` : '?';
    })
    .join('');

/** About as wide as Helvetica is on average; papers need no more. */
const fitting = (width: number, size: number) => Math.max(4, Math.floor(width / (size * 0.52)));

function wrapped(text: string, letters: number): string[] {
  const lines = [''];
  for (const word of text.split(/\s+/)) {
    const line = `${lines.at(-1)} ${word}`.trim();
    if (line.length <= letters || !lines.at(-1)) lines[lines.length - 1] = line;
    else lines.push(word);
  }
  return lines;
}

class Pages {
  readonly pages: string[][] = [];
  constructor(
    readonly width: number,
    readonly height: number,
  ) {}

  draw(operation: string): void {
    this.pages.at(-1)!.push(operation);
  }

  text(x: number, y: number, text: string, { size = 9, bold = false, ink = 0 } = {}): void {
    const place = `${x.toFixed(1)} ${(this.height - y).toFixed(1)}`;
    this.draw(`BT ${ink} g /F${bold ? 2 : 1} ${size} Tf ${place} Td (${escaped(text)}) Tj ET`);
  }

  rule(x: number, y: number, width: number, ink = 0.75): void {
    const at = (this.height - y).toFixed(1);
    this.draw(`${ink} G 0.6 w ${x} ${at} m ${x + width} ${at} l S`);
  }

  toPdf(): Buffer {
    const objects: Buffer[] = [];
    const add = (text: string, stream?: Buffer) =>
      objects.push(
        stream
          ? Buffer.concat([
              Buffer.from(`<<${text}/Length ${stream.length}>>\nstream\n`),
              stream,
              Buffer.from('\nendstream'),
            ])
          : Buffer.from(text),
      );
    add('<</Type/Catalog/Pages 2 0 R>>');
    add('');
    for (const name of ['Helvetica', 'Helvetica-Bold'])
      add(`<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/${name}>>`);
    const box = `/MediaBox[0 0 ${this.width} ${this.height}]/Resources<</Font<</F1 3 0 R/F2 4 0 R>>>>`;
    const kids = this.pages.map(page => {
      const content = add('/Filter/FlateDecode', deflateSync(Buffer.from(page.join('\n'), 'latin1')));
      return `${add(`<</Type/Page/Parent 2 0 R${box}/Contents ${content} 0 R>>`)} 0 R`;
    });
    objects[1] = Buffer.from(`<</Type/Pages/Count ${kids.length}/Kids[${kids.join(' ')}]>>`);
    const parts = [Buffer.from('%PDF-1.5\n')];
    let length = parts[0]!.length;
    const places = objects.map((object, index) => {
      const place = length;
      const part = Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), object, Buffer.from('\nendobj\n')]);
      parts.push(part);
      length += part.length;
      return `${String(place).padStart(10, '0')} 00000 n \n`;
    });
    const count = objects.length + 1;
    const trailer = `trailer\n<</Size ${count}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF`;
    parts.push(Buffer.from(`xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}${trailer}`));
    return Buffer.concat(parts);
  }
}

/** A paper as a facility prints it: its name, a title, tables, lines to sign on. */
export function printedPdf({ from, title, sub = '', landscape, parts, signatures = [] }: Paper): Buffer {
  const out = landscape ? new Pages(LONG, SHORT) : new Pages(SHORT, LONG);
  const width = out.width - 2 * MARGIN;
  let y = 0;
  const turn = () => {
    out.pages.push([]);
    out.text(MARGIN, MARGIN, from, { bold: true });
    out.text(out.width - MARGIN - 36, MARGIN, `Page ${out.pages.length}`, { size: 8, ink: 0.4 });
    out.rule(MARGIN, MARGIN + 6, width);
    y = MARGIN + 28;
  };
  const need = (height: number) => {
    if (y + height > out.height - MARGIN) turn();
  };
  turn();
  out.text(MARGIN, y, title, { size: 16, bold: true });
  y += 16;
  if (sub) out.text(MARGIN, y, sub, { size: 10, ink: 0.35 });
  y += 20;
  for (const part of parts) {
    if (typeof part === 'string') {
      for (const line of wrapped(part, fitting(width, 10))) {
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
        wrapped(cell === null || cell === undefined ? '' : String(cell), fitting(widths[at] ?? width, 9)),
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

/** Labels to cut out, three beside each other. */
export function labelsPdf(labels: readonly Label[]): Buffer {
  const out = new Pages(SHORT, LONG);
  const [across, down] = [3, 8];
  const [width, height] = [(SHORT - 40) / across, (LONG - 40) / down];
  for (const [at, { head, large, lines, isDark }] of labels.entries()) {
    const place = at % (across * down);
    if (place === 0) out.pages.push([]);
    const [x, y] = [20 + (place % across) * width, 20 + Math.floor(place / across) * height];
    const box = `${x + 2} ${LONG - y - height + 2} ${width - 4} ${height - 4} re`;
    out.draw(isDark ? `0 g ${box} f` : `0.7 G 0.5 w ${box} S`);
    const ink = isDark ? 1 : 0;
    out.text(x + 9, y + 17, head, { size: 9, ink });
    out.text(x + 9, y + 38, large, { size: 15, bold: true, ink });
    const small = lines.flatMap(line => wrapped(line, fitting(width - 16, 8)));
    for (const [index, line] of small.slice(0, 4).entries())
      out.text(x + 9, y + 53 + index * 10, line, { size: 8, ink });
  }
  if (labels.length === 0) {
    out.pages.push([]);
    out.text(MARGIN, MARGIN, 'No labels', { size: 12 });
  }
  return out.toPdf();
}
