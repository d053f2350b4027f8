export interface ApiErrorDetails {
  /** HTTP status; only when the server answered. */
  status?: number;
  /** The server's body; an empty record when it was not JSON. */
  data?: Record<string, unknown>;
  code?: string;
  isForbidden?: boolean;
  forbiddenMessage?: string;
  /** The call never reached a working server: no connection, time-out, 408, 503 or 504. */
  isOffline?: boolean;
  isTimeout?: boolean;
  /** A write of which nobody knows whether its server got it. */
  mayHaveArrived?: boolean;
  /** The platform's own text where `message` was replaced by one for people. */
  originalMessage?: string;
  /** How many writes still wait, on a refused sign-out. */
  pendingSyncCount?: number;
}

/** The one shape in which failed calls reach services and screens; `message` may be shown as it is. */
export class ApiError extends Error implements ApiErrorDetails {
  override name = 'ApiError';
  declare status?: number;
  declare data?: Record<string, unknown>;
  declare code?: string;
  declare isForbidden?: boolean;
  declare forbiddenMessage?: string;
  declare isOffline?: boolean;
  declare isTimeout?: boolean;
  declare mayHaveArrived?: boolean;
  declare originalMessage?: string;
  declare pendingSyncCount?: number;

  constructor(message: string, details: ApiErrorDetails = {}) {
    super(message);
    Object.assign(this, details);
  }
}

export function isOfflineError(error: unknown): error is ApiError {
  return error instanceof Error && (error as ApiError).isOffline === true;
}

const SIGNED_OUT = 'SIGNED_OUT';

/** A call that was not sent, because its user has gone since it was asked for. */
export const userGone = (): ApiError =>
  new ApiError('Your session has ended. Please sign in again.', {
    isOffline: true,
    code: SIGNED_OUT,
    originalMessage: 'Its user is no longer signed in',
  });

/** Its session had ended, before it left or by its server's word: nothing was done. */
export const isSignedOut = (error: unknown): boolean =>
  statusOf(error) === 401 || (error instanceof ApiError && error.code === SIGNED_OUT);

/** What follows the sentence about a failed write, where nobody can say that nothing was saved. */
export const unheardNote = (error: unknown): string =>
  error instanceof ApiError && error.mayHaveArrived
    ? ' It may have been saved anyway: look before you enter it again.'
    : '';

/** What failed, without what to do next: for a form that says so itself, since pressed again there it counts once. */
export const withoutAdvice = (text: string): string =>
  text.replace(/ It may (have been saved anyway|still be completing)[^.]*\./g, '');

export function statusOf(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null) return undefined;
  const { status, response } = error as { status?: unknown; response?: { status?: unknown } };
  const found = status ?? response?.status;
  return typeof found === 'number' ? found : undefined;
}

/** The word for a write whose record somebody has changed meanwhile: its author decides anew. */
export const CHANGED_MEANWHILE = 'CHANGED_MEANWHILE';

/**
 * The same failure in other words: screens still see whether it was a refusal, whether it may have arrived, and whether
 * they have to look at the record again.
 */
export function inOtherWords(error: unknown, message: string, more: ApiErrorDetails = {}): ApiError {
  const { isTimeout, mayHaveArrived, code }: ApiErrorDetails = error instanceof ApiError ? error : {};
  return new ApiError(message, {
    status: statusOf(error),
    isOffline: isOfflineError(error),
    isTimeout,
    mayHaveArrived,
    ...(code === CHANGED_MEANWHILE && { code }),
    ...more,
  });
}

/** Neither a session that has ended nor a server that is busy says anything of what was asked. */
const NO_DECISION = [401, 408, 429];

/** Whether the server has decided against it. */
export function isRefusal(error: unknown): boolean {
  const status = statusOf(error) ?? 0;
  return status >= 400 && status < 500 && !NO_DECISION.includes(status);
}

/** Whether a write was refused because its department is disabled or read-only. */
export function isDepartmentRefusal(error: unknown): boolean {
  const code = (error as ApiError | null | undefined)?.data?.code;
  return code === 'DEPARTMENT_DISABLED' || code === 'DEPARTMENT_READ_ONLY';
}
