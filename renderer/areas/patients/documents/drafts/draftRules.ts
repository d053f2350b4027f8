import { asText } from '#core/kit/answers';
import type {
  DraftSavePayload,
  ExtractedImage,
  ReadField,
  ReviewDocument,
  ReviewDraft,
  TemplateInstance,
} from '../../services/documentReviewRecord';
import { textOf } from '../../services/templateRules';

/** What the device keeps of one document under review. */
export interface DeviceDraftRecord {
  documentId: string;
  /** Whose review queue it belongs to. */
  userId: string;
  savedAt: string;
  /** The server's revision that the draft is based on. */
  serverRevision: number;
  /** The draft holds edits that the server has not accepted. */
  dirty: boolean;
  server: ReviewDocument;
  draft: ReviewDraft;
  /** Content of a save whose answer never came: the server may have accepted it. */
  unanswered?: string;
}

export type DraftContent = Omit<DraftSavePayload, 'baseRevision'>;

const byImage = (images: readonly ExtractedImage[], value: (image: ExtractedImage) => string | undefined) =>
  Object.fromEntries(
    images.flatMap(image => {
      const given = value(image);
      return image.imageId && given !== undefined ? [[image.imageId, given]] : [];
    }),
  );

/** The part of a draft that the reviewer decides, as it is sent. */
export function contentOf(draft: ReviewDraft): DraftContent {
  const images = draft.extractedImages ?? [];
  return {
    documentCategory: draft.documentCategory || null,
    instances: draft.instances.map(instance => ({
      instanceId: instance.instanceId,
      included: instance.included === true,
      ...(instance.registryChoice && { registryChoice: instance.registryChoice }),
      ...(instance.registryUpdateOf && { registryUpdateOf: instance.registryUpdateOf }),
      fields: instance.fields
        .filter(({ code }) => typeof code === 'string')
        .map(field => ({ code: field.code, value: textOf(field) })),
    })),
    imageCategories: byImage(images, image => image.suggestedCategory || undefined),
    imageDates: byImage(images, image => asText(image.takenAt)),
  };
}

export const savePayload = (draft: ReviewDraft, baseRevision: number): DraftSavePayload => ({
  baseRevision,
  ...contentOf(draft),
});

/** Whether two drafts say the same, whatever else the server has added to one of them. */
export const sameContent = (one: ReviewDraft, other: ReviewDraft): boolean =>
  JSON.stringify(contentOf(one)) === JSON.stringify(contentOf(other));

export type DraftChange = (draft: ReviewDraft) => ReviewDraft;

export const changeInstance =
  (instanceId: string, change: (instance: TemplateInstance) => TemplateInstance): DraftChange =>
  draft => ({
    ...draft,
    instances: draft.instances.map(each => (each.instanceId === instanceId ? change(each) : each)),
  });

/** Writes a value; a field that the recognition did not find is added. */
export const writeField = (instanceId: string, code: string, value: string): DraftChange =>
  changeInstance(instanceId, instance => {
    const isRead = instance.fields.some(field => field.code === code);
    const written = (field: ReadField) => (field.code === code ? { ...field, value } : field);
    const fields = isRead ? instance.fields.map(written) : [...instance.fields, { code, value }];
    return { ...instance, fields };
  });

export const changeImage =
  (place: number, change: Partial<ExtractedImage>): DraftChange =>
  draft => ({
    ...draft,
    extractedImages: draft.extractedImages?.map((image, index) =>
      index === place ? { ...image, ...change } : image,
    ),
  });
