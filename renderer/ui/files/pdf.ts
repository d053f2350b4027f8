import { desktopBridge } from '#core/bridge/bridge';
import { type PaperOptions, paperSize } from './paper';
import { saveFile } from './saveFile';
import { asJpeg, drawSheetParts, type SheetOptions } from './sheets';

export interface PdfOptions extends SheetOptions {
  title?: string;
}

/** Makes an A4 document of what an element shows. */
export async function pdfOf(element: HTMLElement, options: PdfOptions = {}): Promise<Blob> {
  const { title, landscape } = options;
  const [{ jsPDF }, sheets] = await Promise.all([import('jspdf'), drawSheetParts(element, options)]);
  const pdf = new jsPDF({ format: 'a4', orientation: landscape ? 'landscape' : 'portrait', compress: true });
  if (title) pdf.setProperties({ title });
  sheets.forEach((parts, index) => {
    if (index > 0) pdf.addPage();
    for (const { canvas, left, top, width, height } of parts)
      pdf.addImage(asJpeg(canvas), 'JPEG', left, top, width, height);
  });
  return pdf.output('blob');
}

/** Makes the document and saves it; false when the person closed the dialog. */
export const savePdf = async (name: string, element: HTMLElement, options?: PdfOptions): Promise<boolean> =>
  saveFile({ name, content: await pdfOf(element, options) });

/**
 * Makes a document of a complete, self-contained HTML page. The host draws it with its text as text; without
 * the host, or when that fails, it is drawn here.
 */
export async function pdfOfHtml(html: string, options: PdfOptions = {}): Promise<Blob> {
  const invoice = desktopBridge()?.invoice;
  if (typeof invoice?.htmlToPDF === 'function') {
    const answer = await invoice.htmlToPDF(html).catch(() => undefined);
    if (answer?.success && answer.pdfBuffer) {
      return new Blob([new Uint8Array(answer.pdfBuffer)], { type: 'application/pdf' });
    }
  }
  return withHtml(html, options, element => pdfOf(element, { margin: 0, ...options }));
}

/** Lays a page out beside the visible one for as long as it is needed. Its scripts never run. */
export async function withHtml<Result>(
  html: string,
  options: PaperOptions,
  use: (element: HTMLElement) => Promise<Result>,
): Promise<Result> {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin');
  frame.title = 'Document';
  frame.style.cssText = `position:fixed;left:-10000px;top:0;width:${paperSize(options).width}mm;height:297mm;border:0`;
  const ready = new Promise(resolve => {
    frame.onload = resolve;
  });
  frame.srcdoc = html;
  document.body.append(frame);
  try {
    await ready;
    const body = frame.contentDocument?.body;
    if (!body) throw new Error('The document could not be laid out.');
    return await use(body);
  } finally {
    frame.remove();
  }
}
