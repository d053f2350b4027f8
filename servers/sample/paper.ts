/*
 * Draws a filled-in form as a PDF that looks scanned, and makes grey pictures to go with it.
 * ScannedForm collects PDF operations page by page while a cursor, y and column, moves down the
 * sheet; toPdf then packs pages, fonts and pictures into one file. Layout is measured from the top
 * edge and turned over when an operation is written, since PDF counts from the bottom. write also
 * returns where its answer lies on the tilted page. toPng and chestXray work without the form.
 */
import { crc32, deflateSync } from 'node:zlib';
import type { PaperBox } from '#areas/patients/services/documentReviewRecord';

/**
 * Page size in PDF points: an A4 sheet. The lengths in the layout use the same unit.
 */
const WIDTH = 595;
const HEIGHT = 842;
const MARGIN = 54;
const GAP = 24;
/** Nobody lays a sheet quite straight on the glass. */
const TILT = 0.006;
/** A typewriter's letters are all as wide as this share of their height. */
const LETTER = 0.6;

/**
 * Red, green and blue from 0 to 1, as the PDF colour operators take them.
 */
const INK = '0.13 0.18 0.42';
const PRINT = '0.2 0.2 0.22';

/** One grey picture, a byte a point. */
export interface GreyPicture {
  width: number;
  height: number;
  points: Uint8Array;
}

export interface Written {
  /** Where it stands, as shares of the page. */
  box: PaperBox;
  page: number;
}

/**
 * Parentheses and backslashes would end or garble a PDF string, so they get a backslash. Codes
 * from 127 up become octal: é is 233 and turns into \351. That form stands for one byte, so the
 * text should keep to Latin-1; the en dash lies beyond it and becomes a hyphen first.
 */
const escaped = (text: string) =>
  [...text.replaceAll('–', '-')]
    .map(letter => {
      const code = letter.charCodeAt(0);
      if ('()\\'.includes(letter)) return `\\${letter}`;
      return code < 127 ? letter : `\\${code.toString(8).padStart(3, '0')}`;
    })
    .join('');

/**
 * Fills lines greedily: at 10 letters, "one two three" gives "one two" and "three". A word longer
 * than the limit is not broken. The result has at least one line, so an empty answer still takes
 * up its row.
 */
function wrapped(text: string, letters: number): string[] {
  const lines = [''];
  for (const word of text.split(' ')) {
    const line = `${lines.at(-1)} ${word}`.trim();
    if (line.length <= letters) lines[lines.length - 1] = line;
    else lines.push(word);
  }
  return lines;
}

/** Where a box lies once the sheet is turned about its middle. */
function tilted(x: number, y: number, width: number, height: number): PaperBox {
  const corners = [
    [x, y],
    [x + width, y],
    [x, y + height],
    [x + width, y + height],
  ].map(([cornerX = 0, cornerY = 0]) => {
    // Turns each corner by the same angle as the matrix in turnPage. The signs of the sines differ
    // from it because y runs downwards here. A corner at the left margin, 243.5 points from the
    // middle, sinks by about 1.5 points.
    const [fromX, fromY] = [cornerX - WIDTH / 2, cornerY - HEIGHT / 2];
    return [
      WIDTH / 2 + fromX * Math.cos(TILT) + fromY * Math.sin(TILT),
      HEIGHT / 2 - fromX * Math.sin(TILT) + fromY * Math.cos(TILT),
    ] as const;
  });
  // A turned rectangle no longer lies straight, so the box is the smallest upright one that holds
  // all four corners.
  const [xs, ys] = [corners.map(each => each[0]), corners.map(each => each[1])];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return {
    x: left / WIDTH,
    y: top / HEIGHT,
    width: (Math.max(...xs) - left) / WIDTH,
    height: (Math.max(...ys) - top) / HEIGHT,
  };
}

