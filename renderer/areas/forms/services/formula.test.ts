/*
 * These tests pin down how a formula is read and what it gives. Each table pairs a formula with
 * its expected outcome, and all rows are compared in one go, so a failure shows which formulas
 * differ. The first table goes through the parser alone and checks message and position, the
 * second evaluates against one fixed set of answers and one fixed clock, and the last test checks
 * the names that a formula uses.
 */
import { expect, test } from 'vitest';
import { ExpressionError, evaluateFormula, formulaReferences, parseFormula } from './formula';

/**
 * An empty result means that the formula could be read. An error of another class gets a text of
 * its own, so that a crash in the parser cannot pass for a proper message.
 */
function problemOf(formula: string): string {
  try {
    parseFormula(formula);
    return '';
  } catch (error) {
    const { message, position } = error as ExpressionError;
    return error instanceof ExpressionError ? `${message} @${position}` : 'another error';
  }
}

test('a formula that cannot be read says what is wrong, and where', () => {
  const nested = (levels: number) => '('.repeat(levels) + 1 + ')'.repeat(levels);
  // Several rows sit right at a limit. 249 times "1 " and "+1" make exactly 500 characters, so the
  // length passes and the second number is the problem. 100 names joined by "+" make 199 nodes,
  // 101 make 201.
  const cases: [formula: string, problem: string][] = [
    ['   ', 'Formula is empty @0'],
    [`${'1 '.repeat(249)}+1`, 'Unexpected "1" @2'],
    [`1${' '.repeat(499)}`, ''],
    [`1${' '.repeat(500)}`, 'Formula is longer than 500 characters @500'],
    ['1 +', 'Formula ends too early @3'],
    ['(1 + 2', 'Expected ")" @6'],
    ['min(1 2)', 'Expected ")" @6'],
    ['a = b', 'Unexpected character "=" @2'],
    ['1 + + %', 'Unexpected character "%" @6'],
    ['a < b < c', 'Unexpected "<" @6'],
    ["x == 'ab", 'Unclosed text in quotes @5'],
    ['1 + foo(1)', 'Unknown function "foo" @4'],
    ['constructor(1)', 'Unknown function "constructor" @0'],
    ['round()', 'round() takes 1 to 2 values @0'],
    ['abs()', 'abs() takes 1 value @0'],
    ['age_years(1)', 'age_years() takes 0 values @0'],
    [nested(25), ''],
    [nested(26), 'Formula is nested too deeply @26'],
    [Array(100).fill('a').join('+'), ''],
    [Array(101).fill('a').join('+'), 'Formula is too long or complicated @201'],
  ];
  expect(cases.map(([formula]) => problemOf(formula))).toEqual(cases.map(([, problem]) => problem));
});

test('a formula gives what its author expects, and no value where an answer is missing', () => {
  const answers = {
    weight: '70',
    height: 175,
    blank: ' ',
    several: ['b', 'a'],
    none: [],
    coded: { code: 'A01' },
  };
  // Fixed, since age_years() counts up to this moment: somebody born on 29 February 2004 is 22 on
  // 1 March 2026, but still 21 on 28 February.
  const now = new Date('2026-03-01T08:00:00Z');
  const cases: [formula: string, value: unknown][] = [
    ['round(weight / ((height/100) * (height/100)), 1)', 22.9],
    ['2 + 3 * 4 - -1', 15],
    ['8 / 4 / 2', 1],
    ['not 1 == 2', true],
    ['x + 1', null],
    ['blank', null],
    ['x and false', false],
    ['x and true', null],
    ['x or true', true],
    ['true or x', true],
    ["if(x > 1, 'high', 'low')", null],
    ["if(weight >= 70, 'high', 1/0)", 'high'],
    ['1/0', null],
    ["'a' + 1", null],
    ["'12' * 2", 24],
    ["'12 kg' * 2", null],
    ["'5' == 5", true],
    ["true == 'true'", true],
    ['1 == true', false],
    ["not 'no'", true],
    ['TRUE', null],
    ['round(2.5)', 3],
    ['round(-2.5)', -3],
    ['round(1.005, 2)', 1.01],
    ['round(1234.5678, 9)', 1234.5678],
    ['min(3, height, 9)', 3],
    ['max(3, x)', null],
    ["days_between('2024-01-01', '2024-03-01')", 60],
    ["days_between('2024-03-01', '2024-01-01')", -60],
    ["days_between('12', '2024-01-01')", null],
    ['several', 'b'],
    ['none', null],
    ['coded', null],
    ['constructor', null],
    ['age_years()', 22],
    ['a = b', null],
  ];
  const options = { patientBirthDate: '2004-02-29', now };
  expect(cases.map(([formula]) => [formula, evaluateFormula(formula, answers, options)])).toEqual(cases);
  expect(
    evaluateFormula('age_years()', {}, { patientBirthDate: '2004-02-29', now: new Date('2026-02-28') }),
  ).toBe(21);
  expect(evaluateFormula('age_years()', {}, { patientBirthDate: '2027-01-01', now })).toBeNull();
});

test('a formula names its questions once each, from left to right', () => {
  // The last "min" has no bracket after it, so it is a question and not the function.
  const tree = parseFormula('min(weight, 3) / ((height/100) * (height/100)) + min');
  expect(formulaReferences(tree)).toEqual(['weight', 'height', 'min']);
});
