import { isOfflineError } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { path } from '#core/kit/paths';
import { CUSTOM_FORM_ROUTES, type CustomFormRoute, type RouteValues } from './customFormRoutes';
import { unwrapEnvelope } from './offlineForms';

/** The payload of an answer about own forms. */
export const unwrapCustomFormsAnswer = <T = unknown>(answer: unknown): T => unwrapEnvelope(answer) as T;

/** The address of a route, with its names put in. */
export function addressOf<Route extends CustomFormRoute>(route: Route, values: RouteValues<Route>): string {
  const given = values as Record<string, string | number>;
  return CUSTOM_FORM_ROUTES[route].replace(/:(\w+)/g, (_, name: string) => path`${given[name] ?? ''}`);
}

const OFFLINE = 'There is no connection to the server. Please try again when you are online.';

/** What every screen of own forms says about a failure. */
export function customFormsErrorText(error: unknown): string {
  const hasOwnWords = isRecord(error) && isRecord(error.data) && Boolean(error.data.message);
  // "Failed to fetch" helps nobody.
  if (error instanceof TypeError) return OFFLINE;
  if (isOfflineError(error) && !hasOwnWords && !error.message) return OFFLINE;
  return apiErrorMessage(error, 'Something went wrong with this form. Please try again.');
}
