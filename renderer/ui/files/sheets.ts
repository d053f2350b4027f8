import { drawPages, type PaperOptions, type PaperPage, paperSize } from './paper';

export interface SheetOptions extends PaperOptions {
  /** "Page 1 of 3" at the foot; default where there is room for it. */
  numbered?: boolean;
  /** Before the page number, on every sheet: whose paper it is. */
  foot?: string;
  /** What is counted at the foot, where the paper numbers pages of its own; "Page" by default. */
  sheetWord?: string;
}

/** How far from the foot of the paper its line stands, in millimetres; nothing where it has no place. */
function footAt({ margin = 12, numbered }: SheetOptions, pages: readonly PaperPage[]): number | undefined {
  if (numbered === false) return undefined;
  if (numbered || margin >= 10) return margin / 2;
  return pages.length > 1 && pages[0]?.framed ? 3 : undefined;
}

/** What an element shows as pictures of whole sheets, margins included, since printers are told to add none. */
export async function drawSheets(element: HTMLElement, options: SheetOptions = {}): Promise<string[]> {
  const { margin = 12, sheetWord = 'Page' } = options;
  const paper = paperSize(options);
  const pages = await drawPages(element, options);
  const line = footAt(options, pages);
  // A page made elsewhere says itself whose it is.
  const foot = options.foot || element.querySelector('[data-sheet-frame]')?.getAttribute('data-sheet-frame');
  return pages.map((page, index) => {
    const scale = page.canvas.width / page.width;
    const sheet = document.createElement('canvas');
    sheet.width = Math.round(paper.width * scale);
    sheet.height = Math.round(paper.height * scale);
    const context = sheet.getContext('2d')!;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, sheet.width, sheet.height);
    context.drawImage(page.canvas, margin * scale, margin * scale);
    if (line !== undefined) {
      const number = `${sheetWord} ${index + 1} of ${pages.length}`;
      context.fillStyle = '#475569';
      context.font = `${Math.round(2.8 * scale)}px 'Inter Variable', sans-serif`;
      context.textAlign = 'center';
      const text = foot ? `${foot} · ${number}` : number;
      context.fillText(text, sheet.width / 2, (paper.height - line) * scale, sheet.width * 0.9);
    }
    return sheet.toDataURL('image/jpeg', 0.92);
  });
}
