/*
 * Sends patient summaries from abroad to the server, reads back their review, puts chosen items
 * into the record and fetches a draft for a referral's reply. An upload yields the `documentId`
 * that the later calls need, together with the patient's id. Answers may come bare or wrapped in
 * `data`, so most calls unwrap them with `inner` before reading fields. The two calls that change
 * something announce it through `emitDataChanged` once the request has succeeded. The small checks
 * at the end tell which files and which users the review concerns.
 */
import type { PreviousUpload } from '#areas/patients/services/previousUploadsService';
import { getUserRoleGroups } from '#core/access/roleGroups';
import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { asText, expectRecord, type Fields, isRecord, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** One entry of a summary from abroad. */
export interface OverseasSummaryItem {
  key: string;
  text?: string;
  status?: string;
  date?: string;
  detail?: string;
  inRecord?: boolean;
}

export interface OverseasSummaryReview extends Fields {
  document?: {
    title?: string;
    custodian?: string;
    authors?: string[];
    date?: string;
    number?: string;
    origin?: string;
  };
  /** Whom the document names. */
  documentPatient?: { name?: string; birthDate?: string; identifiers?: { value?: string }[] };
  patientCheck?: { status?: string; reasons?: string[] };
  noKnownAllergies?: string;
  allergies?: OverseasSummaryItem[];
  problems?: OverseasSummaryItem[];
  immunizations?: OverseasSummaryItem[];
  medications?: OverseasSummaryItem[];
  procedures?: OverseasSummaryItem[];
  results?: OverseasSummaryItem[];
  notes?: { title?: string; text?: string }[];
}

export interface OverseasSummaryUpload {
  documentId: string;
  /** For doctors and nurses only. */
  review?: OverseasSummaryReview;
  /** The same summary was uploaded before. */
  duplicate?: boolean;
}

/**
 * In milliseconds, so an upload gets two minutes.
 */
const UPLOAD_MS = 120_000;

const addressOf = (patientId: string) => path`/patients/${patientId}/overseas-summaries`;
/**
 * The patient's part is already a finished address, so only the document id goes through `path`
 * here; the two pieces are then simply joined.
 */
const documentAt = (patientId: string, documentId: string) =>
  `${addressOf(patientId)}${path`/${documentId}`}`;

/** The answer without its wrapper, unless it names what is asked for itself. */
const inner = (answer: unknown, ...names: string[]): unknown =>
  isRecord(answer) && isRecord(answer.data) && !names.some(name => name in answer) ? answer.data : answer;

/** Summaries that patients bring back from treatment or work in another country. */
export const overseasSummariesService = {
  upload: async (patientId: string, file: File): Promise<OverseasSummaryUpload> => {
    const body = new FormData();
    body.append('file', file);
    const options = { method: 'POST', body, timeoutMs: UPLOAD_MS };
    const answer = await apiClient.request(addressOf(patientId), options);
    // Comes before the answer is read: the file has arrived by then, so listeners hear of it even
    // if the answer turns out to be unusable. A failed request throws earlier and announces
    // nothing.
    emitDataChanged('previousUploads', 'create');
    const { documentId, review, duplicate } = expectRecord(inner(answer, 'review', 'documentId'));
    return {
      documentId: asText(documentId),
      review: isRecord(review) ? review : undefined,
      duplicate: duplicate === true,
    };
  },
  review: async (
    patientId: string,
    documentId: string,
    signal?: AbortSignal,
  ): Promise<OverseasSummaryReview> => {
    const options = { _noMerge: true, noOffline: true, signal };
    const answer = await apiClient.get(documentAt(patientId, documentId), undefined, options);
    const record = expectRecord(inner(answer, 'review', 'documentId'));
    // Takes both shapes: `{ data: { review: R } }` is unwrapped to `{ review: R }` and gives R,
    // while an answer without a `review` record counts as the review itself.
    return isRecord(record.review) ? record.review : record;
  },
  /** Puts chosen items into the record; `confirmPatient` is a person's word that it is this patient's. */
  add: async (patientId: string, documentId: string, items: readonly string[], confirmPatient: boolean) => {
    const answer = await apiClient.request(`${documentAt(patientId, documentId)}/add`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ items, confirmPatient }),
    });
    // The chosen items can be of several kinds, so one call announces all these areas, whatever
    // was really added or skipped.
    emitDataChanged(['allergies', 'conditions', 'immunization', 'patients'], 'update');
    const { added, skipped } = expectRecord(inner(answer, 'added'));
    return { added: listOf(added), skipped: listOf(skipped) };
  },
  /** What of a summary belongs into the reply to a referral. */
  counterReferralDraft: async (patientId: string, documentId: string): Promise<Fields> => {
    const address = `${documentAt(patientId, documentId)}/counter-referral-draft`;
    return expectRecord(await apiClient.get(address, undefined, { _noMerge: true, noOffline: true }));
  },
};

/**
 * Compares the whole string, so a type with a parameter after it, such as a charset, does not
 * match.
 */
export const isFhirSummaryDocument = ({ mimeType }: Pick<PreviousUpload, 'mimeType'>): boolean =>
  mimeType === 'application/fhir+json';

/** Doctors and nurses judge what belongs into the record. */
export function canReviewOverseasSummary(user: Parameters<typeof getUserRoleGroups>[0]): boolean {
  const groups = getUserRoleGroups(user);
  return groups.has('doctor') || groups.has('nurse');
}

/**
 * Either sign is enough: "summary.JSON" passes with an empty type, and "application/fhir+json"
 * passes under any name. The content is not looked at.
 */
export const isJsonSummaryFile = ({ name, type }: Pick<File, 'name' | 'type'>): boolean =>
  /\.json$/i.test(name) || type.includes('json');
