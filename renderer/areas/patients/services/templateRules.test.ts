/*
 * Holds the rules for values read from paper in tables of input and expected result. The parsers
 * for dates, times and numbers come first, then the matching of options, the message for a single
 * field and finally the check of a whole instance. Messages are compared word for word, so a
 * changed wording in the rules has to be changed here as well.
 */
import { describe, expect, test } from 'vitest';
import type { RecognitionTemplate, TemplateField, TemplateInstance } from './documentReviewRecord';
import { parsePaperDate, parsePaperNumber, parsePaperTime, sameAsRecord, splitDateTime } from './paperValues';
import { checkInstance, fieldProblem, isNoKnownAllergies, matchOption } from './templateRules';

// Days that do not exist, such as 31 April or 29 February 2023, are turned down and do not roll
// over into the next month. Vague text gives undefined, never a guess.
test.each([
  ['5.3.24', '2024-03-05'],
  ['5/3-2024', '2024-03-05'],
  ['2024-3-5', '2024-03-05'],
  ['1/1/27', '2027-01-01'],
  ['1/1/28', '1928-01-01'],
  ['31/04/2024', undefined],
  ['29 02 2023', undefined],
  ['about 1960', undefined],
])('the date "%s" is %s', (text, date) => {
  // The clock is set to 1 June 2026 (months count from 0), because the century of a two-digit year
  // depends on today: seen from there, 27 is 2027 but 28 is 1928.
  expect(parsePaperDate(text, new Date(2026, 5, 1))).toBe(date);
});

// Noon and midnight are the traps: "12 am" is 00:00 while "12.30pm" stays 12:30. Minutes need two
// digits, and 24:00 is no time of day.
test.each([
  ['2pm', '14:00'],
  ['12 am', '00:00'],
  ['12.30pm', '12:30'],
  ['0930', '09:30'],
  ['9:5', undefined],
  ['13pm', undefined],
  ['24:00', undefined],
])('the time "%s" is %s', (text, time) => {
  expect(parsePaperTime(text)).toBe(time);
});

// A comma is a decimal sign and a space may group thousands. So "150,000" is turned down as
// ambiguous, and "120 80" because 80 is no group of three. "<110" and "3+" would lose their
// meaning as bare numbers.
test.each([
  ['12 kg', 12],
  ['1,5', 1.5],
  ['-2', -2],
  ['150 000', 150_000],
  ['120/80', undefined],
  ['120 80', undefined],
  ['150,000', undefined],
  ['<110', undefined],
  ['3+', undefined],
  ['Negative', undefined],
])('the number in "%s" is %s', (text, number) => {
  expect(parsePaperNumber(text)).toBe(number);
});

// Spaces inside a date must not be taken for the start of the time: "5 3 2024" is all date and
// leaves the time empty.
test.each([
  ['05/03/2024 14:30', '05/03/2024', '14:30'],
  ['2024-03-05T2pm', '2024-03-05', '2pm'],
  ['5 3 2024', '5 3 2024', ''],
  ['5 3 2024, 9.15 am', '5 3 2024', '9.15 am'],
])('the moment "%s" has two parts', (text, date, time) => {
  expect(splitDateTime(text)).toEqual({ date, time });
});

// Spacing, case and a leading plus may differ, but "123-45" and "12345" stay different. Two empty
// values are not the same, as there is nothing to agree on.
test.each([
  ['2020-03-05', '5/3/2020', true],
  ['Six  Mile', 'six mile', true],
  ['712 3456', '+7123456', true],
  ['123-45', '12345', false],
  ['', '', false],
  ['Kila', 'Kilo', false],
])('record "%s" and paper "%s": same is %s', (record, paper, same) => {
  expect(sameAsRecord(record, paper)).toBe(same);
});

/**
 * The values are the labels in lower case, which is why the expected results below read 'male' or
 * 'a-'.
 */
const options = (...labels: string[]) => labels.map(label => ({ value: label.toLowerCase(), label }));
const field = (type: string, more: Partial<TemplateField> = {}): TemplateField => ({
  code: 'f',
  label: 'Field',
  type,
  ...more,
});

test('an option is named by value, label or abbreviation, never by a guess', () => {
  const sex = field('choice', { options: options('Male', 'Female') });
  const group = field('choice', { options: options('A+', 'A-', 'AB+') });
  const finding = field('choice', { options: options('Normal', 'Abnormal') });
  expect([matchOption(sex, 'M'), matchOption(sex, ' FEMALE '), matchOption(sex, 'x')]).toEqual([
    'male',
    'female',
    undefined,
  ]);
  // "A" begins several blood groups, and labels with signs are never matched by their beginning
  // anyway.
  expect([matchOption(group, 'a-'), matchOption(group, 'A')]).toEqual(['a-', undefined]);
  // Only "Normal" begins with "No", so without the rule against two letters a denial would turn
  // into a finding.
  expect(matchOption(finding, 'No')).toBeUndefined();
  // Underscore and hyphen between letters both become a space, so the two spellings meet.
  expect(
    matchOption(field('choice', { options: [{ value: 'de_facto', label: 'De facto' }] }), 'de-facto'),
  ).toBe('de_facto');
});

