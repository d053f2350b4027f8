// A4 at 200 dots an inch: sharp on office printers, and two hundred pages stay below the host's limit.
const WIDTH = 1654;
const HEIGHT = 2339;
const PER_MILLIMETRE = WIDTH / 210;
const PER_CSS_PIXEL = 200 / 96;

export interface Sheet {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

export function emptySheet(landscape = false): Sheet {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = landscape ? [HEIGHT, WIDTH] : [WIDTH, HEIGHT];
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return { canvas, context };
}

export const sheetPicture = ({ canvas }: Sheet): string => canvas.toDataURL('image/jpeg', 0.9);

/** A picture on a sheet of paper with margins of 10 mm, at its own size or smaller. */
export async function pictureSheet(src: string): Promise<string> {
  const picture = new Image();
  picture.src = src;
  await picture.decode();
  const sheet = emptySheet();
  const margin = 10 * PER_MILLIMETRE;
  const [width, height] = [picture.naturalWidth || 300, picture.naturalHeight || 150];
  const scale = Math.min(PER_CSS_PIXEL, (WIDTH - 2 * margin) / width, (HEIGHT - 2 * margin) / height);
  sheet.context.drawImage(picture, margin, margin, width * scale, height * scale);
  return sheetPicture(sheet);
}
