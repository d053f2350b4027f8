import { asText, firstOf, isRecord } from '#core/kit/answers';

/** A stored key or an address, or a record that holds one under any of its usual names. */
export type Attachment = string | object;

export function attachmentSource(attachment: Attachment | null | undefined): string {
  if (!isRecord(attachment)) return asText(attachment);
  const { key, fileKey, url, fileUrl, path } = attachment;
  return asText(firstOf(key, fileKey, url, fileUrl, path));
}

export function attachmentName(attachment: Attachment | null | undefined): string {
  const given = isRecord(attachment) ? asText(firstOf(attachment.fileName, attachment.name)) : '';
  const last = attachmentSource(attachment)
    .replace(/[?#].*$/s, '')
    .split('/')
    .at(-1);
  return given || last || 'document';
}

export type ViewerKind = 'image' | 'pdf' | 'unsupported';

/** How a file is shown. Servers often send a type that says nothing, so the name counts too. */
export function kindOfFile(contentType: string, name: string): ViewerKind {
  if (/^image\//i.test(contentType) || /\.(png|jpe?g|gif|webp|bmp|svg)$/i.test(name)) return 'image';
  return /pdf/i.test(contentType) || /\.pdf$/i.test(name) ? 'pdf' : 'unsupported';
}

/** The next magnification: half a step up or down, between 1.5 and 6. */
export const magnify = (now: number, direction: -1 | 1): number =>
  Math.min(6, Math.max(1.5, Math.round((now + direction * 0.5) * 10) / 10));