/** A form that somebody filled in with a typewriter and put under a scanner. */
export class ScannedForm {
  /**
   * One list of operations for each page. Later ones paint over earlier ones.
   */
  private readonly pages: string[][] = [];
  private readonly pictures: GreyPicture[] = [];
  /**
   * Distance from the top edge to where the next thing begins; column is 0 for the left half and 1
   * when the left half is taken.
   */
  private y = 0;
  private column = 0;

  /**
   * Begins the first page at once, because draw writes to the last page and needs one to exist.
   */
  constructor(private readonly letterhead: string) {
    this.turnPage();
  }

  get pageCount(): number {
    return this.pages.length;
  }

  /**
   * Starts a sheet and puts the cursor back at the top. No other method checks for the bottom
   * edge, so the caller has to turn the page in time.
   */
  turnPage(): void {
    const [cos, sin] = [Math.cos(TILT).toFixed(5), Math.sin(TILT).toFixed(5)];
    const [x, y] = [WIDTH / 2, HEIGHT / 2];
    // The paper and its dark edge come before the matrix and stay straight; everything after it is
    // tilted. The matrix moves the middle of the sheet to the origin, turns, and moves it back. It
    // holds to the end of this page's operations, so each page sets it anew.
    this.pages.push([
      `0.975 0.968 0.945 rg 0 0 ${WIDTH} ${HEIGHT} re f`,
      `0.86 0.85 0.82 rg 0 0 7 ${HEIGHT} re f`,
      `1 0 0 1 ${x} ${y} cm ${cos} ${sin} -${sin} ${cos} 0 0 cm 1 0 0 1 -${x} -${y} cm`,
    ]);
    this.y = MARGIN;
    this.column = 0;
    this.print(MARGIN, this.y, this.letterhead, 'F2', 9, PRINT);
    this.print(WIDTH - MARGIN - 40, this.y, `Page ${this.pages.length}`, 'F1', 8, PRINT);
    this.y += 20;
  }

  title(text: string): void {
    this.print(MARGIN, this.y + 12, text, 'F2', 17, PRINT);
    this.y += 30;
  }

  section(text: string): void {
    this.endRow();
    this.y += 8;
    this.print(MARGIN, this.y + 8, text.toUpperCase(), 'F2', 9, PRINT);
    this.draw(
      `0.55 0.55 0.55 RG 0.8 w ${MARGIN} ${HEIGHT - this.y - 13} m ${WIDTH - MARGIN} ${HEIGHT - this.y - 13} l S`,
    );
    this.y += 22;
  }

  /** A question with its answer below it; two stand side by side unless one is `wide`. */
  write(label: string, value: string, wide = false): Written {
    // Closing a half-filled row also sets the column to 0, so a wide answer starts at the margin.
    if (wide) this.endRow();
    const width = wide ? WIDTH - 2 * MARGIN : (WIDTH - 2 * MARGIN - GAP) / 2;
    const x = MARGIN + this.column * (width + GAP);
    const size = 11;
    // A half column is (487 - 24) / 2 = 231.5 points wide and a letter 11 * 0.6 = 6.6, so 35
    // letters fit; a wide answer takes 73.
    const lines = wrapped(value, Math.floor(width / (size * LETTER)));
    this.print(x, this.y + 6, label, 'F1', 7.5, '0.42 0.42 0.44');
    for (const [index, line] of lines.entries()) {
      const y = this.y + 20 + index * 15;
      this.print(x, y, line, 'F3', size, INK);
      // The dash pattern is set back to solid at the end, or later lines on the page would be
      // dotted too.
      this.draw(
        `0.75 0.75 0.75 RG 0.5 w [1 2] 0 d ${x} ${HEIGHT - y - 3.5} m ${x + width} ${HEIGHT - y - 3.5} l S [] 0 d`,
      );
    }
    // The box fits the typed text, not the column. An empty answer counts as one letter, so its
    // box keeps some width.
    const longest = Math.max(...lines.map(line => line.length), 1) * size * LETTER;
    const box = tilted(x - 3, this.y + 9, longest + 6, lines.length * 15);
    const height = 17 + lines.length * 15;
    // The cursor moves down once the row is full; after a left-hand answer it stays, so that the
    // next one lands beside it.
    if (wide || this.column === 1) {
      this.y += height;
      this.column = 0;
    } else this.column = 1;
    return { box, page: this.pages.length };
  }

