import { ApiError, statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { knownIdOf } from './patientReads';

/** The extra block of a summary for work in another country; dates as calendar dates. */
export interface SeasonalWorkerDetails {
  scheme: string;
  schemeDetail: string;
  destination: string;
  employer: string;
  predepartureCheckDate: string;
  insurer: string;
  policyNumber: string;
}

export interface SummaryOptions {
  preset: string;
  /** The kinds of sensitive information that go in; the others stay out. */
  sensitiveCategories: string[];
  seasonalWorker?: SeasonalWorkerDetails;
}

export type SummaryFormat = 'pdf' | 'fhir';

/** What the summary says, in words ready to print. Any list may be missing. */
export interface PatientSummaryPrintModel {
  patient?: { name?: string; sexAge?: string; dob?: string; mrn?: string; ids?: string; address?: string };
  author?: { name?: string; role?: string };
  allergies?: { text?: string; detail?: string }[];
  bloodGroup?: string;
  problems?: { text?: string; code?: string; since?: string }[];
  pastIllnesses?: { text?: string; code?: string; where?: string; date?: string }[];
  medications?: { text?: string; directions?: string; since?: string }[];
  immunizations?: { text?: string; dose?: string; date?: string }[];
  results?: { text?: string; value?: string; date?: string }[];
  vitals?: { line?: string; date?: string };
  procedures?: string[];
  seasonal?: [label: string, value: string][];
}

export interface SummaryPreview {
  print?: PatientSummaryPrintModel;
  /** What the server wants looked at before the summary is issued. */
  checks?: unknown;
}

export interface IssuedSummary {
  id: string;
  documentNumber?: string;
  /** "FHIR" in any case for a file to exchange, anything else for a PDF. */
  format?: string;
  preset?: string;
  createdAt?: string;
  createdByName?: string;
  signed?: boolean;
  revokedAt?: string | null;
  revokedReason?: string | null;
}

const OFFLINE = 'You are offline. A patient summary needs a connection to the server.';

/** Why a summary could not be made, in a sentence. */
export function summaryErrorText(error: unknown): string {
  const message = error instanceof Error ? error.message : '';
  const isConnection = error instanceof TypeError || /failed to fetch|network/i.test(message);
  return isConnection ? OFFLINE : message || 'Something went wrong.';
}

async function post(address: string, body: object): Promise<Blob> {
  try {
    return await apiClient.postBlob(address, body);
  } catch (error) {
    throw new ApiError(summaryErrorText(error), { status: statusOf(error) });
  }
}

const parsed = async (blob: Blob): Promise<unknown> => JSON.parse((await blob.text()) || '{}');

const summaryOf = async (patientId: string) => path`/patients/${await knownIdOf(patientId)}/summary`;

/** Patient summaries for other places: the server puts them together, numbers and signs them. */
export const patientSummaryService = {
  async preview(patientId: string, options: SummaryOptions): Promise<SummaryPreview> {
    const answer = await parsed(await post(`${await summaryOf(patientId)}/preview`, options));
    if (!isRecord(answer)) return {};
    const isWrapped = !('print' in answer) && !('checks' in answer) && isRecord(answer.data);
    return isWrapped ? (answer.data as Fields) : answer;
  },
  /** Issues the summary and gives its file. */
  export: async (
    patientId: string,
    options: SummaryOptions,
    format: SummaryFormat,
    referralId?: string,
  ): Promise<Blob> =>
    post(`${await summaryOf(patientId)}/export`, { ...options, format, ...(referralId && { referralId }) }),
  async history(patientId: string, signal?: AbortSignal): Promise<IssuedSummary[]> {
    const address = `${await summaryOf(patientId)}/history`;
    const answer = await apiClient.get(address, undefined, { _noMerge: true, noOffline: true, signal });
    return expectList<IssuedSummary>(answer);
  },
  withdraw: async (patientId: string, summaryId: string, reason: string): Promise<unknown> =>
    parsed(await post(`${await summaryOf(patientId)}${path`/${summaryId}/withdraw`}`, { reason })),
};
