/** The vertical extent of something that must not be cut, in pixels from the top of the document. */
export interface Extent {
  top: number;
  bottom: number;
}

/**
 * Where a document is cut into pages: each cut lies as low as the page allows without passing through a line
 * of text, a table row or a picture. What is higher than a page is cut, for want of another way.
 */
export function pageBreaks(
  height: number,
  pageHeight: number,
  whole: readonly Extent[],
  forced: readonly number[] = [],
): number[] {
  const sorted = whole
    .filter(extent => extent.bottom - extent.top <= pageHeight && extent.bottom > extent.top)
    .sort((a, b) => b.top - a.top);
  const breaks: number[] = [];
  let start = 0;
  while (height - start > 0.5) {
    const limit = start + pageHeight;
    const wanted = forced.find(at => at > start + 0.5 && at <= limit);
    let cut = wanted ?? limit;
    if (wanted === undefined && limit >= height) break;
    if (wanted === undefined) {
      // Downwards by their tops: a cut moved up may now pass through something that begins higher.
      for (const extent of sorted) if (extent.top < cut && extent.bottom > cut) cut = extent.top;
      if (cut <= start + 0.5) cut = limit;
    }
    breaks.push(cut);
    start = cut;
  }
  return breaks.filter(cut => cut < height - 0.5);
}

const PICTURES = 'img,svg,canvas,tr,input,textarea,[data-keep-together]';

/** What must stay whole in a laid-out element, and the breaks that it asks for (`data-page-break`). */
export function extentsOf(element: HTMLElement): { whole: Extent[]; forced: number[] } {
  const origin = element.getBoundingClientRect().top;
  const relative = ({ top, bottom }: Extent): Extent => ({ top: top - origin, bottom: bottom - origin });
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
    range.selectNodeContents(texts.currentNode);
    for (const line of range.getClientRects()) whole.push(relative(line));
  }
  const forced = [...element.querySelectorAll('[data-page-break]')].map(
    at => at.getBoundingClientRect().top - origin,
  );
  return { whole, forced: forced.sort((a, b) => a - b) };
}