// An undefined result means that the value is accepted. That includes a type without a rule, such
// as signature, and a choice whose options are missing or come from elsewhere. Where several rules
// are broken, the first one speaks: 2.5 is reported as not whole although it is also below 5.
test.each<[TemplateField, string, string | undefined]>([
  [field('text', { maxLength: 3 }), 'abcd', 'Field: at most 3 characters'],
  [field('integer', { min: 5 }), '2.5', 'Field: must be a whole number'],
  [field('integer', { min: 5 }), '2', 'Field: at least 5'],
  [field('number', { max: 45 }), '37,2 °C', undefined],
  [field('number'), '120/80', 'Field: "120/80" is not a number'],
  [field('date'), '03/2019', 'Field: "03/2019" is not a full date — enter day, month and year (dd/mm/yyyy)'],
  [field('date'), 'soon', 'Field: "soon" is not a date (dd/mm/yyyy)'],
  [field('datetime'), '5/3/2024', 'Field: add the time (the paper gives only the date)'],
  [field('datetime'), 'noon', 'Field: "noon" is not a date and time (dd/mm/yyyy hh:mm)'],
  [field('boolean'), 'room air', undefined],
  [field('boolean', { options: [{ value: 'true', label: 'Given' }] }), 'given', undefined],
  [field('boolean'), 'maybe', 'Field: "maybe" is not yes or no'],
  [field('choice', { options: options('Mild', 'Severe') }), 'bad', 'Field: "bad" is not one of Mild, Severe'],
  [field('choice', { optionsSource: 'icd10' }), 'bad', undefined],
  [field('choice'), 'bad', undefined],
  [
    field('multichoice', { options: options('Surgery', 'Radiotherapy') }),
    'surgery; herbs / x',
    'Field: "herbs" is not a listed option',
  ],
  [field('phone'), '(675) 7123-4567', undefined],
  [field('phone'), '712', 'Field: too few digits'],
  [field('phone'), 'none', 'Field: "none" is not a phone number'],
  [field('email'), 'a@b', 'Field: "a@b" is not an email address'],
  [field('signature'), 'x', undefined],
])('%j with "%s"', (template, value, problem) => {
  expect(fieldProblem(template, value)).toBe(problem);
});

describe('an instance', () => {
  const template: RecognitionTemplate = {
    code: 'VITALS',
    name: 'Vital signs',
    fields: [
      { code: 'at', label: 'Measured', type: 'date', required: true },
      { code: 'systolic', label: 'Systolic', type: 'integer', requires: 'diastolic' },
      { code: 'diastolic', label: 'Diastolic', type: 'integer' },
    ],
    atLeastOneOf: ['diastolic'],
  };
  // Turns pairs of code and value into an instance, with the fields in the order of the keys. That
  // order decides the order of the messages.
  const read = (values: Record<string, unknown>, more: Partial<TemplateInstance> = {}): TemplateInstance => ({
    instanceId: 'i',
    templateCode: 'VITALS',
    included: true,
    fields: Object.entries(values).map(([code, value]) => ({ code, value })),
    ...more,
  });

  test('says what is missing; a value that is wrong does not count as filled', () => {
    // Messages about single values come first, then those of the template's fields, then the group
    // rule, which has no entry under fieldProblems. Since "low" does not count as filled, it
    // causes three messages: its own, the one on systolic and the group's.
    expect(checkInstance(template, read({ at: 'x', systolic: 120, diastolic: 'low' }))).toEqual({
      fieldProblems: {
        at: 'Measured: "x" is not a date (dd/mm/yyyy)',
        diastolic: 'Diastolic: "low" is not a number',
        systolic: 'Systolic: needs Diastolic too',
      },
      problems: [
        'Measured: "x" is not a date (dd/mm/yyyy)',
        'Diastolic: "low" is not a number',
        'Systolic: needs Diastolic too',
        'Fill at least one of: Diastolic',
      ],
    });
    expect(checkInstance(template, read({ diastolic: 80 })).problems).toEqual(['Measured: required']);
  });

  test('holds nothing that cannot be true: a misread year would hide all later readings', () => {
    const vitals = { ...template, destination: 'vitals' };
    // The first of January two years on is over a year away on whatever day the test runs, and
    // that of this year is never ahead.
    const year = new Date().getFullYear();
    const problems = (values: object, of = vitals) => checkInstance(of, read({ ...values })).problems;
    const pressure = { systolic: 78, diastolic: 124 };
    expect(problems({ at: `1/1/${year + 2}`, ...pressure })).toEqual([
      'Measured: lies in the future',
      'Diastolic: above the systolic one. Were they swapped?',
    ]);
    expect(problems({ at: `1/1/${year}`, systolic: 124, diastolic: 78 })).toEqual([]);
    // A form may hold the day of the next visit.
    const form = { ...template, destination: 'clinical-forms' };
    // The same date passes, because only the destination makes a date one that must have happened.
    expect(problems({ at: `1/1/${year + 2}`, systolic: 124, diastolic: 78 }, form)).toEqual([]);
  });

  test('that is not kept, or only says "no allergies", has none', () => {
    // The allergy rule looks at the instance's own templateCode, so the required date of the
    // vitals template is not asked for either.
    const none = read({ allergen: 'NKDA' }, { templateCode: 'ALLERGY' });
    expect(checkInstance(template, read({}, { included: false })).problems).toEqual([]);
    expect(checkInstance(template, none).problems).toEqual([]);
    expect(checkInstance(undefined, read({})).problems).toEqual(['Unknown template']);
    const said = (value: string) =>
      isNoKnownAllergies(read({ allergen: value }, { templateCode: 'ALLERGY' }));
    expect(['No known drug allergies', 'nil known', 'NKA'].map(said)).toEqual([true, true, true]);
    // An exception after "nil known" names a real allergy, and the line must then be kept.
    expect(['Nil known, except penicillin', 'Nuts'].map(said)).toEqual([false, false]);
  });
});
