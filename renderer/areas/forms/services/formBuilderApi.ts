import { apiClient } from '#core/http/apiClient';
import { asNumber, asText, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { unwrapCustomFormsAnswer as unwrap } from './customFormRequests';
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

// What is built needs the server's word at once: nothing of it is cached or queued.
const online = { noOffline: true } as const;

const get = async <T = unknown>(address: string, query: object = {}): Promise<T> =>
  unwrap<T>(await apiClient.get(address, query, { ...online, _noMerge: true }));
const post = async <T = unknown>(address: string, body: object = {}): Promise<T> =>
  unwrap<T>(await apiClient.post(address, body, online));
const put = async <T = unknown>(address: string, body: object): Promise<T> =>
  unwrap<T>(await apiClient.put(address, body, online));
const remove = async <T = unknown>(address: string): Promise<T> =>
  unwrap<T>(await apiClient.delete(address, online));

/** Calls that are answered by the server alone. */
export const onServer = { get, post, put, remove };

export interface DraftToSave {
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
  fromFormId?: string;
  fromLibraryId?: string;
  templateTouchpoint?: string;
  /** What was read from paper, by which reader and from how many pages. */
  draft?: FormDraft;
  importedEngine?: string;
  importedPages?: number;
}

const IMPORT_MS = 180_000;

/** A first draft that was read from paper. */
export interface ImportedForm {
  /** A code of `IMPORT_ENGINE_WORDS`. */
  engine: string;
  pages: number;
  name: string;
  draft: FormDraft;
}

/** The pages of a paper form travel as they are, so that the reader sees what was scanned. */
async function importScan(base: string, files: readonly File[]): Promise<ImportedForm> {
  const body = new FormData();
  for (const file of files) body.append('files', file, file.name);
  const answer = unwrap(
    await apiClient.request(`${base}/import`, { method: 'POST', body, timeoutMs: IMPORT_MS }),
  );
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
  const form = (formId: string, rest = '') => `${base}/${path`${formId}`}${rest}`;
  return {
    meta: async () => builderMetaOf(await get(`${base}/meta`)),
    list: async (params: Fields = {}) => customForm.list(await get(base, params)),
    create: async (body: NewForm) => customForm.written(await post(base, body)),
    get: async (formId: string) => builtForm.one(await get(form(formId))),
    saveDraft: async (formId: string, { draftRevision, name, description, category, draft }: DraftToSave) =>
      builtForm.written(
        await put(form(formId, '/draft'), { draftRevision, name, description, category, draft }),
      ),
    lint: async (formId: string, draft?: FormDraft) =>
      lintOf(await post(form(formId, '/lint'), draft ? { draft } : {})),
    diff: async (formId: string, { from = 'live', to = 'draft' }: { from?: string; to?: string } = {}) =>
      diffOf(await get(form(formId, '/diff'), { from, to })),
    version: (formId: string, version: number | string) => get(form(formId, path`/versions/${version}`)),
    previewRender: async (formId: string, body: Fields = {}) =>
      previewFactsOf(await post(form(formId, '/preview/render'), body)),
    previewValidate: async (formId: string, body: Fields = {}) =>
      previewCheckOf(await post(form(formId, '/preview/validate'), body)),
    previewPdf: (formId: string, body: Fields = {}): Promise<Blob> =>
      apiClient.postBlob(form(formId, '/preview/pdf'), body),
    publish: async (
      formId: string,
      { changeNote, draftRevision }: { changeNote?: string; draftRevision: number },
    ) => published.written(await post(form(formId, '/publish'), { changeNote, draftRevision })),
    retire: (formId: string) => post(form(formId, '/retire')),
    restore: (formId: string) => post(form(formId, '/restore')),
    markReviewed: (formId: string, note?: string) => post(form(formId, '/reviewed'), note ? { note } : {}),
    setOwner: (formId: string, ownerUserId: string) => put(form(formId, '/owner'), { ownerUserId }),
    remove: (formId: string) => remove(form(formId)),
    importScan: (files: readonly File[]) => importScan(base, files),
    importLint: async (draft: FormDraft) => lintOf(await post(`${base}/import/lint`, { draft })),
  };
}

export type FormBuilderApi = ReturnType<typeof createFormBuilderApi> & {
  /** Real patients for the preview, where they are offered. */
  previewPatients?: (search: string, signal?: AbortSignal) => Promise<PreviewPatient[]>;
};
