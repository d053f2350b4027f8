/*
 * Judges the values read from paper by the fields of their template. checkInstance runs each value
 * through fieldProblem, which picks a rule by the field's type, and notes the codes whose values
 * passed. Only those values then go into the checks across fields: dates ahead of time, swapped
 * pressures, required fields, fields that need another, and groups of which one must be filled.
 * Problems come back as sentences for the screen; nothing is thrown or changed in the input.
 */
import { isNoKnownAllergy } from '#core/clinical/allergyState';
import { asText } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { NOT_A_NUMBER } from '#core/kit/typedNumber';
import { looksLikeEmail } from '#core/kit/words';
import type { ReadField, RecognitionTemplate, TemplateField, TemplateInstance } from './documentReviewRecord';
import {
  parsePaperBoolean,
  parsePaperDate,
  parsePaperNumber,
  parsePaperTime,
  readPaperNumber,
  splitDateTime,
} from './paperValues';

export interface InstanceCheck {
  /** The first message of each field that has one. */
  fieldProblems: Record<string, string>;
  /** Every message, in the order found. */
  problems: string[];
}

/**
 * Lists are joined by commas, one of the signs at which multichoiceProblem splits them again.
 */
export const textOf = (field: ReadField | undefined): string =>
  Array.isArray(field?.value) ? field.value.map(asText).join(', ') : asText(field?.value);

/** Signs between words say nothing, but those of "A+" and "A-" do. */
const plain = (text: string) =>
  text
    .toLowerCase()
    .trim()
    .replace(/(?<=\p{L})[\s_.-]+(?=\p{L})/gu, ' ');

/**
 * The value of the option that a written text names: by value or label, or by an abbreviation that only one
 * option has ("M" for "Male"). "No" is none: it must never become "Normal".
 */
export function matchOption({ options = [] }: TemplateField, written: string): string | undefined {
  const wanted = plain(written);
  // Blank text is the beginning of every label, so it has to stop here.
  if (!wanted) return undefined;
  const exact = options.find(({ value, label }) => plain(value) === wanted || plain(label) === wanted);
  if (exact) return exact.value;
  // Comes after the exact match, so an option that is really called "No" is still found; only
  // abbreviations of two letters are refused.
  if (wanted.length === 2) return undefined;
  // Only labels of letters and spaces can be abbreviated. Otherwise "A" would name "A+" wherever
  // that is the only group beginning with A.
  const begun = options.filter(({ label }) => /^[\p{L} ]+$/u.test(label) && plain(label).startsWith(wanted));
  // With Male and Female "m" names one option; with Mild and Moderate it names two, and the result
  // is undefined.
  return begun.length === 1 ? begun[0]!.value : undefined;
}

/**
 * Tested against the result of plain, hence lower case only. It must fit the whole text, so "nil
 * known, except penicillin" does not match.
 */
const NO_ALLERGIES =
  /^(nkd?a|nil( known)?|none( known)?|no( known)?( drug| food| medication)? allerg(y|ies))$/;

/** A line that only says that the patient has no allergies: nothing is saved for it. */
export function isNoKnownAllergies({ templateCode, fields }: TemplateInstance): boolean {
  if (!/allerg/i.test(templateCode)) return false;
  const named = fields.find(({ code }) => /^(allergen|allergy|substance|name)$/i.test(code));
  return isNoKnownAllergy(textOf(named)) || NO_ALLERGIES.test(plain(textOf(named)));
}

function textProblem({ maxLength, minLength }: TemplateField, value: string): string | undefined {
  if (maxLength !== undefined && value.length > maxLength) return `at most ${maxLength} characters`;
  if (minLength !== undefined && value.length < minLength) return `at least ${minLength} characters`;
  return undefined;
}

function numberProblem({ type, min, max }: TemplateField, value: string): string | undefined {
  const read = readPaperNumber(value);
  // The reader's own reason is more exact than the general sentence, so it is used where there is
  // one. Only NOT_A_NUMBER falls through to the wording that quotes the value.
  if (read.state === 'unclear') return `"${value}" is ${read.message}`;
  if (read.state === 'refused' && read.message !== NOT_A_NUMBER) return read.message;
  if (read.state !== 'number') return `"${value}" is not a number`;
  const number = read.value;
  if (type === 'integer' && !Number.isInteger(number)) return 'must be a whole number';
  // Both limits are themselves allowed: with min 5 a 5 passes and a 2 does not.
  if (min !== undefined && number < min) return `at least ${min}`;
  if (max !== undefined && number > max) return `at most ${max}`;
  return undefined;
}

