import { desktopBridge } from '#core/bridge/bridge';
import { withHtml } from './pdf';
import { drawSheets, type SheetOptions } from './sheets';

export interface PrintOptions extends SheetOptions {
  title?: string;
  /** Prints from this page even where the host could. */
  inPage?: boolean;
}

/** Prints what an element shows, on A4, through the system's dialog; false when the person closed it. */
export const printElement = async (element: HTMLElement, options: PrintOptions = {}): Promise<boolean> =>
  printSheets(await drawSheets(element, options), options);

/** Prints a complete, self-contained HTML page that brings its own margins. */
export const printHtml = (html: string, options: PrintOptions = {}): Promise<boolean> =>
  withHtml(html, options, element => printElement(element, { margin: 0, ...options }));

/** Prints pictures of whole pages, such as those of a PDF. Without the host nobody learns whether they were printed. */
export async function printSheets(sheets: readonly string[], options: PrintOptions = {}): Promise<boolean> {
  const { title = 'Document', landscape, inPage } = options;
  const print = desktopBridge()?.print;
  if (inPage || typeof print?.document !== 'function') {
    await printInFrame(sheets, title, landscape);
    return true;
  }
  const answer = await print.document({ title, pages: sheets.map(src => ({ src, landscape })) });
  // Systems report a closed dialog as a failure whose words mention it.
  if (answer.canceled || (!answer.success && /cancel/i.test(answer.error ?? ''))) return false;
  if (!answer.success) throw new Error(answer.error || 'The document could not be printed.');
  return true;
}

async function printInFrame(sheets: readonly string[], title: string, landscape = false): Promise<void> {
  const frame = document.createElement('iframe');
  frame.title = title;
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0;visibility:hidden';
  document.body.append(frame);
  const inner = frame.contentDocument;
  const view = frame.contentWindow;
  if (!inner || !view) throw new Error('The document could not be printed.');
  inner.title = title;
  const style = inner.createElement('style');
  style.textContent = `@page{size:A4 ${landscape ? 'landscape' : 'portrait'};margin:0}
    body{margin:0}img{display:block;width:100%;break-after:page}img:last-child{break-after:auto}`;
  inner.head.append(style);
  const pictures = sheets.map(src => {
    const picture = inner.createElement('img');
    picture.src = src;
    inner.body.append(picture);
    return picture.decode();
  });
  await Promise.all(pictures);
  view.addEventListener('afterprint', () => frame.remove(), { once: true });
  view.focus();
  view.print();
}
