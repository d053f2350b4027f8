import { normalizeRoleName } from '#core/kit/roles';

/** Who reads answers that a form calls sensitive, besides whoever has written them: doctors, and no administrator as such. */
export const seesSensitiveAnswers = (roles: readonly string[]): boolean =>
  roles.some(role => /doctor|physician|medical officer/.test(normalizeRoleName(role)));
