import { headingsAt, layoutOf, pageBreaks, type TableHeading } from './pageBreaks';

export interface PaperOptions {
  landscape?: boolean;
  /** Around the content, in millimetres; certificates that bring their own frame take 0. */
  margin?: number;
}

export interface PaperPage {
  canvas: HTMLCanvasElement;
  /** Millimetres on the paper. */
  width: number;
  height: number;
  /** The document brings its own margins, with a frame inside them. */
  framed: boolean;
}

const A4 = { short: 210, long: 297 };
// Sharp on office printers, and a page stays near 300 KB.
const SCALE = 2;
// Browsers give up on canvases over 16,384 pixels; several pages are drawn at once, since each drawing copies the document.
const MOST_PIXELS = 16_000;

/** All that is drawn here is read again, to be cut and to become a file: a graphics card would only hand it to and fro. */
export const drawingOn = (canvas: HTMLCanvasElement): CanvasRenderingContext2D =>
  canvas.getContext('2d', { willReadFrequently: true })!;

/** White like paper: what is left open would be black in a picture without transparency. */
export function whiteCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width);
  canvas.height = Math.max(1, Math.round(height));
  const context = drawingOn(canvas);
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

export const paperSize = ({ landscape = false }: PaperOptions) => ({
  width: landscape ? A4.long : A4.short,
  height: landscape ? A4.short : A4.long,
});

/** What a paper still waits for, such as the address in its head, belongs on it. */
async function whenRead(element: HTMLElement): Promise<void> {
  while (element.isConnected && element.querySelector('[aria-busy="true"]'))
    await new Promise(done => setTimeout(done, 50));
}

/**
 * Draws a laid-out element as pages of paper. Nothing is cut between them; where a table goes on, its column
 * headings stand again, and a frame around everything (`data-sheet-frame`) closes on each page.
 */
export async function drawPages(element: HTMLElement, options: PaperOptions = {}): Promise<PaperPage[]> {
  const { margin = 12 } = options;
  const paper = paperSize(options);
  const { default: html2canvas } = await import('html2canvas-pro');
  await Promise.all([document.fonts.ready, whenRead(element)]);

  const width = element.scrollWidth;
  const height = Math.ceil(element.getBoundingClientRect().height);
  const perMillimetre = width / (paper.width - 2 * margin);
  const pageHeight = Math.floor((paper.height - 2 * margin) * perMillimetre);
  const { whole, forced, headings, edge } = layoutOf(element);
  const ignoreElements = besides(element);
  const repeatedAt = (start: number) => headingsAt(start, headings, pageHeight);
  const heightOf = (repeated: TableHeading[]) =>
    Math.ceil(Math.max(0, ...repeated.map(({ top, bottom }) => bottom - top)));
  const lead = (start: number) => edge + heightOf(repeatedAt(start));
  const cuts = [0, ...pageBreaks(height, pageHeight, whole, forced, { lead, tail: edge }), height];

  const pages: PaperPage[] = [];
  const kept = new Map<TableHeading, HTMLCanvasElement>();
  let top: HTMLCanvasElement | undefined;
  let drawn: { canvas: HTMLCanvasElement; from: number; to: number } | undefined;
  for (let page = 0; page + 1 < cuts.length; page++) {
    const [from, to] = [cuts[page]!, cuts[page + 1]!];
    if (!drawn || to > drawn.to) {
      const end = cuts.findLast(cut => (cut - from) * SCALE <= MOST_PIXELS && cut > from) ?? to;
      const canvas = whiteCanvas(width * SCALE, (end - from) * SCALE);
      await html2canvas(element, {
        canvas,
        ignoreElements,
        scale: SCALE,
        backgroundColor: null,
        y: from,
        height: end - from,
        width,
        logging: false,
        useCORS: true,
      });
      drawn = { canvas, from, to: end };
      // They are needed again when this drawing is long gone.
      for (const heading of headings) {
        if (heading.top < from || heading.bottom > end) continue;
        const size = { width: heading.right - heading.left, height: heading.bottom - heading.top };
        kept.set(heading, cutOut(canvas, { left: heading.left, top: heading.top - from, ...size }));
      }
      if (edge && !top) top = cutOut(canvas, { left: 0, top: 0, width, height: edge });
    }
    const isLast = page + 2 === cuts.length;
    const repeated = page === 0 ? [] : repeatedAt(from);
    const above = page === 0 ? 0 : lead(from);
    const shown = edge && !isLast ? pageHeight : above + to - from;
    const canvas = whiteCanvas(width * SCALE, shown * SCALE);
    const context = drawingOn(canvas);
    context.scale(SCALE, SCALE);
    if (top && !(page === 0 && isLast)) drawFrame(context, top, { width, height: shown, isLast, from, edge });
    context.drawImage(
      drawn.canvas,
      0,
      Math.round((from - drawn.from) * SCALE),
      canvas.width,
      Math.round((to - from) * SCALE),
      0,
      above,
      width,
      to - from,
    );
    for (const heading of repeated) {
      const picture = kept.get(heading);
      if (!picture) continue;
      context.drawImage(picture, heading.left, edge, picture.width / SCALE, picture.height / SCALE);
    }
    pages.push({
      canvas,
      width: width / perMillimetre,
      height: shown / perMillimetre,
      framed: edge > 0,
    });
  }
  return pages;
}

/**
 * What is left out when the document is copied for drawing: the rest of the application would take most of the time. Its
 * styles stay, which the paper may follow, and so does whatever shares a part of the page with the paper.
 */
function besides(element: HTMLElement): (node: Element) => boolean {
  const { body } = element.ownerDocument;
  const own = [...body.children].find(part => part.contains(element)) ?? body;
  const styles = 'style,link';
  return node =>
    !own.contains(node) &&
    body.contains(node) &&
    node !== body &&
    !node.matches(styles) &&
    !node.querySelector(styles);
}

interface Piece {
  left: number;
  top: number;
  width: number;
  height: number;
}

function cutOut(source: HTMLCanvasElement, { left, top, width, height }: Piece): HTMLCanvasElement {
  const canvas = whiteCanvas(width * SCALE, height * SCALE);
  drawingOn(canvas).drawImage(source, -Math.round(left * SCALE), -Math.round(top * SCALE));
  return canvas;
}

/** The sides of a frame along the page, its top where the page goes on, its foot where it will go on. */
function drawFrame(
  context: CanvasRenderingContext2D,
  top: HTMLCanvasElement,
  page: { width: number; height: number; isLast: boolean; from: number; edge: number },
): void {
  const { width, height, isLast, from, edge } = page;
  // The last line of the top lies in the frame's blank inside, between its two sides.
  context.drawImage(top, 0, top.height - 1, top.width, 1, 0, 0, width, height);
  if (from > 0) context.drawImage(top, 0, 0, width, edge);
  if (isLast) return;
  context.save();
  context.translate(0, height);
  context.scale(1, -1);
  context.drawImage(top, 0, 0, width, edge);
  context.restore();
}
