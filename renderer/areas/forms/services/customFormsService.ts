import { ApiError, isOfflineError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { fillPath, queryOf } from '#core/kit/paths';
import { getCurrentUser } from '#core/session/sessionStore';
import {
  addressOf,
  ask,
  onServer,
  read,
  readNow,
  tell,
  unwrapCustomFormsAnswer,
  write,
} from './customFormRequests';
import { builderRoutes, FORM_BUILDERS } from './customFormRoutes';
import { createFormBuilderApi } from './formBuilderApi';
import { approvalReviewOf, builtForm, previewPatient, published, windDownsOf } from './formBuilding';
import type { FormScore } from './formComputation';
import type { ClinicalFormContext } from './formDefinition';
import {
  blockPolicyOf,
  blockVersionsOf,
  formLimitsRow,
  libraryRowsOf,
  savedFormLimits,
  savedOffer,
  starterOutcome,
} from './formGovernance';
import {
  adoptedPackOf,
  libraryFormOf,
  libraryOf,
  libraryUpdateOf,
  notLimitedIn,
  packsOf,
} from './formLibrary';
import type { AvailableForms, FormPlaceContext, OfflinePatientSnapshot } from './formPlaces';
import { measuring } from './measuring';
import { withFilledForms } from './offlineFormStates';
import {
  buildOfflineFormContext,
  type FillDefinition,
  type FormContextRequest,
  getOfflineAvailableForms,
  getOfflineFormDefinition,
  refreshCustomFormsCache,
  saveOfflinePatientSnapshot,
} from './offlineForms';

export { customFormsErrorText, hasNoForms, unwrapCustomFormsAnswer } from './customFormRequests';
export { createFormBuilderApi, type FormBuilderApi } from './formBuilderApi';

/** A filled own form, as it is sent. */
export interface CustomFormEntry {
  patientId: string;
  version?: number;
  touchpoint?: string;
  placementId?: string;
  encounterId?: string;
  encounterType?: string;
  admissionId?: string;
  departmentId?: string;
  enrolmentId?: string;
  data: Fields;
}

/** What came of the request that a form sends on to another department. */
export interface EntryRequest {
  status: 'sent' | 'failed';
  department?: string;
  referralNumber?: string;
  message?: string;
}

export interface SavedFormEntry extends Fields {
  id: string;
  request?: EntryRequest;
}

/** A row of a patient's list of own forms. */
export interface CustomFormPatientEntry extends Fields {
  id: string;
  formCode: string;
  formName?: string;
  version?: number;
  touchpoint?: string;
  encounterType?: string;
  encounterId?: string;
  departmentId?: string;
  submittedAt?: string;
  submittedByName?: string;
  /** When and by whom it was corrected; who saw the patient, and when, stays. */
  amendedAt?: string;
  amendedByName?: string;
  /** "entered_in_error" once it was withdrawn. */
  status?: string;
  /** False for a version that a correction replaced. */
  current?: boolean;
  isSigned?: boolean;
  /** The answers belong to a department that keeps them to itself. */
  restricted?: boolean;
  restrictedDepartment?: string;
  /** Filled in a clinic that keeps its patients to itself: no copy stays on this device. */
  confidential?: boolean;
  /** This person may ask for emergency access. */
  canBreakGlass?: boolean;
  /** The totals of its scores with their bands, where it has any. */
  scores?: readonly FormScore[];
}

/** One entry as it is opened, with the form's version that was filled. */
export interface OpenedFormEntry extends CustomFormPatientEntry {
  /** False for whoever may read it only. */
  canChange?: boolean;
  patientId: string;
  data: Fields;
  definition: FillDefinition['definition'];
  context?: ClinicalFormContext;
  /** What it asked of another department. */
  request?: EntryRequest;
  signedAt?: string;
  signedByName?: string;
  reason?: string;
  /** The versions that corrections replaced, the newest first. */
  history?: readonly { id: string; submittedAt?: string; submittedByName?: string; reason?: string }[];
}

export interface MissingForms {
  missing: readonly {
    formCode: string;
    name: string;
    touchpointLabel?: string;
    touchpoint?: string;
    /** In the department workspace: the tab on which the form stands. */
    workspaceTab?: string;
  }[];
  /** The facility refuses to close the encounter before they are filled. */
  enforced: boolean;
}

export interface SupplyItem {
  code: string;
  display?: string;
  strength?: string;
  unit?: string;
}

export interface BloodUnit {
  unitNumber: string;
  component?: string;
  bloodGroup?: string;
  volumeMl?: number;
  status?: string;
  forThisPatient?: boolean;
}

export interface FormBuilderSettings {
  enforceRequiredForms: boolean;
  canEdit: boolean;
  maxActiveForms?: number;
  maxFieldsPerForm?: number;
  limitsOverridden?: boolean;
}

export type PrintTarget = { entryId: string } | { patientId: string; blank: true };

const collection = 'custom-form-entries';
const NOT_HERE = 'Not available offline: open it once while online.';

/** What a form needs while it is filled: from the server, its cached answer, or the device's copy of the forms. */
async function withOfflineFallback<T>(
  route: 'definition' | 'context',
  formCode: string,
  query: object,
  fallback: () => Promise<T | null>,
  signal?: AbortSignal,
): Promise<T> {
  let answer: unknown;
  try {
    answer = await read(route, [formCode], query, signal);
  } catch (error) {
    const copy = isOfflineError(error) ? await fallback() : null;
    if (copy === null) throw error;
    return copy;
  }
  const payload = unwrapCustomFormsAnswer(answer);
  // An empty list stands for "no copy here", also for a patient that the server has not heard of.
  const isEmptyCopy =
    isRecord(payload) &&
    (payload._offlineCache === true || payload._isLocal === true) &&
    Array.isArray(payload.data) &&
    payload.data.length === 0;
  if (isEmptyCopy) {
    const copy = await fallback();
    if (copy === null) throw new ApiError(NOT_HERE, { isOffline: true });
    return copy;
  }
  return expectRecord<T>(payload);
}

async function available(context: FormPlaceContext, signal?: AbortSignal): Promise<AvailableForms> {
  try {
    const answer = unwrapCustomFormsAnswer(await readNow('available', [], context, signal));
    const { forms, requiredMissing, patient, offlineContext, ...more } = expectRecord(answer);
    void refreshCustomFormsCache();
    if (isRecord(patient)) void saveOfflinePatientSnapshot(patient, offlineContext as OfflinePatientSnapshot);
    return {
      ...more,
      forms: expectList(forms),
      requiredMissing: listOf(requiredMissing),
    };
  } catch (error) {
    const copy = isOfflineError(error) ? await getOfflineAvailableForms(context) : null;
    if (!copy) throw error;
    const filled = await entries.patientEntries(context.patientId, {}, signal).catch(() => []);
    return { ...copy, forms: withFilledForms(copy.forms, filled, context) };
  }
}

/** How an entry shows in the patient's list until its server has it. */
function localEntry(fields: Fields): Fields {
  const now = timeNow().toISOString();
  return {
    submittedAt: now,
    submittedByName: getCurrentUser()?.name,
    current: true,
    isSigned: false,
    ...fields,
  };
}

/** What waits in the queue answers with the entry itself: its `data` are the answers. */
const saved = (answer: unknown): SavedFormEntry =>
  isRecord(answer) && answer._offlineQueued === true ? (answer as SavedFormEntry) : expectRecord(answer);

/**
 * An entry whose answer was lost is on the server already, and goes there once more under the same key. Until then
 * it would stand there twice; the one that waits here may have been signed since.
 */
function withoutTwins(rows: CustomFormPatientEntry[]): CustomFormPatientEntry[] {
  const nameOf = ({ formCode, submittedAt, amendedAt = '' }: CustomFormPatientEntry) =>
    `${formCode} ${submittedAt} ${amendedAt}`;
  const waiting = new Set(rows.filter(({ _isLocal }) => _isLocal === true).map(nameOf));
  return rows.filter(row => row._isLocal === true || !waiting.has(nameOf(row)));
}

/** A correction that waits here has replaced its entry already, though the server's list does not know it. */
function withCorrections(rows: CustomFormPatientEntry[], includeHistory: boolean): CustomFormPatientEntry[] {
  const replaced = new Set(rows.map(({ replaces, _isLocal }) => _isLocal === true && replaces));
  const known = rows.map(row => (replaced.has(row.id) ? { ...row, current: false } : row));
  return includeHistory ? known : known.filter(({ current }) => current !== false);
}

const entries = {
  /** A form as it is filled now, or as it was at an earlier version. */
  fillDefinition: (formCode: string, version?: number, signal?: AbortSignal): Promise<FillDefinition> =>
    withOfflineFallback(
      'definition',
      formCode,
      { version },
      () => getOfflineFormDefinition(formCode, version),
      signal,
    ),

  /** Who and where the form is about, and what the record can fill in by itself. */
  formContext: (
    formCode: string,
    request: FormContextRequest,
    signal?: AbortSignal,
  ): Promise<ClinicalFormContext> =>
    withOfflineFallback(
      'context',
      formCode,
      request,
      () => buildOfflineFormContext(formCode, request),
      signal,
    ),

  entry: async (entryId: string, signal?: AbortSignal): Promise<OpenedFormEntry> =>
    expectRecord(await read('entry', [entryId], {}, signal, { confidential: 'marked' })),

  /** Without a connection it waits; of a confidential one nothing but that is here, and only until it is sent. */
  record: async (
    formCode: string,
    entry: CustomFormEntry,
    formName?: string,
    leavesNoCopy = false,
  ): Promise<SavedFormEntry> => {
    // Without a connection it may reach the server hours later.
    const submittedAt = timeNow().toISOString();
    return saved(
      await measuring(
        write(
          'record',
          [formCode],
          { ...entry, submittedAt },
          { collection, leavesNoCopy, localOnlyFields: localEntry({ formCode, formName, submittedAt }) },
        ),
      ),
    );
  },

  /** Gives a corrected entry; the one before stays in the history. */
  amend: async (
    formCode: string,
    entryId: string,
    data: Fields,
    reason?: string,
    former: Partial<CustomFormPatientEntry> & { patientId?: string } = {},
  ): Promise<SavedFormEntry> => {
    const { patientId, formName, version, touchpoint, encounterType, encounterId, departmentId } = former;
    const place = { patientId, formName, version, touchpoint, encounterType, encounterId, departmentId };
    const amendedAt = timeNow().toISOString();
    return saved(
      await measuring(
        write(
          'amend',
          [entryId],
          { data, ...(reason && { reason }), amendedAt },
          // A correction is an entry of its own: a signature that follows must not land on the one it replaces.
          {
            collection,
            leavesNoCopy: former.confidential === true,
            localOnlyFields: localEntry({
              ...place,
              formCode,
              replaces: entryId,
              submittedAt: former.submittedAt ?? amendedAt,
              submittedByName: former.submittedByName ?? getCurrentUser()?.name,
              amendedAt,
              amendedByName: getCurrentUser()?.name,
            }),
          },
        ),
      ),
    );
  },

  sign: (_formCode: string, entryId: string): Promise<unknown> => {
    const signedAt = timeNow().toISOString();
    return write(
      'sign',
      [entryId],
      { signedAt },
      { collection, itemId: entryId, operation: 'update', localOnlyFields: { isSigned: true } },
    );
  },

  enteredInError: (_formCode: string, entryId: string, reason: string): Promise<unknown> =>
    measuring(
      write(
        'enteredInError',
        [entryId],
        { reason, markedAt: timeNow().toISOString() },
        {
          collection,
          itemId: entryId,
          operation: 'update',
          localOnlyFields: { status: 'entered_in_error', reason },
        },
      ),
    ),

  printBlob: (formCode: string, target: PrintTarget): Promise<Blob> =>
    apiClient.getBlob(addressOf('print', [formCode]) + queryOf(target)),

  /** Everything that was filled for a patient, the newest first; with what still waits on this device. */
  patientEntries: async (
    patientId: string,
    { includeHistory = false } = {},
    signal?: AbortSignal,
  ): Promise<CustomFormPatientEntry[]> => {
    const answer = await read(
      'patientEntries',
      [patientId],
      { includeHistory: includeHistory || undefined },
      signal,
      {
        collection,
        confidential: 'marked',
        fits: entry =>
          entry.patientId === patientId && (includeHistory || entry.status !== 'entered_in_error'),
      },
    );
    // What waits here would stand below the others.
    const newestFirst = expectList<CustomFormPatientEntry>(answer).toSorted((a, b) =>
      (b.submittedAt ?? '').localeCompare(a.submittedAt ?? ''),
    );
    return withCorrections(withoutTwins(newestFirst), includeHistory);
  },

  /** Opens a department's own entries of this patient for an hour; its leads are told. */
  breakGlass: (entryId: string, reason: string): Promise<unknown> =>
    tell('breakGlass', [entryId], { reason }),
};

const pointOfCare = {
  /** Which forms a place offers for a patient; offline from the device's copy. */
  available,

  /** Which required forms were not filled yet. */
  required: async (
    context: Partial<Omit<FormPlaceContext, 'touchpoint'>>,
    signal?: AbortSignal,
  ): Promise<MissingForms> => {
    const answer = await readNow('required', [], context, signal);
    const { missing, enforced } = expectRecord(unwrapCustomFormsAnswer(answer));
    return { missing: expectList(missing), enforced: enforced === true };
  },

  supplyItems: async (search: string, limit = 15, signal?: AbortSignal): Promise<SupplyItem[]> =>
    listOf(await readNow('supplyItems', [], { search, limit }, signal)),
  bloodUnits: async (search: string, patientId?: string | null, signal?: AbortSignal): Promise<BloodUnit[]> =>
    listOf(await readNow('bloodUnits', [], { search, patientId }, signal)),
};

const administration = {
  /** Patients of this facility for the preview; the server notes each search. */
  previewPatients: async (search: string, signal?: AbortSignal) =>
    previewPatient.list(await readNow('previewPatients', [], { search }, signal)),

  settings: async () => {
    const settings = expectRecord<FormBuilderSettings>(await ask('settings'));
    // Nonsense would read as "Warn", while discharges stop.
    if (typeof settings.enforceRequiredForms !== 'boolean')
      throw new ApiError('The server did not say whether missing forms block a discharge.');
    return settings;
  },
  /** What counts now: what was sent, where the answer does not say. */
  saveSettings: async ({ enforceRequiredForms: sent }: Pick<FormBuilderSettings, 'enforceRequiredForms'>) => {
    const saved = inside(await tell('saveSettings', [], { enforceRequiredForms: sent }));
    const { enforceRequiredForms: told } = saved;
    return { enforceRequiredForms: typeof told === 'boolean' ? told : sent };
  },

  windDowns: async (status = 'open') => windDownsOf(await ask('windDowns', [], { status })),
  decideWindDown: (
    windDownId: string,
    formId: string,
    decision: { action: string; toDepartmentId?: string },
  ) => tell('decideWindDown', [windDownId, formId], decision),

  approval: async (approvalId: string) => approvalReviewOf(await ask('approval', [approvalId])),
  decide: async (approvalId: string, decision: string, comment?: string) =>
    published.written(await tell('decide', [approvalId], { decision, comment })),
  decideDepartment: async (approvalId: string, decision: string, comment?: string) =>
    published.written(await tell('decideDepartment', [approvalId], { decision, comment })),
  withdraw: (approvalId: string) => tell('withdraw', [approvalId]),

  library: async ({ all }: { all?: boolean } = {}) => libraryOf(await ask('library', [], { all })),
  libraryTemplate: async (templateId: string) => libraryFormOf(await ask('libraryTemplate', [templateId])),
  libraryPacks: async () => packsOf(await ask('libraryPacks')),
  adoptPack: async (departmentId: string) => adoptedPackOf(await tell('adoptPack', [departmentId])),
  adoptTemplate: async (templateId: string, { departmentId }: { departmentId?: string } = {}) =>
    notLimitedIn(await tell('adoptTemplate', [templateId], { departmentId })),
  libraryUpdate: async (formId: string) => libraryUpdateOf(await ask('libraryUpdate', [formId])),
  applyLibraryUpdate: async (formId: string, choice: string, extra: Fields = {}) =>
    builtForm.written(await tell('applyLibraryUpdate', [formId], { ...extra, choice })),

  /** "*" stands for every country. */
  blockPolicy: async (country: string) => blockPolicyOf(await ask('blockPolicy', [country])),
  setBlockPolicy: (country: string, touchpoint: string, blocks: unknown) =>
    tell('setBlockPolicy', [country, touchpoint], { blocks }),
  clearBlockPolicy: (country: string, touchpoint: string) => tell('clearBlockPolicy', [country, touchpoint]),
  blockVersions: async () => blockVersionsOf(await ask('blockVersions')),
  retireBlockVersion: (code: string, version: number) => tell('retireBlockVersion', [code, version]),
  restoreBlockVersion: (code: string, version: number) => tell('restoreBlockVersion', [code, version]),
  formLimits: async (search = '') =>
    formLimitsRow.list(await ask('formLimits', [], { search: search || undefined })),
  setFormLimits: async (
    facilityId: string,
    limits: { maxActiveForms?: number | null; maxFieldsPerForm?: number | null; reason?: string },
  ) => savedFormLimits.written(await tell('setFacilityLimits', [facilityId], limits)),

  reportSummary: (query: { from?: string; to?: string; departmentId?: string; formCode?: string }) =>
    ask('reportSummary', [], query),
  exportCsv: (formId: string, period: { from?: string; to?: string } = {}): Promise<Blob> =>
    apiClient.getBlob(addressOf('exportCsv', [formId]) + queryOf(period)),
  dictionaryCsv: (formId: string): Promise<Blob> => apiClient.getBlob(addressOf('dictionaryCsv', [formId])),
};

/** The forms that a facility builds itself: building them, offering them, and what was filled. */
export const customFormsService = {
  ...createFormBuilderApi(FORM_BUILDERS.facility),
  ...administration,
  ...pointOfCare,
  ...entries,
};

/** The forms that one department builds for itself. */
export const departmentFormsApi = (departmentId: string) =>
  createFormBuilderApi(fillPath(FORM_BUILDERS.department, departmentId));

/** The templates that facilities may take over. */
export const formLibraryApi = {
  ...createFormBuilderApi(FORM_BUILDERS.library),
  /** The templates with where each is offered. */
  templates: async () => libraryRowsOf(await onServer(builderRoutes(FORM_BUILDERS.library)).ask('list')),
  setOffered: async (
    templateId: string,
    offered: {
      /** A mark for each of the seven tiers, such as "II-IIII". */
      tiers: string;
      departmentCodes: readonly string[];
      countries: readonly string[];
    },
  ) => savedOffer.written(await tell('offerTemplate', [templateId], offered)),
  installStarters: async () => starterOutcome(await tell('installStarters')),
};
