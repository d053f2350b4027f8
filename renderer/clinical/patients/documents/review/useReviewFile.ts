/*
 * Gets one file of a document for display, from the device first and from the server second. The
 * hook reads the kept copy, fills the device's store if there is none, and fetches directly as a
 * last resort. The two helpers below it tell whether the bytes are a picture and turn them into a
 * data address.
 */
import { useLoaded } from '#ui/data/useLoaded';
import type { ReviewDocument } from '../../services/documentReviewRecord';
import { fetchStoredFile, type StoredBytes } from '../../services/documentReviewService';
import { useIsOnline } from '../drafts/connection';
import { cacheReviewFiles, readReviewFile } from '../drafts/reviewFiles';

export interface ReviewFile {
  loading: boolean;
  file?: StoredBytes;
}

/** A file of the document from this device, or from the server where the device has no room for it. */
export function useReviewFile(
  documentId: string,
  server: ReviewDocument,
  name: string,
  key: string | undefined,
): ReviewFile {
  // Part of the choice below, so a file that was not found offline is looked for again once the
  // connection is back.
  const online = useIsOnline();
  const loaded = useLoaded({
    choice: [documentId, name, key, online],
    load: async () => {
      const kept = await readReviewFile(documentId, name);
      if (kept || !online || !key) return kept ?? null;
      // This settles without an error even if nothing could be stored, so the file is read again
      // and, if still absent, fetched just for this view.
      await cacheReviewFiles(documentId, server);
      return (await readReviewFile(documentId, name)) ?? (await fetchStoredFile(key)) ?? null;
    },
  });
  return { loading: loaded.loading, file: loaded.data ?? undefined };
}

export const isPicture = ({ contentType }: StoredBytes): boolean =>
  /^image\/(png|jpe?g|webp|gif|bmp)/i.test(contentType);

export const pictureAddress = ({ contentType, base64 }: StoredBytes): string =>
  `data:${contentType};base64,${base64}`;
