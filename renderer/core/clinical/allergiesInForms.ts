import { asText, inside } from '#core/kit/answers';
import { listedAllergies, namesNoAllergy } from './allergyState';
import { namesSomething } from './allergyWords';

interface Asked {
  code?: string;
  label?: unknown;
  type: string;
  options?: readonly { value: string; label: string }[];
  conditional?: unknown;
}

const TYPED = ['text', 'textarea'];
const CHOSEN = ['radio', 'select', 'checkbox', 'multiselect'];

const NAMES_ALLERGIES = /allerg/i;
/** Of the family, what was done about them, or a cold in spring. */
const OF_SOMETHING_ELSE =
  /famil|relative|mother|father|checked|asked|confirm|verif|wrist|band|reaction|rhinit|conjunctiv|dermat|since|when/i;

const isAboutAllergies = ({ label }: Asked) =>
  NAMES_ALLERGIES.test(asText(label)) && !OF_SOMETHING_ELSE.test(asText(label));

/** Whether a question wants the names of allergies; "Which" may stand below "Any allergies?". */
export function asksForAllergies(field: Asked, beside: readonly Asked[] = [], part = ''): boolean {
  if (/famil/i.test(part)) return false;
  if (CHOSEN.includes(field.type)) return isAboutAllergies(field);
  const above = beside.find(({ code }) => code && code === inside(field.conditional).field);
  return (
    TYPED.includes(field.type) &&
    (isAboutAllergies(field) ||
      (above !== undefined &&
        isAboutAllergies(above) &&
        /^(?:which|what|name|list)/i.test(asText(field.label))))
  );
}

/** The names that were given; nothing of "none known" or a mere "yes". */
export function allergiesIn(answer: unknown, { type, options = [] }: Asked): string[] | undefined {
  const told = TYPED.includes(type)
    ? listedAllergies(asText(answer))
    : options.filter(({ value }) => [answer].flat().includes(value)).map(({ label }) => label);
  const named = told.filter(
    name => !namesNoAllergy(name) && !/^\W*(?:yes|no|other|not)\b/i.test(name) && namesSomething(name),
  );
  return named.length > 0 ? named : undefined;
}
