import { isRecord } from './answers';

/** The one sentence that a screen shows for a caught error: the server's own words where there are any. */
export function apiErrorMessage(
  error: unknown,
  fallback = 'Something went wrong. Please try again.',
): string {
  if (!isRecord(error)) return fallback;
  const body = error.data ?? (isRecord(error.response) ? error.response.data : undefined);
  const message = (isRecord(body) ? body.message : undefined) ?? error.message;
  const text = Array.isArray(message) ? message.filter(item => typeof item === 'string').join('. ') : message;
  return typeof text === 'string' && text.trim() ? text : fallback;
}

/** The person may not do or see it: trying again changes nothing. */
export const isForbidden = (error: unknown): boolean =>
  isRecord(error) && (error.isForbidden === true || error.status === 403);