function dateProblem(value: string): string | undefined {
  if (parsePaperDate(value)) return undefined;
  // A bare year or month and year, such as "2019" or "03/2019", was read correctly but is
  // incomplete. The message then asks for the rest instead of calling it no date.
  return /^(\d{1,2}[/.-])?\d{4}$/.test(value)
    ? `"${value}" is not a full date — enter day, month and year (dd/mm/yyyy)`
    : `"${value}" is not a date (dd/mm/yyyy)`;
}

function dateTimeProblem(value: string): string | undefined {
  const { date, time } = splitDateTime(value);
  if (!parsePaperDate(date)) return `"${value}" is not a date and time (dd/mm/yyyy hh:mm)`;
  return parsePaperTime(time) ? undefined : 'add the time (the paper gives only the date)';
}

function booleanProblem(field: TemplateField, value: string): string | undefined {
  // An option may give yes or no its own word: "given" finds the option labelled Given, whose
  // value 'true' is then read as yes. It has to be ?? here, since a plain no is false and would be
  // passed over by ||.
  const meant = parsePaperBoolean(value) ?? parsePaperBoolean(matchOption(field, value) ?? '');
  return meant === undefined ? `"${value}" is not yes or no` : undefined;
}

// Without options any text is taken, or nobody could ever put the value right.
const isOpenChoice = ({ allowNew, options = [] }: TemplateField) => allowNew || options.length === 0;

function choiceProblem(field: TemplateField, value: string): string | undefined {
  // With an optionsSource the full list is not at hand, so any text is accepted here.
  if (isOpenChoice(field) || field.optionsSource || matchOption(field, value) !== undefined) return undefined;
  return `"${value}" is not one of ${field.options?.map(({ label }) => label).join(', ')}`;
}

function multichoiceProblem(field: TemplateField, value: string): string | undefined {
  if (isOpenChoice(field)) return undefined;
  const parts = value.split(/[,;/]/).map(part => part.trim());
  // Empty parts, as after a trailing comma, are ignored. Of "surgery; herbs / x" only "herbs" is
  // named; "x" has its turn once that is put right.
  const unknown = parts.find(part => part && matchOption(field, part) === undefined);
  return unknown && `"${unknown}" is not a listed option`;
}

function phoneProblem({ minDigits = 7 }: TemplateField, value: string): string | undefined {
  const number = value.replace(/[\s\-().]/g, '');
  if (!/^\+?\d+$/.test(number)) return `"${value}" is not a phone number`;
  // The plus is not counted as a digit: "(675) 7123-4567" has 11 and passes, "712" has 3 and falls
  // short of the default 7.
  return number.replace('+', '').length < minDigits ? 'too few digits' : undefined;
}

const emailProblem = (value: string) =>
  looksLikeEmail(value) ? undefined : `"${value}" is not an email address`;

/**
 * Chosen by the field's type. A type that is not listed has no rule, and its values are accepted.
 */
const RULES: Record<string, (field: TemplateField, value: string) => string | undefined> = {
  text: textProblem,
  longtext: textProblem,
  integer: numberProblem,
  number: numberProblem,
  date: (_, value) => dateProblem(value),
  datetime: (_, value) => dateTimeProblem(value),
  time: (_, value) => (parsePaperTime(value) ? undefined : `"${value}" is not a time (hh:mm)`),
  boolean: booleanProblem,
  choice: choiceProblem,
  multichoice: multichoiceProblem,
  phone: phoneProblem,
  email: (_, value) => emailProblem(value),
};

/** What is wrong with a written value, as a sentence that begins with the field's name. */
export function fieldProblem(field: TemplateField, value: string): string | undefined {
  // A type such as "constructor" would otherwise find a function that every object inherits.
  const rule = Object.hasOwn(RULES, field.type) ? RULES[field.type] : undefined;
  const problem = rule?.(field, value.trim());
  return problem && `${field.label}: ${problem}`;
}

/** The server that checks the same may stand in another time zone. */
const AHEAD_MS = 24 * 3_600_000;