  picture(picture: GreyPicture, caption: string): void {
    this.endRow();
    const [width, height] = [220, (220 * picture.height) / picture.width];
    // The name is the number of pictures so far, so this has to come before the push; toPdf names
    // them by the same index. An image fills a unit square that the matrix stretches to 220 points
    // wide, and q and Q keep that stretching from what follows.
    this.draw(
      `q ${width} 0 0 ${height} ${MARGIN} ${HEIGHT - this.y - height - 6} cm /P${this.pictures.length} Do Q`,
    );
    this.pictures.push(picture);
    this.y += height + 20;
    this.print(MARGIN, this.y, caption, 'F1', 8, PRINT);
    this.y += 12;
  }

  /**
   * The cursor is not moved past the signature, so whatever is written next on the page would
   * start at the same height.
   */
  sign(name: string): void {
    this.endRow();
    const y = HEIGHT - this.y - 34;
    this.draw(
      `${INK} RG 1.2 w 380 ${y} m 392 ${y + 30} 398 ${y - 14} 408 ${y + 10} c 416 ${y + 26} 420 ${y - 8} 432 ${y + 6} c 446 ${y + 18} 452 ${y - 4} 492 ${y + 9} c S`,
    );
    this.print(380, this.y + 50, name, 'F1', 8, PRINT);
  }

  private endRow(): void {
    // 32 is the height of an answer of one line, 17 + 15, as write reckons it.
    if (this.column === 1) this.y += 32;
    this.column = 0;
  }

  private draw(operation: string): void {
    this.pages.at(-1)!.push(operation);
  }

  private print(x: number, y: number, text: string, font: string, size: number, color: string): void {
    this.draw(`BT ${color} rg /${font} ${size} Tf ${x} ${HEIGHT - y} Td (${escaped(text)}) Tj ET`);
  }

  /**
   * Reads the collected pages and pictures without changing them, so it can be called more than
   * once.
   */
  toPdf(): Buffer {
    const objects: Buffer[] = [];
    // push returns the new length, which is also the object's number, because PDF objects count
    // from 1. Objects must therefore never be reordered or removed.
    const add = (head: string, stream?: Buffer) => {
      const body = stream
        ? Buffer.concat([
            Buffer.from(`<<${head}/Length ${stream.length}>>\nstream\n`),
            stream,
            Buffer.from('\nendstream'),
          ])
        : Buffer.from(head);
      return objects.push(body);
    };
    // Has to come first, and the page tree second: the numbers 1 and 2 are written out in the
    // trailer, here and in each page.
    add('<</Type/Catalog/Pages 2 0 R>>');
    // Holds the place of the page tree, which can be filled in only when the numbers of all pages
    // are known.
    const pagesAt = add('') - 1;
    // F1 to F3 are the names that print uses. Courier is the one with letters of equal width, on
    // which LETTER relies.
    const fonts = ['Helvetica', 'Helvetica-Bold', 'Courier-Bold'].map((name, index) => {
      const font = `<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/${name}>>`;
      return `/F${index + 1} ${add(font)} 0 R`;
    });
    const pictures = this.pictures.map(({ width, height, points }, index) => {
      const head = `/Type/XObject/Subtype/Image/Width ${width}/Height ${height}/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/FlateDecode`;
      return `/P${index} ${add(head, deflateSync(points))} 0 R`;
    });
    const resources = `<</Font<<${fonts.join('')}>>/XObject<<${pictures.join('')}>>>>`;
    const kids = this.pages.map(page => {
      const content = add('/Filter/FlateDecode', deflateSync(Buffer.from(page.join('\n'), 'latin1')));
      const box = `/MediaBox[0 0 ${WIDTH} ${HEIGHT}]`;
      return `${add(`<</Type/Page/Parent 2 0 R${box}/Resources${resources}/Contents ${content} 0 R>>`)} 0 R`;
    });
    objects[pagesAt] = Buffer.from(`<</Type/Pages/Count ${kids.length}/Kids[${kids.join(' ')}]>>`);

    const parts = [Buffer.from('%PDF-1.5\n')];
    const places: number[] = [];
    let length = parts[0]!.length;
    for (const [index, object] of objects.entries()) {
      // The table at the end needs the byte at which each object begins, so lengths are taken from
      // buffers, not from strings.
      places.push(length);
      const part = Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), object, Buffer.from('\nendobj\n')]);
      parts.push(part);
      length += part.length;
    }
    // An entry must be exactly 20 bytes, including the space before the line break, because
    // readers find entries by multiplying.
    const table = places.map(place => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
    // One more than the objects, for the free entry 0 that opens the table. By now length is the
    // offset of the table itself.
    const count = objects.length + 1;
    const trailer = `trailer\n<</Size ${count}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF`;
    parts.push(Buffer.from(`xref\n0 ${count}\n0000000000 65535 f \n${table}${trailer}`));
    return Buffer.concat(parts);
  }
}

