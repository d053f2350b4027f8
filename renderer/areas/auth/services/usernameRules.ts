import { asText } from '#core/kit/answers';

const SHORTEST = 3;
const LONGEST = 16;

export const USERNAME_RULE_TEXT = '3–16 chars: lowercase letters, numbers, and underscore only.';

/** What is wrong with a user name; an empty one is fine unless it is required. */
export function validateUsername(value: unknown, { required = false } = {}): string | undefined {
  const name = asText(value);
  if (!name) return required ? 'Username is required.' : undefined;
  if (name.length < SHORTEST) return `Username must be at least ${SHORTEST} characters.`;
  if (name.length > LONGEST) return `Username must be at most ${LONGEST} characters.`;
  if (/[^a-z0-9_]/.test(name)) return 'Only lowercase letters, numbers, and underscores are allowed.';
  return undefined;
}

/** The nearest user name to what was typed; it may still be too short. */
export const sanitizeUsername = (value: unknown): string =>
  asText(value)
    .toLowerCase()
    .replace(/[^a-z0-9_]/g, '')
    .slice(0, LONGEST);
