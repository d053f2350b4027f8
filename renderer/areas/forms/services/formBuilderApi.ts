import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { unwrapCustomFormsAnswer as unwrap } from './customFormRequests';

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
  draft: Fields;
}

const IMPORT_MS = 180_000;

/** The pages of a paper form travel as they are, so that the reader sees what was scanned. */
async function importScan(base: string, files: readonly File[]): Promise<unknown> {
  const body = new FormData();
  for (const file of files) body.append('files', file, file.name);
  return unwrap(await apiClient.request(`${base}/import`, { method: 'POST', body, timeoutMs: IMPORT_MS }));
}

/** Building forms, wherever they belong: to the facility, to one department, or to the library. */
export function createFormBuilderApi(base: string) {
  const form = (formId: string, rest = '') => `${base}/${path`${formId}`}${rest}`;
  return {
    meta: () => get(`${base}/meta`),
    list: (params: Fields = {}) => get(base, params),
    create: (body: Fields) => post(base, body),
    get: (formId: string) => get(form(formId)),
    saveDraft: (formId: string, { draftRevision, name, description, category, draft }: DraftToSave) =>
      put(form(formId, '/draft'), { draftRevision, name, description, category, draft }),
    lint: (formId: string, draft?: Fields) => post(form(formId, '/lint'), draft ? { draft } : {}),
    diff: (formId: string, { from = 'live', to = 'draft' }: { from?: string; to?: string } = {}) =>
      get(form(formId, '/diff'), { from, to }),
    version: (formId: string, version: number | string) => get(form(formId, path`/versions/${version}`)),
    previewRender: (formId: string, body: Fields = {}) => post(form(formId, '/preview/render'), body),
    previewValidate: (formId: string, body: Fields = {}) => post(form(formId, '/preview/validate'), body),
    previewPdf: (formId: string, body: Fields = {}): Promise<Blob> =>
      apiClient.postBlob(form(formId, '/preview/pdf'), body),
    publish: (formId: string, { changeNote, draftRevision }: { changeNote: string; draftRevision: number }) =>
      post(form(formId, '/publish'), { changeNote, draftRevision }),
    retire: (formId: string) => post(form(formId, '/retire')),
    restore: (formId: string) => post(form(formId, '/restore')),
    markReviewed: (formId: string, note?: string) => post(form(formId, '/reviewed'), note ? { note } : {}),
    setOwner: (formId: string, ownerUserId: string) => put(form(formId, '/owner'), { ownerUserId }),
    remove: (formId: string) => remove(form(formId)),
    importScan: (files: readonly File[]) => importScan(base, files),
    importLint: (draft: Fields) => post(`${base}/import/lint`, { draft }),
  };
}

export type FormBuilderApi = ReturnType<typeof createFormBuilderApi> & {
  /** Real patients for the preview, where they are offered. */
  previewPatients?: (search: string) => Promise<unknown>;
};
