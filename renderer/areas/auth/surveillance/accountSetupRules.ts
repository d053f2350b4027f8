import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { twoDigits } from '#core/kit/words';

export const SETUP_CODE_LIFETIME_SECONDS = 600;
export const SHORTEST_PASSWORD = 16;

const GOVERNMENT_DOMAIN = /\.(gov|gov\.[a-z]{2,}|gob\.[a-z]{2,}|mil)$/i;

/** Only addresses of governments are invited; the server has the last word. */
export function isGovernmentEmail(address: string): boolean {
  const [, domain = ''] = address.split('@');
  return GOVERNMENT_DOMAIN.test(domain.trim());
}

const REGISTERED = 'This email is already registered. Please sign in instead.';
const isRegistered = (error: unknown, message: string) =>
  statusOf(error) === 409 || /already registered/i.test(message);

export function inviteErrorText(error: unknown): string {
  const message = apiErrorMessage(error, 'Validation failed. Please check your email and token.');
  return isRegistered(error, message) ? REGISTERED : message;
}

/** Why the code was not taken. */
export function codeErrorText(error: unknown): string {
  const message = apiErrorMessage(error, 'Setup failed. Please try again.');
  if (isRegistered(error, message)) return REGISTERED;
  return /invalid|expired|otp/i.test(message)
    ? 'Invalid or expired OTP. Please request a new code.'
    : message;
}

/** Why the account was not created: a refused password, say, has nothing to do with the code. */
export function completionErrorText(error: unknown): string {
  const message = apiErrorMessage(error, 'Setup failed. Please try again.');
  return isRegistered(error, message) ? REGISTERED : message;
}

/** 65 seconds are "01:05". */
export const countDownText = (seconds: number): string =>
  [Math.floor(seconds / 60), seconds % 60].map(part => twoDigits(part)).join(':');
