/*
 * Builds the sentences shown after adopting a pack or a single template; both share the warning
 * about places that can't be limited to a department.
 */
import { counted } from '#core/display/counts';
import type { adoptedPackOf } from '../services/formLibrary';

/**
 * Starts with a blank so it can be appended directly; an empty list adds nothing.
 */
const notLimitedText = (places: readonly string[]) =>
  places.length > 0
    ? ` ${places.join(', ')} can't be limited to one department, so the form shows there for everyone.`
    : '';

/** What came of taking over a whole pack. */
export function packText({
  created,
  department,
  notLimited,
  failed,
}: ReturnType<typeof adoptedPackOf>): string {
  // Failures are separated by semicolons, each with its reason in brackets.
  const lost =
    failed.length > 0
      ? ` ${failed.length} could not be adopted: ${failed.map(({ name, reason }) => `${name} (${reason})`).join('; ')}.`
      : '';
  return `${counted(created, 'draft')} made for ${department}.${notLimitedText(notLimited)}${lost}`;
}

export const adoptedText = (name: string, department: string, notLimited: readonly string[]): string =>
  `Draft “${name}” made for ${department}.${notLimitedText(notLimited)}`;
