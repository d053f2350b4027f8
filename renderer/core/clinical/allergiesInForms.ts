import { asText, inside, recordsIn } from '#core/kit/answers';
import { isKnownAllergen } from './allergyComparison';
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
  /famil|relative|mother|father|check|asked|confirm|review|verif|wrist|band|allerg\w* reaction|^\W*reaction|rhinit|conjunctiv|dermat|since|when|test|treat|taken|severity/i;

const isAboutAllergies = ({ label }: Asked) =>
  NAMES_ALLERGIES.test(asText(label)) && !OF_SOMETHING_ELSE.test(asText(label));

/** "Latex allergy": a yes names it. */
const namedBy = ({ label }: Asked): string | undefined => {
  const name = asText(label)
    .replace(/\b(?:any|known|is|has|the|patient|an?|allerg\w*|to)\b|\W+/gi, ' ')
    .trim();
  return isKnownAllergen(name) ? name : undefined;
};

/** Whether a question wants the names of allergies; "Which" may stand below "Any allergies?". */
export function asksForAllergies(field: Asked, beside: readonly Asked[] = [], part = ''): boolean {
  if (/famil/i.test(part)) return false;
  if ([...CHOSEN, 'boolean'].includes(field.type)) return isAboutAllergies(field);
  const rule = inside(field.conditional);
  const dependsOn = [rule, ...recordsIn(rule.all), ...recordsIn(rule.any)].map(each => each.field);
  const above = beside.find(({ code }) => code && dependsOn.includes(code));
  return (
    TYPED.includes(field.type) &&
    (isAboutAllergies(field) ||
      (above !== undefined &&
        isAboutAllergies(above) &&
        /^(?:which|what|name|list)/i.test(asText(field.label))))
  );
}

/** "Yes: penicillin", "No known drug allergy but latex" */
const BEFORE_NAME =
  /^\W*(?:(?:yes|allergic to)\b\W*|(?:no|nil|none)\b.*?\b(?:but|except(?: for)?|apart from)\s+(?:(?:is )?allergic to\s+)?)+/i;
/** "None documented", "See chart", "Drugs": nothing to compare a medicine with. */
const NAMES_NOTHING =
  /^\W*(?:(?:yes|no|not|none|nil|nope|nothing|den(?:y|ies|ied)|patient den\w+|negative|present|absent|confirmed|active|inactive|known|unable|other|see|as|tbc|ok|normal)\b|(?:(?:drugs?|foods?|medic\w+|environment\w*|allerg\w+|[nxy])\W*)+$)/i;
/** "Known penicillin allergy" begins like one of them. */
const IS_SO = /^\W*(?:known|confirmed|active|present|other)\b/i;
const isNoName = (name: string) => NAMES_NOTHING.test(name) && !(IS_SO.test(name) && isKnownAllergen(name));
const SEVERAL = /\s*(?:\band\b|[&+/])\s*(?![^(]*\))/i;

/** The names that were given; nothing of "none known" or a mere "yes". */
export function allergiesIn(answer: unknown, field: Asked): string[] | undefined {
  const { type, options = [] } = field;
  const chosen = [answer].flat();
  const told = TYPED.includes(type)
    ? listedAllergies(asText(answer).replace(BEFORE_NAME, ''))
    : options.filter(({ value }) => chosen.includes(value)).map(({ label }) => label);
  const isYes = answer === true || told.some(label => /^\W*yes\b/i.test(label));
  const named = (isYes ? [namedBy(field) ?? ''] : told)
    .filter(name => !namesNoAllergy(name))
    .flatMap(name => (isNoName(name) ? [] : name.split(SEVERAL)))
    .filter(name => !isNoName(name) && namesSomething(name));
  return named.length > 0 ? named : undefined;
}

/** "Does the patient have any known drug allergies?" Whoever says yes to "No known allergies" means something else. */
const ASKS_FOR_ANY =
  /\b(?:any|known|is|are|has|have|had|does|do|the|there|patient|client|you|he|she|they|an?|allerg\w*|to|or|and|of|drugs?|foods?|medic\w+|substances?)\b|\W+/gi;
const YES = /^\W*(?:yes|y|positive|present)\W*$/i;

/** Whether somebody has an allergy, and that is all the answer says; nothing where nobody answered. */
export function saysOnlyYes(answer: unknown, field: Asked): boolean | undefined {
  const chosen = [answer].flat().filter(each => typeof each === 'boolean' || asText(each) !== '');
  if (chosen.length === 0 || asText(field.label).replace(ASKS_FOR_ANY, '') !== '') return undefined;
  const { options = [] } = field;
  return chosen.some(
    each => each === true || YES.test(options.find(({ value }) => value === each)?.label ?? asText(each)),
  );
}
