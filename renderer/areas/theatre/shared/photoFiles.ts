import { desktopBridge } from '#core/bridge/bridge';
import { dataUrlOf } from '#core/files/dataUrl';

/** "Left_knee_medial.jpg": the caption as a file can be called. */
export function photoFileName(caption: string | undefined, key: string): string {
  const base = (caption ? caption.replace(/[^A-Za-z0-9]+/g, '_') : 'operation-photo').slice(0, 60);
  const [, ending = 'jpg'] = /\.([a-z0-9]{2,4})$/i.exec(key) ?? [];
  return `${base || 'operation-photo'}.${ending.toLowerCase()}`;
}

/** A picture as a paper can carry it; undefined where neither the host nor the page can have it. */
export async function pictureInline(address: string): Promise<string | undefined> {
  const answer = await desktopBridge()
    ?.system?.fetchDocument?.(address)
    .catch(() => undefined);
  if (answer?.ok && answer.base64)
    return `data:${answer.contentType?.split(';')[0] || 'image/jpeg'};base64,${answer.base64}`;
  return fetch(address)
    .then(response => (response.ok ? response.blob().then(dataUrlOf) : undefined))
    .catch(() => undefined);
}
