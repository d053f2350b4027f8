/*
 * Fetches the PDF report of one visit with the person's token and time zone, and pairs it with a
 * file name to save it under. Failures are thrown as an Error with a message meant for reading. A
 * separate helper turns a Blob into bare base64.
 */
import { API_BASE_URL } from '#core/config/settings';
import { dataUrlOf } from '#core/files/dataUrl';
import { fileOf } from '#core/http/downloads';
import { ensureToken, getAuthToken, getBrowserTz } from '#core/http/request';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { path, queryOf } from '#core/kit/paths';

export interface VisitSummary {
  pdf: Blob;
  fileName: string;
}

const UNREACHABLE = 'Could not reach Velto to make the report. Check the connection and try again.';

function nameOf(answer: Response, visitId: string): string {
  const header = answer.headers.get('content-disposition') ?? '';
  // A header with filename="a.pdf" gives a.pdf; without the header, or with a blank name, visit 7
  // becomes visit-summary-7.pdf.
  return /filename="?([^";]+)/i.exec(header)?.[1]?.trim() || `visit-summary-${visitId}.pdf`;
}

/** The report of one visit as the server lays it out. Long ones take their time, so there is no limit to it. */
export async function fetchVisitSummary(visitId: string, signal?: AbortSignal): Promise<VisitSummary> {
  ensureToken();
  const token = getAuthToken();
  const headers = { Accept: 'application/pdf', ...(token && { Authorization: `Bearer ${token}` }) };
  const address = path`/documents/pdf/visit-summary/${visitId}` + queryOf({ tz: getBrowserTz() || 'UTC' });
  let answer: Response;
  let pdf: Blob | undefined;
  let said: unknown;
  try {
    answer = await fetch(API_BASE_URL + address, { cache: 'no-store', headers, signal });
    if (answer.ok) pdf = await fileOf(answer);
    else said = await answer.json().catch(() => undefined);
  } catch {
    // Reading the PDF body is inside the try as well, so a connection lost halfway ends here too.
    throw new Error(UNREACHABLE);
  }
  if (pdf) return { pdf, fileName: nameOf(answer, visitId) };
  // A message list of "a" and "b" becomes "a; b". A body that is itself a string is shown as it
  // stands; other shapes go to apiErrorMessage.
  const message = isRecord(said) && Array.isArray(said.message) ? said.message.join('; ') : said;
  const unnamed = `Could not make the report (${answer.status}).`;
  throw new Error(typeof message === 'string' ? message : apiErrorMessage({ data: said }, unnamed));
}

export const base64Of = async (file: Blob): Promise<string> => (await dataUrlOf(file)).replace(/^[^,]*,/, '');
