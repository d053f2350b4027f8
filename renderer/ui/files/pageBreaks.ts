/** The vertical extent of something that must not be cut, in pixels from the top of the document. */
export interface Extent {
  top: number;
  bottom: number;
}

/** What pages after the first have besides their part of the document. */
export interface Repeated {
  /** The height above the content of a page that begins there: column headings, the edge of a frame. */
  lead: (start: number) => number;
  /** The height below the content of every page but the last. */
  tail: number;
}

const NOTHING: Repeated = { lead: () => 0, tail: 0 };

/**
 * Where a document is cut into pages: each cut lies as low as the page allows without passing through a line
 * of text, a table row or a picture. What is higher than a page is cut, for want of another way.
 */
export function pageBreaks(
  height: number,
  pageHeight: number,
  whole: readonly Extent[],
  forced: readonly number[] = [],
  { lead, tail }: Repeated = NOTHING,
): number[] {
  const sorted = whole
    .filter(extent => extent.bottom - extent.top <= pageHeight && extent.bottom > extent.top)
    .sort((a, b) => b.top - a.top);
  const breaks: number[] = [];
  let start = 0;
  while (height - start > 0.5) {
    const room = pageHeight - (start > 0 ? lead(start) : 0);
    const limit = start + room - tail;
    const wanted = forced.find(at => at > start + 0.5 && at <= limit);
    let cut = wanted ?? limit;
    // A sheet in millimetres is a fraction of a pixel more or less than its page.
    if (wanted === undefined && start + room >= height - 1.5) break;
    if (wanted === undefined) {
      // Downwards by their tops: a cut moved up may now pass through something that begins higher.
      for (const extent of sorted) if (extent.top < cut && extent.bottom > cut) cut = extent.top;
      if (cut <= start + 0.5) cut = limit;
    }
    breaks.push(cut);
    start = cut;
  }
  return breaks.filter(cut => cut < height - 1.5);
}

const PICTURES = 'img,svg,canvas,tr,input,textarea,[data-keep-together]';

export interface TableHeading extends Extent {
  left: number;
  right: number;
  /** Where its table ends. */
  end: number;
}

export interface SheetLayout {
  /** What must stay whole. */
  whole: Extent[];
  /** The breaks that the document asks for (`data-page-break`). */
  forced: number[];
  /** Column headings, which stand again where their table goes on. */
  headings: TableHeading[];
  /** From the top to the inside of the frame around everything (`data-sheet-frame`), where there is one. */
  edge: number;
}

/** Measures a laid-out element for cutting it into pages. */
export function layoutOf(element: HTMLElement): SheetLayout {
  const origin = element.getBoundingClientRect();
  const relative = ({ top, bottom }: Extent): Extent => ({
    top: top - origin.top,
    bottom: bottom - origin.top,
  });
  const whole: Extent[] = [];
  for (const picture of element.querySelectorAll(PICTURES))
    whole.push(relative(picture.getBoundingClientRect()));
  for (const heading of element.querySelectorAll('h1,h2,h3,h4,h5,h6,thead')) {
    const extent = relative(heading.getBoundingClientRect());
    // A heading alone at the foot of a page is as good as cut off: keep two lines with it.
    whole.push({ top: extent.top, bottom: extent.bottom + 48 });
  }
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  while (texts.nextNode()) {
    // A watermark lies behind everything and keeps nothing together.
    if (texts.currentNode.parentElement?.closest('[aria-hidden="true"]')) continue;
    range.selectNodeContents(texts.currentNode);
    for (const line of range.getClientRects()) whole.push(relative(line));
  }
  const forced = [...element.querySelectorAll('[data-page-break]')].map(
    at => at.getBoundingClientRect().top - origin.top,
  );
  const headings = [...element.querySelectorAll('thead')].flatMap((head): TableHeading[] => {
    const table = head.closest('table');
    if (!table || table.parentElement?.closest('table')) return [];
    const { left, right } = head.getBoundingClientRect();
    const end = relative(table.getBoundingClientRect()).bottom;
    const sides = { left: left - origin.left, right: right - origin.left };
    return [{ ...relative(head.getBoundingClientRect()), ...sides, end }];
  });
  return { whole, forced: forced.sort((a, b) => a - b), headings, edge: edgeOf(element) };
}

function edgeOf(element: HTMLElement): number {
  const frame = element.querySelector('[data-sheet-frame]');
  if (!frame) return 0;
  const { borderTopWidth, paddingTop } = getComputedStyle(frame);
  const outside = frame.getBoundingClientRect().top - element.getBoundingClientRect().top;
  return Math.round(outside + Number.parseFloat(borderTopWidth) + Number.parseFloat(paddingTop));
}

/** The headings to draw again above a page that begins there; one that fills half a page stays where it is. */
export const headingsAt = (start: number, headings: readonly TableHeading[], pageHeight: number) =>
  headings.filter(
    ({ top, bottom, end }) => bottom <= start + 0.5 && end > start + 0.5 && bottom - top < pageHeight / 2,
  );
