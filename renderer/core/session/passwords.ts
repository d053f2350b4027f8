/*
 * Checks what a new password lacks and carries out a reset in two steps: a code is requested for
 * an account, then sent back with the new password. Incomplete input is refused with an ApiError
 * before any request is made.
 */
import { ApiError } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { identifierFields, postAuthJson } from './authCalls';

/**
 * The s flag lets the dot match line breaks too. Letters count only within a-z and A-Z, so 'é' is
 * no lowercase letter here, and '#' is no special character.
 */
const PASSWORD_RULES: readonly [RegExp, string][] = [
  [/^.{8,}$/s, 'At least 8 characters'],
  [/[a-z]/, 'One lowercase letter'],
  [/[A-Z]/, 'One uppercase letter'],
  [/[0-9]/, 'One number'],
  [/[@$!%*?&]/, 'One special character (@$!%*?&)'],
];

/** What a new password still lacks; an empty list accepts it. */
export const checkPasswordRules = (password: string): string[] =>
  PASSWORD_RULES.filter(([rule]) => !rule.test(password)).map(([, text]) => text);

export async function requestPasswordReset({
  emailOrUsername,
}: {
  emailOrUsername: string;
}): Promise<Fields> {
  if (!emailOrUsername) throw new ApiError('Email or username is required');
  return postAuthJson('/auth/forgot-password', identifierFields(emailOrUsername));
}

export interface PasswordReset {
  otpCode: string;
  newPassword: string;
  confirmPassword: string;
  /**
   * The one field whose absence does not stop the reset.
   */
  emailOrUsername?: string;
}

export async function resetPasswordWithOtp({
  otpCode,
  newPassword,
  confirmPassword,
  emailOrUsername,
}: PasswordReset): Promise<Fields> {
  if (!otpCode || !newPassword || !confirmPassword) {
    throw new ApiError('OTP code, new password, and confirm password are required');
  }
  if (newPassword !== confirmPassword) throw new ApiError('Passwords do not match');
  const passwords = { otpCode, newPassword, confirmPassword };
  return postAuthJson('/auth/reset-password', { ...passwords, ...identifierFields(emailOrUsername) });
}
