import { useSyncExternalStore } from 'react';
import { storageService } from '#core/files/storageService';
import { asText, type Fields, inside } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { createUuid } from '#core/offline/uuid';
import { Toast } from '#ui/feedback/Toast';
import {
  type AutopsyPhoto,
  POSTMORTEM_IMAGE_MAX_BYTES,
  POSTMORTEM_IMAGE_MAX_COUNT,
  POSTMORTEM_IMAGE_TYPES,
} from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import { examinationOf, getAtPath, setAtPath } from './examinationForm';
import { saveExamination } from './saveExamination';

/** Where a photo belongs: "internalExamination.thoracicCavity.heart.images" of a case. */
export interface PhotoPlace {
  caseId: string;
  place: string;
  /** Photos of the body say which part of it they show. */
  hasRegions: boolean;
}

export interface UploadingPhoto extends PhotoPlace {
  id: string;
  fileName: string;
  preview: string;
}

type Add = (place: string, photo: AutopsyPhoto) => void;
interface OpenEditor {
  /** How many photos the examination has. */
  total: () => number;
  add: Add;
  save: () => void;
}

// They belong to the case and not to the screen: whoever goes to another step, or away, loses no photo.
let uploading: readonly UploadingPhoto[] = [];
const watchers = new Set<() => void>();
const editors = new Map<string, OpenEditor>();

function note(next: readonly UploadingPhoto[]): void {
  uploading = next;
  for (const tell of watchers) tell();
}

const watch = (tell: () => void) => {
  watchers.add(tell);
  return () => void watchers.delete(tell);
};

export const useUploadingPhotos = (): readonly UploadingPhoto[] =>
  useSyncExternalStore(watch, () => uploading);

/** Submitted without it, the case would be closed to a photo that is still on its way. */
export const isUploading = (caseId: string): boolean => uploading.some(each => each.caseId === caseId);

/** The editor that is open takes the photos of its case; returns how to leave. */
export function receivePhotos(caseId: string, editor: OpenEditor): () => void {
  editors.set(caseId, editor);
  return () => {
    if (editors.get(caseId) === editor) editors.delete(caseId);
  };
}

/** With the list as it is now: others may have added to it. */
async function storeWithoutEditor({ caseId, place }: PhotoPlace, photo: AutopsyPhoto): Promise<void> {
  const base = examinationOf(await postmortemService.getById(caseId));
  const images = getAtPath(base, place);
  const next = [...(Array.isArray(images) ? images : []), photo];
  await saveExamination(caseId, base, setAtPath(base, place, next));
}

async function store(at: PhotoPlace, photo: AutopsyPhoto): Promise<void> {
  const editor = editors.get(at.caseId);
  if (!editor) return storeWithoutEditor(at, photo);
  editor.add(at.place, photo);
  editor.save();
}

async function uploadOne(at: PhotoPlace, file: File, userId: string): Promise<boolean> {
  const preview = URL.createObjectURL(file);
  const own: UploadingPhoto = { ...at, id: createUuid(), fileName: file.name, preview };
  note([...uploading, own]);
  try {
    const answer = await postmortemService.uploadImage(at.caseId, file);
    const told: Fields = { ...answer, ...inside(answer.data) };
    const key = storageService.extractUploadKey(answer);
    if (!key) throw new Error(`Could not upload ${file.name}.`);
    await store(at, {
      id: createUuid(),
      key,
      caption: '',
      fileName: asText(told.fileName) || file.name,
      ...(at.hasRegions && { region: '' }),
      uploadedAt: timeNow().toISOString(),
      uploadedBy: userId || null,
    });
    return true;
  } catch (error) {
    Toast.error(apiErrorMessage(error, `Could not upload ${file.name}.`), 6000);
    return false;
  } finally {
    note(uploading.filter(each => each !== own));
    URL.revokeObjectURL(preview);
  }
}

/** Sends photos one after the other, and stores each with its finding as soon as it has arrived. */
export async function addAutopsyPhotos(
  at: PhotoPlace,
  files: readonly File[],
  { totalCount, userId }: { totalCount: number; userId: string },
): Promise<void> {
  let added = 0;
  // Those of another finding may be on their way at the same time.
  const isFull = () => {
    const there = Math.max(totalCount + added, editors.get(at.caseId)?.total() ?? 0);
    const coming = uploading.filter(({ caseId }) => caseId === at.caseId).length;
    return there + coming >= POSTMORTEM_IMAGE_MAX_COUNT;
  };
  for (const file of files) {
    if (!POSTMORTEM_IMAGE_TYPES.includes(file.type)) {
      Toast.error(`${file.name}: only JPG or PNG images can be attached.`);
      continue;
    }
    if (file.size > POSTMORTEM_IMAGE_MAX_BYTES) {
      Toast.error(`${file.name} is larger than 10 MB.`);
      continue;
    }
    if (isFull()) {
      Toast.error('An autopsy can hold at most 40 photos.');
      return;
    }
    if (await uploadOne(at, file, userId)) added += 1;
  }
}