function liesAhead(value: string, now = timeNow().getTime()): boolean {
  const { date, time } = splitDateTime(value);
  const day = parsePaperDate(date) ?? parsePaperDate(value);
  // Without an offset the text is read as local time, and a date without a time starts at
  // midnight. At 10:00 on 1 June the 2nd is 14 hours ahead and passes, while the 3rd is 38 hours
  // ahead and does not.
  return day !== undefined && Date.parse(`${day}T${parsePaperTime(time) ?? '00:00'}`) > now + AHEAD_MS;
}

/**
 * What can't be true of somebody, though each value could: a year misread in vital signs would make them the newest ones
 * until then, and hide all that follow.
 */
function untrueValues({ destination = '', fields }: RecognitionTemplate, written: (code: string) => string) {
  const isMeasured = /vital/i.test(destination);
  // The pattern covers both date and datetime. Outside vital signs only a patient's date of birth
  // must have happened, since other forms may hold a coming appointment.
  const hasHappened = ({ code, type }: TemplateField) =>
    (isMeasured && /^date/.test(type)) || (destination === 'patients' && code === 'dateOfBirth');
  const ahead = fields.filter(field => hasHappened(field) && liesAhead(written(field.code)));
  const pressure = (name: string) => fields.find(({ code }) => code.toLowerCase().startsWith(name));
  const [upper, lower] = [pressure('systolic'), pressure('diastolic')];
  const read = (field?: TemplateField) => parsePaperNumber(field ? written(field.code) : '');
  // A missing lower value counts as 0 and a missing upper one as Infinity, so 124 alone raises
  // nothing. Equal values pass; 78 over 124 does not. This holds for every destination, not just
  // vital signs.
  const isSwapped = (read(lower) ?? 0) > (read(upper) ?? Infinity);
  return [
    ...ahead.map(({ code, label }) => [code, `${label}: lies in the future`] as const),
    ...(isSwapped && lower
      ? [[lower.code, `${lower.label}: above the systolic one. Were they swapped?`] as const]
      : []),
  ];
}

/**
 * One object for all instances without problems, so callers must not write into it.
 */
const NOTHING: InstanceCheck = { fieldProblems: {}, problems: [] };

export function checkInstance(
  template: RecognitionTemplate | undefined,
  instance: TemplateInstance,
): InstanceCheck {
  // Comes before the question of the template: what is not kept may have an unknown one.
  if (!instance.included || (template && isNoKnownAllergies(instance))) return NOTHING;
  if (!template) return { fieldProblems: {}, problems: ['Unknown template'] };

  const byCode = new Map(template.fields.map(field => [field.code, field]));
  const labelOf = (code: string) => byCode.get(code)?.label ?? code;
  const fieldProblems: Record<string, string> = {};
  const problems: string[] = [];
  // Codes with a value that is neither blank nor wrong. All checks after the first loop rely on
  // it, so it must be complete before they start.
  const filled = new Set<string>();

  for (const read of instance.fields) {
    const field = byCode.get(read.code);
    const value = textOf(read).trim();
    // Blank values are left to the check for required fields below. Codes that the template does
    // not know are passed over.
    if (!field || !value) continue;
    const problem = fieldProblem(field, value);
    if (!problem) filled.add(field.code);
    else {
      // When a code was read twice, the field keeps its first message, while problems lists them
      // all.
      fieldProblems[field.code] ??= problem;
      problems.push(problem);
    }
  }
  // Wrong values look empty to the checks across fields, so one misreading is not compared with
  // other values as well.
  const written = (code: string) =>
    filled.has(code) ? textOf(instance.fields.find(field => field.code === code)).trim() : '';
  for (const [code, problem] of untrueValues(template, written)) {
    fieldProblems[code] = problem;
    problems.push(problem);
  }
  for (const { code, label, required, requires } of template.fields) {
    // A wrong value already has its message and is not also called missing.
    if (required && !filled.has(code) && !fieldProblems[code]) {
      fieldProblems[code] = `${label}: required`;
      problems.push(fieldProblems[code]);
    }
    if (requires && filled.has(code) && !filled.has(requires)) {
      const problem = `${label}: needs ${labelOf(requires)} too`;
      problems.push(problem);
      fieldProblems[code] ??= problem;
    }
  }
  const oneOf = template.atLeastOneOf ?? [];
  // Belongs to the group and not to one field, so it goes into problems alone.
  if (oneOf.length > 0 && !oneOf.some(code => filled.has(code))) {
    problems.push(`Fill at least one of: ${oneOf.map(labelOf).join(', ')}`);
  }
  return { fieldProblems, problems };
}
