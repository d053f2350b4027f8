import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { fileOf } from '#core/http/downloads';
import { API_BASE_URL, ensureToken, getApiFacilityId, getAuthToken } from '#core/http/request';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asText, expectList, expectRecord, type Fields, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path, queryOf } from '#core/kit/paths';
import { createUuid } from '#core/offline/uuid';
import { getCurrentUser } from '#core/session/sessionStore';
import { saveFile } from '#ui/files/saveFile';
import type { ClinicalFormContext, ClinicalFormDefinition, FormField } from './formDefinition';
import { measuring } from './measuring';
import { openPdf } from './pdfWindow';

/** A row of the facility's list of built-in forms. */
export interface ClinicalFormSummary {
  formCode: string;
  formName: string;
  category?: string;
  /** Whether the form is on where the facility has no setting. */
  defaultEnabled?: boolean;
  fields?: FormField[];
}

/** A facility's choice for one form. */
export interface ClinicalFormSetting {
  formCode: string;
  isEnabled?: boolean;
  localFormNumber?: string | null;
  letterheadName?: string | null;
  letterheadSubtitle?: string | null;
  addressOverride?: string | null;
  footerNote?: string | null;
}

/** A filled built-in form. Its answers stand in `data`, or in the columns that the fields are bound to. */
export interface ClinicalFormRecord extends Fields {
  id: string;
  entryDate?: string;
  createdAt?: string;
  isSigned?: boolean;
  data?: Fields;
}

export interface FormPatient {
  patientId: string;
  admissionId?: string;
}

export interface FormEntryList<Row = ClinicalFormRecord> {
  rows: Row[];
  /** What the server says about the list: that it was cut, which sources are missing. */
  meta: Fields;
}

export interface PrintAnswer {
  ok: boolean;
  /** Why nothing was printed, as a sentence. */
  error?: string;
}

interface Period {
  facilityId?: string;
  from?: string;
  to?: string;
}

/** The rows of a list's raw answer, and what it says about them. */
export function unwrapRowsMeta<Row = ClinicalFormRecord>(answer: unknown): FormEntryList<Row> {
  const body = isRecord(answer) && answer.data !== undefined ? answer.data : answer;
  const rows = [body, isRecord(body) ? body.data : undefined].find(Array.isArray) ?? [];
  const meta = [isRecord(answer) ? answer.meta : undefined, body].find(isRecord) ?? {};
  return { rows: rows as Row[], meta };
}

const collection = 'clinical-form-entries';
/** Apart from the entries: what is added to one must not stand in its place while it waits here. */
const addenda = 'clinical-form-addenda';
/** What changes when built-in forms are filled in. */
export const FORM_ENTRY_CHANGES: readonly string[] = [collection, addenda];
const settingsCollection = 'clinical-form-settings';
const asIs = (signal?: AbortSignal) => ({ _noMerge: true, signal });

const codeOf = (code: string) => code.toUpperCase();

function definitionOf(answer: unknown): ClinicalFormDefinition {
  const definition = expectRecord<ClinicalFormDefinition>(answer);
  if (!Array.isArray(definition.fields))
    throw new ApiError('The server sent a form that could not be read. Please try again.');
  return { ...definition, sections: definition.sections ?? [] };
}

/** What only this device knows of an entry until its server has it. */
function localEntry(formCode: string): Fields {
  const { name, id } = getCurrentUser() ?? {};
  const by = { authorId: id, authorName: name, recordedByName: name };
  return { formCode, isSigned: false, entryDate: timeNow().toISOString(), ...by };
}

async function listEntries<Row = ClinicalFormRecord>(
  code: string,
  query: FormPatient & { from?: string; to?: string; limit?: number },
  signal?: AbortSignal,
): Promise<FormEntryList<Row>> {
  const formCode = codeOf(code);
  const isSameStay = ({ admissionId }: Fields) =>
    !query.admissionId || !admissionId || admissionId === query.admissionId;
  const answer = await apiClient.get(path`/clinical-forms/${formCode}/instances`, query, {
    // What waits on this device belongs to the patient's sheet too, or a note would seem lost.
    collection,
    fits: entry => entry.formCode === formCode && entry.patientId === query.patientId && isSameStay(entry),
    signal,
  });
  expectList(answer);
  const { rows, meta } = unwrapRowsMeta<Row>(answer);
  const waiting = (await waitingWrites()).changes.filter(
    change =>
      change.collection === addenda &&
      change.fields.formCode === formCode &&
      change.fields.patientId === query.patientId &&
      !change.refused &&
      !isTaken(change),
  );
  return { rows: [...rows, ...waiting.map(({ id, fields }) => ({ ...fields, id }) as Row)], meta };
}

