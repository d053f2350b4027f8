import type { PrintedPage } from '../../shared/bridgeTypes';
import { fieldsOf } from './arguments';

export const MAX_DOC_PAGES = 200;

/** 150 MiB, the length of a document's page images in Base64. */
export const MAX_DOC_BYTES = 157_286_400;

const IMAGE_MARK = /^data:image\/(?:jpeg|png);base64,/;

/** One to twenty copies; whatever else was asked for is one. */
export function copiesOf(copies: unknown): number {
  return Number.isInteger(copies) && (copies as number) >= 1 && (copies as number) <= 20
    ? (copies as number)
    : 1;
}

/** A label's size in micrometres. */
export function pageSizeOf(size: unknown): { width: number; height: number } | undefined {
  if (size === undefined || size === null) return undefined;
  const { width, height } = fieldsOf(size);
  const valid = (length: unknown): length is number => Number.isFinite(length) && (length as number) > 0;
  // A label printed at another size than its sticker is worse than none.
  if (!valid(width) || !valid(height)) throw new Error('Invalid page size');
  return { width, height };
}

function isImage(src: unknown): src is string {
  if (typeof src !== 'string') return false;
  const mark = IMAGE_MARK.exec(src)?.[0].length;
  return mark !== undefined && src.length > mark && !/[^A-Za-z0-9+/=]/.test(src.slice(mark));
}

/** The pages of a document request, or the sentence that says why they can't be printed. */
export function readPages(pages: unknown): PrintedPage[] | string {
  const list = Array.isArray(pages) ? pages : [];
  if (list.length === 0) return 'Nothing to print';
  if (list.length > MAX_DOC_PAGES) {
    return 'This document has too many pages to print here. Save the PDF and print it.';
  }
  const read: PrintedPage[] = [];
  let size = 0;
  for (const page of list) {
    const { src, landscape } = fieldsOf(page);
    if (!isImage(src)) return 'Invalid page';
    size += src.length;
    read.push({ src, landscape: landscape === true });
  }
  return size > MAX_DOC_BYTES ? 'This document is too large to print here. Save the PDF and print it.' : read;
}

/** One document with an image a page, each on a sheet that lies as the image does. */
export function printDocument(title: unknown, pages: readonly PrintedPage[]): string {
  const name = String(title || 'Document')
    .replace(/[<>&"]/g, '')
    .slice(0, 120);
  const images = pages.map(({ src, landscape }) => `<img${landscape ? ' class="wide"' : ''} src="${src}">`);
  return `<!doctype html><html><head><meta charset="utf-8"><title>${name}</title><style>
@page { size: A4 portrait; margin: 0; }
@page wide { size: A4 landscape; margin: 0; }
body { margin: 0; }
img { display: block; width: 100%; height: auto; break-after: page; }
img:last-child { break-after: auto; }
.wide { page: wide; }
</style></head><body>${images.join('')}</body></html>`;
}
