import { isOfflineError, statusOf } from '#core/http/ApiError';
import { asText, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';

/** Proof that a second person has signed in. It belongs to the one write that follows, and is kept nowhere. */
export interface WitnessVerification {
  witnessToken: string;
  witnessUserId: string;
  witnessName: string;
  /** As they typed it. */
  email: string;
}

const SAME_PERSON = 'The witness must be a different user. You cannot witness your own action.';
const NO_CONNECTION = 'No connection. A witness cannot be verified offline.';

/** The server's answer in one shape; fails where it holds no token. */
export function witnessOf(answer: unknown, email: string): WitnessVerification {
  const body = recordOf(answer) ?? {};
  const witnessToken = asText(firstOf(body.witnessToken, body.token, body.accessToken));
  if (!witnessToken) throw new Error('The server did not return a witness token. Please try again.');
  return {
    witnessToken,
    witnessUserId: asText(firstOf(body.witnessUserId, body.witnessId, body.userId)),
    witnessName: asText(firstOf(body.witnessName, body.name)) || email,
    email,
  };
}

const codeOf = (error: unknown) => {
  if (!isRecord(error)) return '';
  return asText(firstOf(error.code, isRecord(error.data) ? error.data.code : undefined));
};

/** Why somebody could not witness, in words for the two people at the desk. */
export function witnessProblem(error: unknown): string {
  if (isOfflineError(error)) return NO_CONNECTION;
  // The server refuses the own credentials too, which would read as a wrong password.
  if (/self|same/i.test(codeOf(error)) || statusOf(error) === 400) return SAME_PERSON;
  if ([401, 403].includes(statusOf(error) ?? 0)) return 'Those credentials were not accepted.';
  return apiErrorMessage(error, 'Could not verify the witness. Please try again.');
}
