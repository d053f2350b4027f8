/*
 * Loads one file of a document under review and turns its bytes into a picture's address.
 */
import { useDidUpdate } from '@mantine/hooks';
import { useLoaded } from '#ui/data/useLoaded';
import type { StoredBytes } from '../../services/documentReviewService';
import { useIsOnline } from '../drafts/connection';
import { openReviewFile } from '../drafts/reviewFiles';

export interface ReviewFile {
  loading: boolean;
  file?: StoredBytes;
}

/** A file of the document; what is shown stays when the connection goes. */
export function useReviewFile(documentId: string, name: string, key: string | undefined): ReviewFile {
  const online = useIsOnline();
  const { data, loading, reload } = useLoaded({
    choice: [documentId, name, key],
    // A file that cannot be had is kept as null and handed out as undefined.
    load: async () => (await openReviewFile(documentId, name, key)) ?? null,
  });
  // Skips the first render. A returning connection loads again only if there is nothing to show
  // yet.
  useDidUpdate(() => {
    if (online && !data) void reload();
  }, [online]);
  return { loading, file: data ?? undefined };
}

/**
 * Tests only the start of the type: "image/jpg" passes, "image/svg+xml" and "application/pdf" do
 * not.
 */
export const isPicture = ({ contentType }: StoredBytes): boolean =>
  /^image\/(png|jpe?g|webp|gif|bmp)/i.test(contentType);

export const pictureAddress = ({ contentType, base64 }: StoredBytes): string =>
  `data:${contentType};base64,${base64}`;
