import { desktopBridge } from '#core/bridge/bridge';
import { storageService } from '#core/files/storageService';
import { saveFile } from '#ui/files/saveFile';
import { cardFileName, type HealthIdCardData } from './healthIdRules';

export const CARD_ID = 'health-id-card-element';
const WIDTH = 800;
const HEIGHT = 412;
const POINTS_PER_PIXEL = 0.75;

/** The card as a picture three times its size: sharp on card printers. */
export async function drawCard(): Promise<HTMLCanvasElement> {
  const card = document.getElementById(CARD_ID);
  if (!card) throw new Error('The card is not shown.');
  const { default: html2canvas } = await import('html2canvas-pro');
  await document.fonts.ready;
  return html2canvas(card, { scale: 3, useCORS: true, backgroundColor: '#ffffff', logging: false });
}

/** The photo as the card can carry it: fetched by the host, since a printed card may load nothing. */
export async function cardPhoto(stored: string | undefined): Promise<string | undefined> {
  if (!stored || /^(data|blob):/.test(stored)) return stored;
  const address = (await storageService.resolveImageUrl(stored).catch(() => undefined)) ?? stored;
  const answer = await desktopBridge()
    ?.system?.fetchDocument?.(address)
    .catch(() => undefined);
  if (!answer?.ok || !answer.base64) return address;
  const type = answer.contentType?.split(';')[0]?.trim() ?? '';
  return `data:${type.startsWith('image/') ? type : 'image/jpeg'};base64,${answer.base64}`;
}

async function printPicture(src: string): Promise<void> {
  const frame = document.createElement('iframe');
  frame.setAttribute('aria-hidden', 'true');
  frame.style.cssText = 'position:fixed;right:0;bottom:0;width:0;height:0;border:0';
  document.body.append(frame);
  const [inner, view] = [frame.contentDocument, frame.contentWindow];
  if (!inner || !view) throw new Error('The card could not be printed.');
  inner.title = 'Health ID Card';
  const style = inner.createElement('style');
  style.textContent = `@page{size:${WIDTH}px ${HEIGHT}px;margin:0}body{margin:0}img{display:block;width:${WIDTH}px;height:${HEIGHT}px}`;
  inner.head.append(style);
  const picture = inner.createElement('img');
  picture.src = src;
  inner.body.append(picture);
  await picture.decode();
  view.addEventListener('afterprint', () => frame.remove(), { once: true });
  view.focus();
  view.print();
}

/** Prints the card alone, at its own size. */
export async function printHealthIdCard(): Promise<void> {
  try {
    await printPicture((await drawCard()).toDataURL('image/png'));
  } catch {
    // What the window shows then is at least the card.
    const answer = await desktopBridge()?.invoice?.print?.();
    if (!answer) window.print();
    else if (!answer.success && !answer.canceled)
      throw new Error(answer.error || 'The card could not be printed.');
  }
}

export async function cardPdf(drawn: HTMLCanvasElement): Promise<Blob> {
  const { jsPDF } = await import('jspdf');
  const [width, height] = [WIDTH * POINTS_PER_PIXEL, HEIGHT * POINTS_PER_PIXEL];
  const pdf = new jsPDF({ unit: 'pt', format: [width, height], orientation: 'landscape' });
  pdf.addImage(drawn.toDataURL('image/jpeg', 1), 'JPEG', 0, 0, width, height);
  return pdf.output('blob');
}

/** Saves the card as a PDF of its own size; false when the person closed the dialog. */
export const downloadHealthIdCardPdf = async (card: HealthIdCardData): Promise<boolean> =>
  saveFile({ name: cardFileName(card), content: await cardPdf(await drawCard()) });