export function toPng({ width, height, points }: GreyPicture): Buffer {
  // The length counts the data alone, while the checksum covers the name as well.
  const chunk = (name: string, data: Buffer) => {
    const named = Buffer.concat([Buffer.from(name), data]);
    const [size, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    size.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(named));
    return Buffer.concat([size, named, sum]);
  };
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  // Eight bits a point, grey without transparency. The three bytes after these stay 0: the
  // standard compression and filtering, not interlaced.
  head.set([8, 0], 8);
  // Each line begins with the number of its filter: none.
  const lines = Buffer.alloc(height * (width + 1));
  // Each row moves one byte further on to leave its filter byte at 0: at 220 points wide, row 1
  // starts at 221 + 1 = 222.
  for (let y = 0; y < height; y++)
    lines.set(points.subarray(y * width, (y + 1) * width), y * (width + 1) + 1);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(lines)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** Something that passes for an X-ray of a chest. */
export function chestXray(): GreyPicture {
  const [width, height] = [220, 250];
  const points = new Uint8Array(width * height);
  // 1 in the middle of an ellipse, falling to 0 at its rim and staying 0 outside. Multiplied and
  // cut off at 1, it gives an even area with a soft edge.
  const inside = (x: number, y: number, middleX: number, middleY: number, wide: number, high: number) =>
    Math.max(0, 1 - ((x - middleX) / wide) ** 2 - ((y - middleY) / high) ** 2);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const body = Math.min(1, 3 * inside(x, y, 110, 150, 108, 160));
      const lungs = Math.min(1, 2.4 * (inside(x, y, 66, 122, 36, 84) + inside(x, y, 154, 122, 36, 84)));
      // A sine down the rows makes the bands, the square of the distance from the middle bends
      // them, and the factor lungs keeps them within the lungs.
      const ribs = Math.max(0, Math.sin((y + ((x - 110) / 14) ** 2) / 4.6)) * lungs * 34;
      const spine = Math.max(0, 1 - Math.abs(x - 110) / 13) * 46;
      const heart = Math.min(1, 2 * inside(x, y, 126, 168, 36, 36)) * 66;
      // Where spine and heart overlap the sum reaches 14 + 138 + 46 + 66 = 264. A byte would wrap
      // that round to 8, a black spot, so it is cut off at 245.
      points[y * width + x] = Math.min(
        245,
        14 + body * 138 - lungs * 96 + ribs + spine * body + heart * body,
      );
    }
  }
  return { width, height, points };
}
