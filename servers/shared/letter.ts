import { PdfPages, type Weight } from './pdfPages';

export type LetterSection = readonly [heading: string, lines: readonly string[]];

interface LetterOptions {
  /** A picture as a data address, at the top right: a QR code. */
  code?: string;
}

/** Headings and their lines on A4, as the server's letters look. */
export async function letter(
  title: string,
  sections: readonly LetterSection[],
  { code }: LetterOptions = {},
): Promise<Uint8Array> {
  const pages = await PdfPages.open({ unit: 'mm' });
  if (code) pages.page.addImage(code, 'PNG', 168, 12, 26, 26);
  let y = 24;
  const write = (text: string, size: number, weight: Weight) => {
    pages.use(size, weight);
    for (const line of pages.linesOf(text, y < 44 && code ? 140 : 170)) {
      if (y > 275) {
        pages.page.addPage();
        y = 24;
      }
      pages.write(line, 20, y);
      y += size / 2;
    }
  };
  write(title, 16, 'bold');
  for (const [heading, lines] of sections) {
    y += 4;
    write(heading, 12, 'bold');
    for (const line of lines) write(line, 10, 'normal');
  }
  return pages.toBytes();
}
