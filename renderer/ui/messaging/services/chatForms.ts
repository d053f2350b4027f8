import { ApiError } from '#core/http/ApiError';
import { isWebPage, markOffline, otherServer } from '#core/http/exchange';
import { API_BASE_URL, ensureToken, getAuthToken } from '#core/http/request';
import { type Fields, isRecord } from '#core/kit/answers';
import { timeFor } from '#core/offline/syncRules';
import { getFacilityId } from '#core/session/sessionStore';

const LEAST_PATIENCE_MS = 60_000;

const sizeOf = (form: FormData): number =>
  [...form.values()].reduce((sum, value) => sum + (value instanceof Blob ? value.size : value.length), 0);

const readJson = async (response: Response): Promise<Fields> => {
  const body: unknown = await response.json().catch(() => ({}));
  return isRecord(body) ? body : {};
};

/** Sends a form with a file, which neither waits in the queue nor is cached. `what` begins its error texts. */
export async function sendForm(method: 'POST' | 'PATCH', path: string, form: FormData, what: string) {
  ensureToken();
  const token = getAuthToken();
  const facilityId = getFacilityId();
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), Math.max(LEAST_PATIENCE_MS, timeFor(sizeOf(form))));
  try {
    const response = await fetch(API_BASE_URL + path, {
      method,
      body: form,
      signal: controller.signal,
      // The browser adds the content type with the form's boundary.
      headers: {
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(facilityId && { 'x-facility-id': facilityId }),
      },
    }).catch(error => {
      throw markOffline(error);
    });
    // The sign-in page of a guest network answers everything with success.
    if (response.ok && isWebPage(response.headers)) throw otherServer();
    const body = await readJson(response);
    if (response.ok) return body;
    const { status } = response;
    throw new ApiError(String(body.message || `${what} failed (${status})`), { status, data: body });
  } catch (error) {
    if (!controller.signal.aborted) throw error;
    throw new Error(`${what} timed out. Please check your connection and try again.`);
  } finally {
    clearTimeout(timer);
  }
}

/** A form of the given values; what is undefined is left out, what is empty goes along. */
export function formOf(fields: Record<string, string | Blob | undefined>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value !== undefined) form.append(name, value);
  return form;
}
