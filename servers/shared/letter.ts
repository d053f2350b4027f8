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
  // Loaded with the first document: it is large, and most runs ask for none.
  const { jsPDF } = await import('jspdf');
  const page = new jsPDF({ unit: 'mm', format: 'a4' });
  if (code) page.addImage(code, 'PNG', 168, 12, 26, 26);
  let y = 24;
  const write = (text: string, size: number, style: 'normal' | 'bold') => {
    page.setFontSize(size).setFont('helvetica', style);
    for (const line of page.splitTextToSize(text, y < 44 && code ? 140 : 170) as string[]) {
      if (y > 275) {
        page.addPage();
        y = 24;
      }
      page.text(line, 20, y);
      y += size / 2;
    }
  };
  write(title, 16, 'bold');
  for (const [heading, lines] of sections) {
    y += 4;
    write(heading, 12, 'bold');
    for (const line of lines) write(line, 10, 'normal');
  }
  return new Uint8Array(page.output('arraybuffer'));
}
