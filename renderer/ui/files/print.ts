import { desktopBridge } from '#core/bridge/bridge';
import { drawPages, numbersAt, type PaperOptions, type PaperPage, paperSize } from './paper';
import { withHtml } from './pdf';

export interface PrintOptions extends PaperOptions {
  title?: string;
  /** Prints from this page even where the host could. */
  inPage?: boolean;
}

/** Prints what an element shows, on A4, through the system's dialog. */
export async function printElement(element: HTMLElement, options: PrintOptions = {}): Promise<void> {
  const pages = await drawPages(element, options);
  const sheets = pages.map((_, index) => sheetOf(pages, index, options));
  await printSheets(sheets, options);
}

/** Prints a complete, self-contained HTML page that brings its own margins. */
export const printHtml = (html: string, options: PrintOptions = {}): Promise<void> =>
  withHtml(html, options, element => printElement(element, { margin: 0, ...options }));

/** Prints pictures of whole pages, such as those of a PDF. */
export async function printSheets(sheets: readonly string[], options: PrintOptions = {}): Promise<void> {
  const { title = 'Document', landscape, inPage } = options;
  const print = desktopBridge()?.print;
  if (inPage || typeof print?.document !== 'function') return printInFrame(sheets, title, landscape);
  const answer = await print.document({ title, pages: sheets.map(src => ({ src, landscape })) });
  // Systems report a closed dialog as a failure whose words mention it.
  if (!answer.success && !answer.canceled && !/cancel/i.test(answer.error ?? '')) {
    throw new Error(answer.error || 'The document could not be printed.');
  }
}

/** The whole sheet with its margins, since printers are told to add none. */
function sheetOf(pages: readonly PaperPage[], index: number, options: PrintOptions): string {
  const { margin = 12 } = options;
  const page = pages[index]!;
  const foot = numbersAt(options, pages);
  const paper = paperSize(options);
  const scale = page.canvas.width / page.width;
  const sheet = document.createElement('canvas');
  sheet.width = Math.round(paper.width * scale);
  sheet.height = Math.round(paper.height * scale);
  const context = sheet.getContext('2d')!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, sheet.width, sheet.height);
  context.drawImage(page.canvas, margin * scale, margin * scale);
  if (foot !== undefined) {
    context.fillStyle = '#475569';
    context.font = `${Math.round(2.8 * scale)}px sans-serif`;
    context.textAlign = 'center';
    context.fillText(`Page ${index + 1} of ${pages.length}`, sheet.width / 2, (paper.height - foot) * scale);
  }
  return sheet.toDataURL('image/jpeg', 0.92);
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
