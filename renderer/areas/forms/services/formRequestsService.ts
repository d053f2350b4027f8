/*
 * Carries a department's request for a new form between the screens and the server, as the
 * department, the facility's builders and the platform each see it. Loose answers pass through
 * record readers, and the exported types are derived from those readers, so a field is added or
 * changed in the reader. Calls name a route by key, which the helpers from customFormRequests take
 * together with its ids. Attachments go up as multipart data; to open one, its address is fetched
 * first and then handed to the system.
 */
import { openExternalLink } from '#core/bridge/bridge';
import { raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { expectRecord, type Fields, inside, listOf } from '#core/kit/answers';
import { flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import type { Ids } from '#core/kit/routeCalls';
import { addressOf, ask, tell, unwrapCustomFormsAnswer, write } from './customFormRequests';

/** Raised whenever a request was made, changed or answered on this page. */
export const FORM_REQUESTS_CHANGED_EVENT = 'velto:form-requests-changed';
/**
 * None of the service's methods calls this, so a page that wants other parts to reload has to
 * raise it after its own write.
 */
export const raiseFormRequestsChanged = (): void => raise(FORM_REQUESTS_CHANGED_EVENT);

/** Who may be named as filling a form in. */
export const FORM_REQUEST_FILLER_ROLES = ['Doctor', 'Medical Officer', 'Nurse', 'Head Nurse'] as const;

/**
 * Holds the same types as `accept` below, which only steers the file picker. A type added to one
 * has to be added to the other.
 */
const PHOTO_OR_PDF = new Set(['application/pdf', 'image/jpeg', 'image/png', 'image/heic', 'image/heif']);

/** The paper form that a department uses now. */
export const FORM_REQUEST_ATTACHMENT_RULES = {
  accept: 'application/pdf,image/jpeg,image/png,image/heic,image/heif,.heic,.heif',
  most: 5,
  maxBytes: 15_728_640,
  /** Why a file can't be attached, or an empty text. */
  problem: ({ name, type, size }: Pick<File, 'name' | 'type' | 'size'>): string => {
    // Some systems report no type for HEIC photos, so the ending of the name is enough for them:
    // "scan.HEIC" without a type passes, "scan.pdf" without one does not.
    if (!PHOTO_OR_PDF.has(type) && !/\.hei[cf]$/i.test(name))
      return `"${name}" is not a PDF, JPEG, PNG or HEIC photo.`;
    // The limit itself is allowed: 15 × 1,048,576 = 15,728,640 bytes pass, one more does not.
    // Files are judged singly here, so `most` is for the caller to apply.
    return size > FORM_REQUEST_ATTACHMENT_RULES.maxBytes ? `"${name}" is larger than 15 MB.` : '';
  },
} as const;

export function formatFileSize(bytes: number | undefined): string {
  if (bytes === undefined) return '';
  // At least 1 KB is shown, even for an empty file; 1,536 bytes round up to "2 KB".
  if (bytes < 1_048_576) return `${Math.max(1, Math.round(bytes / 1024))} KB`;
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}

const place = recordReader('screen', {
  code: text('code'),
  label: text('label'),
  // Only an explicit false takes a place off the screen; a missing value counts as shown.
  onScreen: ({ onScreen }: Fields) => onScreen !== false,
});
export type RequestedPlace = RecordBy<typeof place>;

/** A department asks the facility's form builders for a form. */
const formRequest = recordReader('request', {
  title: text('title'),
  purpose: text('purpose'),
  /** Missing where the department left the choice to the builders. */
  touchpoint: text('touchpoint'),
  touchpointLabel: text('touchpointLabel'),
  workspaceTab: text('workspaceTab'),
  // Keeps the roles known here, once each, in the order in which the answer names them: ['Nurse',
  // 'Clerk', 'Doctor'] becomes ['Nurse', 'Doctor']. The filter makes a new array, so sorting
  // leaves the shared constant as it is.
  fillerRoles: ({ fillerRoles }: Fields) => {
    const named = listOf<unknown>(fillerRoles);
    return FORM_REQUEST_FILLER_ROLES.filter(role => named.includes(role)).sort(
      (a, b) => named.indexOf(a) - named.indexOf(b),
    );
  },
  urgency: text('urgency'),
  status: text('status'),
  requestedById: reference('requestedBy', 'requestedById'),
  requestedByName: text('requestedByName'),
  requestedAt: text('requestedAt'),
  assignedToName: text('assignedToName'),
  formId: reference('form', 'formId'),
  formName: text('form.name', 'formName'),
  decidedByName: text('decidedByName'),
  declineReason: text('declineReason'),
  attachments: many(
    recordReader('file', { index: number('index'), name: text('name'), size: number('size') }),
    'attachments',
  ),
  departmentName: text('departmentName'),
  facilityName: text('facilityName'),
});
export type FormRequest = RecordBy<typeof formRequest>;

/** What somebody may do with the requests of a department, and the places that it may ask for. */
const rightsOf = recordReader('rights', {
  canRequest: flag('canRequest'),
  canManageRequests: flag('canManageRequests'),
  screens: many(place, 'screens'),
});
export type FormRequestRights = RecordBy<typeof rightsOf>;

export interface NewFormRequest {
  title: string;
  purpose: string;
  touchpoint?: string;
  workspaceTab?: string;
  fillerRoles: readonly string[];
  urgency: string;
}

/**
 * Resolves to the answer whether or not a link was opened, so a resolved promise does not prove
 * that the file was shown.
 */
async function openFile(
  route: 'departmentAttachment' | 'requestAttachment' | 'platformAttachment',
  ...ids: Ids
) {
  const answer = await ask(route, ids);
  const { url } = inside(answer);
  // Addresses come from outside, and the system would run whatever they name.
  if (typeof url === 'string' && /^https?:\/\//i.test(url)) openExternalLink(url);
  return answer;
}

/**
 * Three minutes, well above the minute that reading a paper form can take.
 */
const READING_MS = 180_000;

/** Nothing of it waits on a device: what a department asks for is answered by people. */
export const formRequestsService = {
  rights: async (departmentId: string): Promise<FormRequestRights> =>
    rightsOf.one(await ask('requestRights', [departmentId])),
  // Asks for every status unless told otherwise; the lists for facility and platform send a status
  // only when the caller gives one.
  listForDepartment: async (departmentId: string, status = 'all'): Promise<FormRequest[]> =>
    formRequest.list(await ask('departmentRequests', [departmentId], { status })),
  create: async (departmentId: string, body: NewFormRequest): Promise<FormRequest> =>
    formRequest.written(await tell('addRequest', [departmentId], body)),
  withdraw: (departmentId: string, id: string) => tell('withdrawRequest', [departmentId, id]),
  // Sends one file per call. The multipart body goes to `apiClient` directly instead of through
  // `tell`, so the answer has to be unwrapped here.
  attach: async (departmentId: string, id: string, file: File): Promise<unknown> => {
    const body = new FormData();
    body.append('file', file, file.name);
    return unwrapCustomFormsAnswer(
      await apiClient.request(addressOf('attachToRequest', [departmentId, id]), { method: 'POST', body }),
    );
  },
  openDepartmentAttachment: (departmentId: string, id: string, index: number) =>
    openFile('departmentAttachment', departmentId, id, index),

  // The answer is kept whole because the list and the number waiting both come out of it; a
  // missing number reads as 0.
  listForFacility: async (params: { status?: string } = {}) => {
    const answer = expectRecord(await ask('requests', [], params));
    return { requests: formRequest.list(answer), waiting: number('waiting')(answer) ?? 0 };
  },
  get: async (id: string): Promise<FormRequest> => formRequest.one(await ask('request', [id])),
  /** Makes the first draft; reading the paper form into it can take a minute. */
  start: async (id: string, body: { name?: string; readAttachments?: true }): Promise<{ formId: string }> => {
    const answer = await write('startRequest', [id], body, {
      noOffline: true,
      timeoutMs: READING_MS,
    });
    // `write` hands back the answer still wrapped, unlike the calls above that go straight to a
    // reader. The id is looked for under `form` or `formId`.
    return { formId: reference('form', 'formId')(inside(unwrapCustomFormsAnswer(answer))) };
  },
  decline: (id: string, reason: string) => tell('declineRequest', [id], { reason }),
  openAttachment: (id: string, index: number) => openFile('requestAttachment', id, index),

  listForPlatform: async (params: { status?: string } = {}): Promise<FormRequest[]> =>
    formRequest.list(await ask('platformRequests', [], params)),
  declineForPlatform: (id: string, reason: string) => tell('declinePlatformRequest', [id], { reason }),
  openPlatformAttachment: (id: string, index: number) => openFile('platformAttachment', id, index),
};
