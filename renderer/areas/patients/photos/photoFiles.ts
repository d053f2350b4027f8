/*
 * Names clinical photos as files and saves them. Where the desktop host offers its save channels,
 * the person picks a target first, and the host then gets addresses and file names. For a single
 * photo without that host, the browser fetches the picture and downloads it, with the ending set
 * by the type that arrived.
 */
import type { HostActionResult } from '#app/src/shared/bridgeTypes';
import { desktopBridge } from '#core/bridge/bridge';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { download } from '#ui/files/saveFile';
import { type ClinicalPhoto, clinicalPhotosService } from '../services/clinicalPhotosService';

/**
 * Forbidden characters go before spaces become underscores: 'Left forearm, day 2' gives
 * 'Left_forearm_day_2'. Text with nothing allowed in it gives an empty string, which the caller
 * can replace or leave out.
 */
const clean = (text: string | null | undefined): string =>
  (text ?? '')
    .trim()
    .replace(/[^A-Za-z0-9_\- ]/g, '')
    .replace(/ +/g, '_')
    .slice(0, 40);

/** Whose photo, from when and of what, as a file name. */
export function photoDownloadName(photo: ClinicalPhoto, patientName?: string | null): string {
  const at = parseMoment(photo.uploadedAt);
  // An upload time that cannot be parsed, such as 'soon', leaves this part out of the name.
  const time = at && `${toIsoDay(at)}_${twoDigits(at.getHours())}${twoDigits(at.getMinutes())}`;
  // In lower case, so that 'a/b.HEIC' is found as heic in the list below.
  const ending = /\.([A-Za-z0-9]{2,5})$/.exec(photo.key ?? '')?.[1]?.toLowerCase() ?? '';
  const name = [clean(patientName) || 'patient', time, clean(photo.caption)].filter(Boolean).join('_');
  return `${name}.${['webp', 'gif', 'heic'].includes(ending) ? ending : 'jpg'}`;
}

/**
 * The key is tried first; the photo's own url serves when there is no key or no address came for
 * it.
 */
const photoAddress = async ({ key, url }: ClinicalPhoto): Promise<string | null> =>
  (key ? await clinicalPhotosService.getPhotoUrl(key) : null) ?? url ?? null;

const saveChannels = () => {
  const system = desktopBridge()?.system;
  // Both are needed, since the second saves to the token that the first returns.
  const isThere =
    typeof system?.pickSaveTarget === 'function' && typeof system.saveRemoteToTarget === 'function';
  return isThere ? system : undefined;
};

/** Whether the host can save photos where the person chooses, several at once too. */
export const canSaveToFolder = (): boolean => saveChannels() !== undefined;

interface SaveOptions {
  patientName?: string;
  /** Called once a place is chosen and the download begins. */
  onStart?: () => void;
}

/** Saves photos through the host; nothing when the person closed its dialog. */
export async function savePhotosToTarget(
  kind: 'file' | 'folder',
  defaultName: string,
  photos: readonly ClinicalPhoto[],
  { patientName, onStart }: SaveOptions = {},
): Promise<HostActionResult | undefined> {
  const system = saveChannels();
  const target = await system?.pickSaveTarget({ kind, defaultName });
  // Closing the dialog is no failure, so this has to stand before the check that throws.
  if (target?.canceled) return undefined;
  if (!system || !target?.success || !target.token) throw new Error(target?.error || 'pick-failed');
  onStart?.();
  const addresses = await Promise.all(photos.map(photoAddress));
  // Promise.all keeps the order, so the index finds the address of the same photo. A photo without
  // an address is left out.
  const files = photos.flatMap((photo, at) => {
    const url = addresses[at];
    return url ? { url, filename: photoDownloadName(photo, patientName) } : [];
  });
  const saved = await system.saveRemoteToTarget({ token: target.token, files });
  if (!saved.success) throw new Error(saved.error || 'save-failed');
  return saved;
}

const ENDINGS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/bmp': 'bmp',
};

async function saveInBrowser(photo: ClinicalPhoto, name: string): Promise<void> {
  const address = await photoAddress(photo);
  const answer = address ? await fetch(address) : undefined;
  if (!answer?.ok) throw new Error('The photo could not be fetched.');
  const file = await answer.blob();
  // A type may carry parameters after a semicolon; only the part before it is looked up.
  const ending = ENDINGS[file.type.split(';')[0]!];
  // A PNG offered as 'patient.jpg' is saved as 'patient.png'; a type that is not listed keeps the
  // name as it was.
  download(file, ending ? name.replace(/\.\w+$/, `.${ending}`) : name);
}

/** Saves one photo. Says where it went, or nothing when the person closed the dialog or the browser decides. */
export async function downloadPhoto(photo: ClinicalPhoto, options: SaveOptions = {}): Promise<string> {
  const name = photoDownloadName(photo, options.patientName);
  if (canSaveToFolder()) {
    const saved = await savePhotosToTarget('file', name, [photo], options);
    return saved ? `Saved to ${saved.path ?? saved.filePath ?? name}` : '';
  }
  options.onStart?.();
  await saveInBrowser(photo, name);
  return '';
}
