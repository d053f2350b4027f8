import { drawingOn, drawPages, type PaperOptions, type PaperPage, paperSize, whiteCanvas } from './paper';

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

/** A picture on a sheet and its place, in millimetres. */
interface SheetPart {
  canvas: HTMLCanvasElement;
  left: number;
  top: number;
  width: number;
  height: number;
}

const FOOT = { above: 4, height: 6 };

/** What stands on each sheet: many are blank for the most part, and a file need not hold that. */
export async function drawSheetParts(
  element: HTMLElement,
  options: SheetOptions = {},
): Promise<SheetPart[][]> {
  const { margin = 12, sheetWord = 'Page' } = options;
  const paper = paperSize(options);
  const pages = await drawPages(element, options);
  const line = footAt(options, pages);
  // A page made elsewhere says itself whose it is.
  const foot = options.foot || element.querySelector('[data-sheet-frame]')?.getAttribute('data-sheet-frame');
  return pages.map(({ canvas, width, height }, index) => {
    const content = { canvas, left: margin, top: margin, width, height };
    if (line === undefined) return [content];
    const number = `${sheetWord} ${index + 1} of ${pages.length}`;
    const place = { left: 0, top: paper.height - line - FOOT.above, width: paper.width, height: FOOT.height };
    const text = footLine(foot ? `${foot} · ${number}` : number, paper.width, canvas.width / width);
    return [content, { canvas: text, ...place }];
  });
}

function footLine(text: string, width: number, scale: number): HTMLCanvasElement {
  const canvas = whiteCanvas(width * scale, FOOT.height * scale);
  const context = drawingOn(canvas);
  context.fillStyle = '#475569';
  context.font = `${Math.round(2.8 * scale)}px 'Inter Variable', sans-serif`;
  context.textAlign = 'center';
  context.fillText(text, canvas.width / 2, FOOT.above * scale, canvas.width * 0.9);
  return canvas;
}

export const asJpeg = (canvas: HTMLCanvasElement): string => canvas.toDataURL('image/jpeg', 0.92);

/** What an element shows as pictures of whole sheets, margins included, since printers are told to add none. */
export async function drawSheets(element: HTMLElement, options: SheetOptions = {}): Promise<string[]> {
  const paper = paperSize(options);
  const sheets = await drawSheetParts(element, options);
  return sheets.map(parts => {
    const scale = parts[0]!.canvas.width / parts[0]!.width;
    const sheet = whiteCanvas(paper.width * scale, paper.height * scale);
    const context = drawingOn(sheet);
    for (const { canvas, left, top } of parts)
      context.drawImage(canvas, Math.round(left * scale), Math.round(top * scale));
    return asJpeg(sheet);
  });
}
