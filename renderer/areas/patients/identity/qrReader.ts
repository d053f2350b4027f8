type Decode = typeof import('jsqr')['default'];

/** The decoder weighs as much as a screen, so it is loaded when the first code is read. */
export const loadQrDecoder = (): Promise<Decode> => import('jsqr').then(module => module.default);

export interface Surface {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

/** A canvas whose pixels are read again and again. */
export function readableSurface(): Surface {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This device cannot read pictures.');
  return { canvas, context };
}

/** The text of the code in a drawn picture, if there is one. */
export function readQr(decode: Decode, { canvas, context }: Surface): string | undefined {
  const { width, height } = canvas;
  if (width === 0 || height === 0) return undefined;
  const pixels = context.getImageData(0, 0, width, height);
  return decode(pixels.data, width, height)?.data || undefined;
}

async function drawPicture(file: Blob, surface: Surface): Promise<void> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error('Failed to load image');
  });
  surface.canvas.width = picture.width;
  surface.canvas.height = picture.height;
  surface.context.drawImage(picture, 0, 0);
  picture.close();
}

async function drawFirstPage(file: Blob, { canvas }: Surface): Promise<void> {
  const { openPdf } = await import('#ui/documents/viewer/pdfEngine');
  const { document, close } = openPdf(new Uint8Array(await file.arrayBuffer()));
  try {
    const page = await (await document).getPage(1);
    const viewport = page.getViewport({ scale: 2 });
    canvas.width = Math.ceil(viewport.width);
    canvas.height = Math.ceil(viewport.height);
    await page.render({ canvas, viewport }).promise;
  } finally {
    close();
  }
}

/** The text of the QR code in a picture, or on the first page of a PDF. */
export async function readQrFile(file: File): Promise<string | undefined> {
  const surface = readableSurface();
  const isPdf = file.type === 'application/pdf' || /\.pdf$/i.test(file.name);
  if (isPdf) await drawFirstPage(file, surface);
  else if (file.type.startsWith('image/')) await drawPicture(file, surface);
  else return undefined;
  return readQr(await loadQrDecoder(), surface);
}
