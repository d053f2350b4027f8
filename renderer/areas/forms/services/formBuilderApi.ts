/*
 * Makes the client through which forms are created, edited, checked, previewed and published under
 * one base address. `onServer` binds the routes of that base to `ask`, `tell` and `addressOf`, and
 * many answers then pass through the readers of `formBuilding`, so that callers get settled
 * shapes. The scan upload and the PDF go to `apiClient` directly and need only the address. Saving
 * and publishing both send a `draftRevision`, which callers take from the form they have read.
 */
import { apiClient } from '#core/http/apiClient';
import { asNumber, asText, expectRecord, type Fields } from '#core/kit/answers';
import { onServer, unwrapCustomFormsAnswer as unwrap } from './customFormRequests';
import { builderRoutes } from './customFormRoutes';
import {
  builderMetaOf,
  builtForm,
  customForm,
  diffOf,
  lintOf,
  type PreviewPatient,
  previewCheckOf,
  previewFactsOf,
  published,
} from './formBuilding';
import { normalizeDraft } from './formDraft';
import type { FormDraft } from './formPlaces';

export interface DraftToSave {
  /**
   * `builtForm` reads a missing revision as 0.
   */
  draftRevision: number;
  name: string;
  description?: string;
  category?: string;
  draft: FormDraft;
}

export interface NewForm {
  name: string;
  category?: string;
  description?: string;
  /**
   * The possible starting points are sent as they are; nothing here checks that only one is given.
   */
  fromFormId?: string;
  fromLibraryId?: string;
  templateTouchpoint?: string;
  /** What was read from paper, by which reader and from how many pages. */
  draft?: FormDraft;
  importedEngine?: string;
  importedPages?: number;
}

/**
 * Three minutes, as the request carries whole files and waits until they have been read.
 */
const IMPORT_MS = 180_000;

/** A first draft that was read from paper. */
export interface ImportedForm {
  /** A code of `IMPORT_ENGINE_WORDS`. */
  engine: string;
  /**
   * The number in the answer, else that of the files sent: three files without a count give 3.
   */
  pages: number;
  name: string;
  draft: FormDraft;
}

/** The pages of a paper form travel as they are, so that the reader sees what was scanned. */
async function importScan(address: string, files: readonly File[]): Promise<ImportedForm> {
  // Each file is added under the same name, `files`, in the order given.
  const body = new FormData();
  for (const file of files) body.append('files', file, file.name);
  // This call bypasses `tell`, so the answer is unwrapped here before its fields are read.
  const answer = unwrap(await apiClient.request(address, { method: 'POST', body, timeoutMs: IMPORT_MS }));
  const { engine, pages, name, draft } = expectRecord(answer);
  return {
    engine: asText(engine),
    pages: asNumber(pages) ?? files.length,
    name: asText(name),
    draft: normalizeDraft(draft),
  };
}

/** Building forms, wherever they belong: to the facility, to one department, or to the library. */
export function createFormBuilderApi(base: string) {
  const { addressOf, ask, tell } = onServer(builderRoutes(base));
  return {
    meta: async () => builderMetaOf(await ask('meta')),
    list: async (params: Fields = {}) => customForm.list(await ask('list', [], params)),
    create: async (body: NewForm) => customForm.written(await tell('create', [], body)),
    get: async (formId: string) => builtForm.one(await ask('form', [formId])),
    // Picks out the five fields, so that anything else on the caller's object is not sent.
    saveDraft: async (formId: string, { draftRevision, name, description, category, draft }: DraftToSave) =>
      builtForm.written(
        await tell('saveDraft', [formId], { draftRevision, name, description, category, draft }),
      ),
    // Without a draft the body is empty and only the form's id says what to check.
    lint: async (formId: string, draft?: FormDraft) =>
      lintOf(await tell('lint', [formId], draft ? { draft } : {})),
    // By default compares what is live with the draft, which is what publishing would change.
    diff: async (formId: string, { from = 'live', to = 'draft' }: { from?: string; to?: string } = {}) =>
      diffOf(await ask('diff', [formId], { from, to })),
    // Passed on unread, unlike `get`: callers have to check the shape themselves.
    version: (formId: string, version: number | string) => ask('version', [formId, version]),
    previewRender: async (formId: string, body: Fields = {}) =>
      previewFactsOf(await tell('previewRender', [formId], body)),
    previewValidate: async (formId: string, body: Fields = {}) =>
      previewCheckOf(await tell('previewValidate', [formId], body)),
    previewPdf: (formId: string, body: Fields = {}): Promise<Blob> =>
      apiClient.postBlob(addressOf('previewPdf', [formId]), body),
    // Success doesn't mean that the form is live; callers have to look at `status` and
    // `approvalId`.
    publish: async (
      formId: string,
      { changeNote, draftRevision }: { changeNote?: string; draftRevision: number },
    ) => published.written(await tell('publish', [formId], { changeNote, draftRevision })),
    retire: (formId: string) => tell('retire', [formId]),
    restore: (formId: string) => tell('restore', [formId]),
    // An empty note is left out of the body.
    markReviewed: (formId: string, note?: string) => tell('reviewed', [formId], note ? { note } : {}),
    setOwner: (formId: string, ownerUserId: string) => tell('setOwner', [formId], { ownerUserId }),
    remove: (formId: string) => tell('remove', [formId]),
    // Gives back a draft without a form id; storing it takes a `create` with that draft.
    importScan: (files: readonly File[]) => importScan(addressOf('importScan'), files),
    // For a draft that has no form yet, so it has to travel in the body.
    importLint: async (draft: FormDraft) => lintOf(await tell('importLint', [], { draft })),
  };
}

/**
 * `createFormBuilderApi` doesn't supply the patient search, so callers must test for it before
 * use.
 */
export type FormBuilderApi = ReturnType<typeof createFormBuilderApi> & {
  /** Real patients for the preview, where they are offered. */
  previewPatients?: (search: string, signal?: AbortSignal) => Promise<PreviewPatient[]>;
};
