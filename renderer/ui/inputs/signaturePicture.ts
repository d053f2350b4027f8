import { bytesOfBase64 } from '#core/files/dataUrl';

/** What is kept of an electronic signature, beside its picture. */
export interface SignatureMetadata {
  signedBy: string;
  designation: string;
  facility: string;
  signedAt: string;
  encounterId?: string;
}

export const INK = '#0f172a';

/** Writes the name as a signature, so that papers have something to print. */
export function writeSignature(paper: HTMLCanvasElement, { signedBy, signedAt }: SignatureMetadata): void {
  const context = paper.getContext('2d');
  if (!context) return;
  const { width, height } = paper;
  context.clearRect(0, 0, width, height);
  context.fillStyle = INK;
  context.textBaseline = 'middle';
  let size = height * 0.4;
  const font = () => `italic ${size}px Gelasio, Georgia, serif`;
  context.font = font();
  const wide = context.measureText(signedBy).width;
  if (wide > width * 0.9) size *= (width * 0.9) / wide;
  context.font = font();
  context.fillText(signedBy, width * 0.04, height * 0.42);
  const when = `Signed electronically ${signedAt.slice(0, 16).replace('T', ' ')} UTC`;
  let small = height * 0.12;
  context.font = `${small}px sans-serif`;
  // On a narrow pad the time would fall off the picture, and it is what the signature is read for.
  small *= Math.min(1, (width * 0.92) / context.measureText(when).width);
  context.font = `${small}px sans-serif`;
  context.fillText(when, width * 0.04, height * 0.82);
}

/** The picture as a file of this name; nothing for an empty picture. */
export function signatureFile(picture: string, name: string): File | undefined {
  const [, data] = picture.split(',');
  if (!data) return undefined;
  return new File([bytesOfBase64(data)], name, { type: 'image/png' });
}
