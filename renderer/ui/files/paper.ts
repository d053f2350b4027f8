import { extentsOf, pageBreaks } from './pageBreaks';

export interface PaperOptions {
  landscape?: boolean;
  /** Around the content, in millimetres; certificates that bring their own frame take 0. */
  margin?: number;
  /** "Page 1 of 3" at the foot; default where there is a margin for it. */
  numbered?: boolean;
}

export interface PaperPage {
  canvas: HTMLCanvasElement;
  /** Millimetres on the paper. */
  width: number;
  height: number;
}

const A4 = { short: 210, long: 297 };
// Sharp on office printers, and a page stays near 300 KB.
const SCALE = 2;
// Browsers give up on canvases over 16,384 pixels; several pages are drawn at once, since each drawing copies the document.
const MOST_PIXELS = 16_000;

export const paperSize = ({ landscape = false }: PaperOptions) => ({
  width: landscape ? A4.long : A4.short,
  height: landscape ? A4.short : A4.long,
});

/** Draws a laid-out element as pages of paper; nothing is cut between them. */
export async function drawPages(element: HTMLElement, options: PaperOptions = {}): Promise<PaperPage[]> {
  const { margin = 12 } = options;
  const paper = paperSize(options);
  const { default: html2canvas } = await import('html2canvas-pro');
  await document.fonts.ready;

  const width = element.scrollWidth;
  const height = Math.ceil(element.getBoundingClientRect().height);
  const perMillimetre = width / (paper.width - 2 * margin);
  const pageHeight = Math.floor((paper.height - 2 * margin) * perMillimetre);
  const { whole, forced } = extentsOf(element);
  const cuts = [0, ...pageBreaks(height, pageHeight, whole, forced), height];

  const pages: PaperPage[] = [];
  let drawn: { canvas: HTMLCanvasElement; from: number; to: number } | undefined;
  for (let page = 0; page + 1 < cuts.length; page++) {
    const [from, to] = [cuts[page]!, cuts[page + 1]!];
    if (!drawn || to > drawn.to) {
      const end = cuts.findLast(cut => (cut - from) * SCALE <= MOST_PIXELS && cut > from) ?? to;
      const canvas = await html2canvas(element, {
        scale: SCALE,
        backgroundColor: '#ffffff',
        y: from,
        height: end - from,
        width,
        logging: false,
        useCORS: true,
      });
      drawn = { canvas, from, to: end };
    }
    const canvas = document.createElement('canvas');
    canvas.width = Math.round(width * SCALE);
    canvas.height = Math.max(1, Math.round((to - from) * SCALE));
    canvas
      .getContext('2d')
      ?.drawImage(
        drawn.canvas,
        0,
        Math.round((from - drawn.from) * SCALE),
        canvas.width,
        canvas.height,
        0,
        0,
        canvas.width,
        canvas.height,
      );
    pages.push({ canvas, width: width / perMillimetre, height: (to - from) / perMillimetre });
  }
  return pages;
}
