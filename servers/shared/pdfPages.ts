import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type { jsPDF, jsPDFOptions } from 'jspdf';

export type Weight = 'normal' | 'bold';

const FONT = 'DejaVu';
const FILES: readonly [Weight, string][] = [
  ['normal', 'DejaVuSansCondensed.ttf'],
  ['bold', 'DejaVuSansCondensed-Bold.ttf'],
];
let contents: Promise<string[]> | undefined;

const readFonts = () => {
  const { resolve } = createRequire(import.meta.url);
  return Promise.all(FILES.map(([, file]) => readFile(resolve(`dejavu-fonts-ttf/ttf/${file}`), 'base64')));
};

interface FontFacts {
  metadata: { characterToGlyph(code: number): number };
}

/** Pages that print every name as it is written: a PDF's own fonts know neither ʻ nor ā, and no ≥. */
export class PdfPages {
  private constructor(readonly page: jsPDF) {}

  static async open(options: jsPDFOptions): Promise<PdfPages> {
    // Loaded with the first document: it is large, and most runs ask for none.
    const { jsPDF } = await import('jspdf');
    contents ??= readFonts();
    const fonts = await contents;
    const page = new jsPDF({ format: 'a4', compress: true, ...options });
    for (const [index, [weight, file]] of FILES.entries())
      page.addFileToVFS(file, fonts[index]!).addFont(file, FONT, weight);
    return new PdfPages(page);
  }

  /** What the font can't draw stands as a box: left out, another word would stand there. */
  private drawable(text: string): string {
    const { metadata } = this.page.getFont() as unknown as FontFacts;
    return [...text.replaceAll(/\s/g, ' ')]
      .map(sign => (metadata.characterToGlyph(sign.codePointAt(0)!) ? sign : '□'))
      .join('');
  }

  use(size: number, weight: Weight = 'normal'): void {
    this.page.setFont(FONT, weight).setFontSize(size);
  }

  /** The lines of a text in the size and weight in use; old records lack some. */
  linesOf(text: string | undefined, width: number): string[] {
    return (text ?? '')
      .split('\n')
      .flatMap(line => this.page.splitTextToSize(this.drawable(line), width) as string[]);
  }

  write(text: string, x: number, y: number): void {
    this.page.text(this.drawable(text), x, y);
  }

  toBytes(): Uint8Array {
    return new Uint8Array(this.page.output('arraybuffer'));
  }
}
