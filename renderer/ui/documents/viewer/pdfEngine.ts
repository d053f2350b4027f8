import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { emptySheet, sheetPicture } from './sheets';

GlobalWorkerOptions.workerSrc = workerAddress;

// Fonts, character maps and decoders that many documents expect of whoever shows them: without them text is missing.
const supplements = import.meta.glob<string>(
  [
    '/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '/node_modules/pdfjs-dist/cmaps/*.bcmap',
    '/node_modules/pdfjs-dist/wasm/*.wasm',
  ],
  { eager: true, query: '?url&no-inline', import: 'default' },
);
const addresses = new Map(Object.entries(supplements).map(([path, url]) => [path.split('/').at(-1), url]));

class Supplements {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = addresses.get(filename);
    const answer = address ? await fetch(address) : undefined;
    if (!answer?.ok) throw new Error(`There is no ${filename} for this document.`);
    return new Uint8Array(await answer.arrayBuffer());
  }
}

const options = {
  BinaryDataFactory: Supplements,
  useWorkerFetch: false,
  // The pages' policy forbids it.
  isEvalSupported: false,
  verbosity: 0,
  // Only their presence counts: `Supplements` finds the files.
  cMapUrl: '/',
  standardFontDataUrl: '/',
  wasmUrl: '/',
};

/** Opens a document; `close` also ends what is still under way. */
export function openPdf(bytes: Uint8Array): { document: Promise<PDFDocumentProxy>; close: () => void } {
  // The worker takes the bytes away, so it gets a copy.
  const task = getDocument({ ...options, data: bytes.slice() });
  return { document: task.promise, close: () => void task.destroy() };
}

/** Every page as the picture of a sheet of paper, turned where it lies across the others. */
export async function pdfSheets(bytes: Uint8Array): Promise<{ sheets: string[]; landscape: boolean }> {
  const { document, close } = openPdf(bytes);
  try {
    const pdf = await document;
    const sheets: string[] = [];
    let landscape = false;
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const plain = page.getViewport({ scale: 1 });
      const across = plain.width > plain.height;
      if (number === 1) landscape = across;
      const rotation = page.rotate + (across === landscape ? 0 : 90);
      const { width, height } = page.getViewport({ scale: 1, rotation });
      const sheet = emptySheet(landscape);
      const scale = Math.min(sheet.canvas.width / width, sheet.canvas.height / height);
      const viewport = page.getViewport({ scale, rotation });
      await page.render({ canvas: sheet.canvas, viewport, intent: 'print' }).promise;
      sheets.push(sheetPicture(sheet));
      page.cleanup();
    }
    return { sheets, landscape };
  } finally {
    close();
  }
}