async function openPrintable(
  code: string,
  { patientId, admissionId, filename }: FormPatient & { filename?: string },
): Promise<PrintAnswer> {
  try {
    ensureToken();
    const token = getAuthToken();
    const facilityId = getApiFacilityId();
    const address = path`/clinical-forms/${code}/print` + queryOf({ patientId, admissionId });
    const response = await fetch(API_BASE_URL + address, {
      cache: 'no-store',
      headers: {
        Accept: 'application/pdf',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(facilityId && { 'x-facility-id': facilityId }),
      },
    });
    if (!response.ok) {
      const body: unknown = await response.json().catch(() => null);
      const message = isRecord(body) ? body.message : undefined;
      const text = Array.isArray(message) ? message.join('; ') : asText(message);
      return { ok: false, error: text || `Print failed (${response.status})` };
    }
    const file = await fileOf(response);
    if (!openPdf(file))
      await saveFile({
        name: filename || `${code.toLowerCase()}.pdf`,
        content: file,
        type: 'application/pdf',
      });
    return { ok: true };
  } catch (error) {
    // A browser's own words for "no connection" help nobody.
    const isPlain = error instanceof TypeError || !(error instanceof Error) || !error.message;
    return { ok: false, error: isPlain ? 'Could not open the printable sheet.' : error.message };
  }
}

/** The forms that come with the health-record server: admission, labour, observation and continuation sheets … */
export const clinicalFormsService = {
  list: async (query: Fields = {}, signal?: AbortSignal): Promise<ClinicalFormSummary[]> =>
    expectList(await apiClient.get('/clinical-forms', query, asIs(signal))),

  listAll: (query: Fields = {}, signal?: AbortSignal): Promise<ClinicalFormSummary[]> =>
    clinicalFormsService.list({ includeDisabled: true, ...query }, signal),

  getDefinition: async (
    code: string,
    query: { version?: number; facilityId?: string } = {},
    signal?: AbortSignal,
  ): Promise<ClinicalFormDefinition> =>
    definitionOf(await apiClient.get(path`/clinical-forms/${codeOf(code)}`, query, asIs(signal))),

  getContext: async (
    code: string,
    query: FormPatient & { version?: number; facilityId?: string },
    signal?: AbortSignal,
  ): Promise<ClinicalFormContext> =>
    expectRecord(await apiClient.get(path`/clinical-forms/${codeOf(code)}/context`, query, asIs(signal))),

  /** The newest first; with what still waits on this device. */
  listEntries,

  addEntry: <Answer = ClinicalFormRecord>(code: string, body: Fields & FormPatient): Promise<Answer> =>
    measuring(
      apiClient.post(path`/clinical-forms/${codeOf(code)}/instances`, body, {
        collection,
        localOnlyFields: localEntry(codeOf(code)),
      }),
    ),

  /** Changes an entry. On sheets that are never rewritten use `addAddendum`. */
  amendEntry: <Answer = ClinicalFormRecord>(code: string, id: string, body: Fields): Promise<Answer> =>
    measuring(
      apiClient.patch(path`/clinical-forms/${codeOf(code)}/instances/${id}`, body, {
        collection,
        itemId: id,
      }),
    ),

  /** Adds to an entry, which itself stays as it was written. */
  addAddendum: (
    code: string,
    { patientId, id }: { patientId: string; id: string },
    body: { content: string; authorDesignation: string; entryDate: string },
  ): Promise<unknown> =>
    apiClient.patch(path`/clinical-forms/${codeOf(code)}/instances/${id}`, body, {
      collection: addenda,
      itemId: `local_${createUuid()}`,
      localOnlyFields: { ...localEntry(codeOf(code)), patientId, parentEntryId: id, isAddendum: true },
    }),

  signEntry: (code: string, id: string): Promise<unknown> =>
    apiClient.post(
      path`/clinical-forms/${codeOf(code)}/instances/${id}/sign`,
      {},
      {
        collection,
        itemId: id,
        operation: 'update',
        localOnlyFields: { isSigned: true, signedAt: timeNow().toISOString() },
      },
    ),

  getSettings: async (facilityId?: string, signal?: AbortSignal): Promise<ClinicalFormSetting[]> =>
    expectList(await apiClient.get('/clinical-forms/settings', { facilityId }, asIs(signal)), 'settings'),

  updateSetting: (
    code: string,
    changes: Partial<ClinicalFormSetting>,
    facilityId?: string,
  ): Promise<unknown> =>
    apiClient.put(path`/clinical-forms/settings/${code}` + queryOf({ facilityId }), changes, {
      collection: settingsCollection,
      itemId: code,
    }),

  ensureDefaultSettings: (facilityId?: string): Promise<unknown> =>
    apiClient.post(
      `/clinical-forms/settings/defaults${queryOf({ facilityId })}`,
      {},
      { collection: settingsCollection },
    ),

  getDictionary: (signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/clinical-forms/dictionary', {}, asIs(signal)),

  getDeliveryIndicators: (query: Period = {}, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/clinical-forms/reporting/deliveries', query, asIs(signal)),

  getAntenatalIndicators: (query: Period = {}, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/clinical-forms/reporting/antenatal', query, asIs(signal)),

  getSafetyAudit: (query: Pick<Period, 'facilityId'> = {}, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/clinical-forms/reporting/safety-audit', query, asIs(signal)),

  /** Opens the filed sheet as a PDF, or saves it where no window opens. Never throws: read `ok` and `error`. */
  openPrintable,
};
