import { isOfflineError, statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { type Ids, type RouteTable, routeCalls } from '#core/kit/routeCalls';
import { CUSTOM_FORM_ROUTES } from './customFormRoutes';
import { unwrapEnvelope } from './offlineForms';

/** The payload of an answer about own forms. */
export const unwrapCustomFormsAnswer = <T = unknown>(answer: unknown): T => unwrapEnvelope(answer) as T;

/** Calls that are answered by the server alone: nothing of them is cached or queued. */
export function onServer<Route extends string>(table: RouteTable<Route>) {
  const { addressOf, readNow, online } = routeCalls(table, {});
  return {
    addressOf,
    ask: async <T = unknown>(route: Route, ids?: Ids, query?: object): Promise<T> =>
      unwrapCustomFormsAnswer<T>(await readNow(route, ids, query)),
    tell: async <T = unknown>(route: Route, ids?: Ids, body?: object): Promise<T> =>
      unwrapCustomFormsAnswer<T>(await online(route, ids, body)),
  };
}

export const { addressOf, read, readNow, write } = routeCalls(CUSTOM_FORM_ROUTES, {});
export const { ask, tell } = onServer(CUSTOM_FORM_ROUTES);

const OFFLINE = 'There is no connection to the server. Please try again when you are online.';

/** What every screen of own forms says about a failure. */
export function customFormsErrorText(error: unknown): string {
  const hasOwnWords = isRecord(error) && isRecord(error.data) && Boolean(error.data.message);
  // "Failed to fetch" helps nobody.
  if (error instanceof TypeError) return OFFLINE;
  if (isOfflineError(error) && !hasOwnWords && !error.message) return OFFLINE;
  return apiErrorMessage(error, 'Something went wrong with this form. Please try again.');
}

/** Who may not see the forms of a place has none there; a session that ended or a busy server says nothing of them. */
export const hasNoForms = (error: unknown): boolean => [403, 404].includes(statusOf(error) ?? 0);
