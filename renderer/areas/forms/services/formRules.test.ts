/*
 * Checks how form rules, validation, column bindings and computed scores behave, on small
 * definitions built inside each test. The earlier tests call the functions of formRules directly.
 * The later ones run whole definitions through `defineForm` and the computation, where visibility
 * and totals depend on each other, before a last test returns to rows. Tests share only the
 * builders `field` and `choice`, and no state passes between them.
 */
import { expect, test } from 'vitest';
import { computeForm, scoreOfEntry } from './formComputation';
import { defineForm, type FormField, type ShowRule } from './formDefinition';
import {
  collectColumnBindings,
  isFieldVisible,
  readColumnBindings,
  rowsAmong,
  validateFormValues,
  validateRows,
} from './formRules';

/**
 * The label equals the code, so expected messages can be read straight off the code, as in "low
 * cannot be below 3". `more` is spread last and may override anything.
 */
const field = (code: string, type = 'text', more: Partial<FormField> = {}): FormField => ({
  code,
  label: code,
  type,
  ...more,
});

test('a show/hide rule holds or not, and a badly made one hides nothing', () => {
  // Number and text forms of one value stand side by side on purpose: 0 counts as not answered,
  // while '0' is a non-empty text and counts as answered.
  const answers = {
    five: '5',
    word: 'abc',
    none: [],
    zero: 0,
    text0: '0',
    several: ['a', 'b'],
    coded: { code: 'i10.9' },
    uncoded: { display: 'x' },
  };
  const rule = (code: string, operator: string, value?: unknown): ShowRule => ({
    field: code,
    operator,
    value,
  });
  // Equality is strict, so '5' is not 5, but comparisons convert first. What cannot be converted
  // holds: 'abc' is "more than" 5. A missing answer fails a comparison instead. Bounds may be
  // swapped, so [10, 2] admits 5, and a single bound lets everything through. Code prefixes ignore
  // case, so 'i10.9' starts with 'I1', and an empty prefix matches nothing. An unknown operator
  // shows the field.
  const cases: [rule: ShowRule | undefined, isShown: boolean][] = [
    [undefined, true],
    [{ all: [] }, true],
    [{ any: [] }, true],
    [
      {
        any: [
          { field: 'five', operator: 'gt', value: 9 },
          { field: 'word', operator: 'is_truthy' },
        ],
      },
      true,
    ],
    [
      {
        all: [
          { field: 'five', operator: 'gt', value: 9 },
          { field: 'word', operator: 'is_truthy' },
        ],
      },
      false,
    ],
    [rule('five', 'equals', 5), false],
    [rule('five', 'equals', '5'), true],
    [rule('several', 'equals', 'b'), true],
    [rule('several', 'not_equals', 'b'), false],
    [rule('several', 'in', ['c', 'a']), true],
    [rule('missing', 'not_equals', 'x'), true],
    [rule('missing', 'gt', 5), false],
    [rule('word', 'gt', 5), true],
    [rule('five', 'gt', ''), true],
    [rule('five', 'between', [10, 2]), true],
    [rule('five', 'between', [6, 10]), false],
    [rule('five', 'between', [10]), true],
    [rule('none', 'is_truthy'), false],
    [rule('zero', 'is_truthy'), false],
    [rule('text0', 'is_truthy'), true],
    [rule('coded', 'code_starts_with', ['', 'I1']), true],
    [rule('uncoded', 'code_starts_with', ['I1']), false],
    [rule('constructor', 'is_truthy'), false],
    [rule('five', 'no_such_operator'), true],
  ];
  // Comparing all results as one list makes a failure show the position of the case that differs.
  expect(cases.map(([conditional]) => isFieldVisible({ conditional }, answers))).toEqual(
    cases.map(([, isShown]) => isShown),
  );
});

test('each answer that cannot be saved gets one message; what nobody can answer blocks nothing', () => {
  const required = { required: true };
  // `letters` needs its empty `validation`, because without one the number check is not reached.
  // `hidden` stays unasked since `low` is 2 and not above 9. `core`, `signature` and `sum` are
  // required, yet nobody can answer them in the form. `column` belongs to a repeating section and
  // is left to `validateRows`.
  const definition = {
    sections: [{ key: 'rows', title: 'Rows', repeating: true }],
    fields: [
      field('empty', 'multiselect', required),
      field('blank', 'text', required),
      field('letters', 'number', { validation: {} }),
      field('low', 'number', { validation: { min: 3 } }),
      field('own', 'number', { validation: { max: 3, errorMessage: 'Not so many' } }),
      field('short', 'text', { validation: { minLength: 3, pattern: '^x' } }),
      field('odd', 'text', { validation: { pattern: '(' } }),
      field('hidden', 'text', { ...required, conditional: { field: 'low', operator: 'gt', value: 9 } }),
      field('core', 'text', { ...required, binding: { kind: 'derived' } }),
      field('signature', 'signature', required),
      field('sum', 'calculated', required),
      field('column', 'text', { ...required, section: 'rows' }),
      field('grid', 'grid', { columns: [field('dose', 'text', required)] }),
    ],
  };
  const answers = {
    empty: [],
    blank: ' ',
    letters: '12a',
    low: 2,
    own: 4,
    short: 'a',
    odd: 'a',
    grid: [{ dose: '1 g' }, {}],
  };
  // `short` breaks both its length and its pattern but reports only the first. `odd` has a pattern
  // that does not compile, which counts as met. The single space in `blank` passes as an answer.
  expect(validateFormValues(definition, answers)).toEqual({
    empty: 'empty is required',
    letters: 'letters must be a number',
    low: 'low cannot be below 3',
    own: 'Not so many',
    short: 'short must be at least 3 characters',
    grid: 'Row 2: dose is required',
  });
  const columns = definition.fields.filter(({ section }) => section === 'rows');
  // Keys are places counted from 0, so 1 is the second row, whereas the grid message above counts
  // from 1. The third row is just as empty but is skipped because it was saved before.
  expect(validateRows(columns, [{ column: 'x' }, {}, { _saved: true }])).toEqual({
    1: { column: 'column is required' },
  });
  expect(validateFormValues(null, null)).toEqual({});
});

test('answers go into their columns and come back from them', () => {
  const bound = (code: string, column: string, more: object = {}) =>
    field(code, 'text', { binding: { kind: 'column', column, ...more } });
  const definition = {
    fields: [
      bound('a', 'colA'),
      bound('b', 'colB', { group: 'state' }),
      bound('c', 'colC', { group: 'state' }),
      bound('seen', 'colD', { readOnly: true }),
      bound('emptied', 'colE'),
      bound('cleared', 'colF'),
    ],
  };
  // An empty text and null differ: `emptied` leaves its column out of the record, while `cleared`
  // writes null into its column.
  const answers = { a: 1, b: 2, c: 3, seen: 4, emptied: '', cleared: null };
  const record = { colA: 1, colF: null, state: { colB: 2, colC: 3 } };
  expect(collectColumnBindings(definition, answers)).toEqual(record);
  // `seen` is read-only, so it was not collected above, but it is read back once the record has
  // its column. The null in colF yields no answer.
  expect(readColumnBindings(definition, { ...record, colD: 4 })).toEqual({ a: 1, b: 2, c: 3, seen: 4 });
});

/**
 * Each option's value is its weight as text, so answering '2' adds 2 to a score.
 */
const choice = (code: string, more: Partial<FormField> = {}) =>
  field(code, 'radio', {
    options: [0, 2, 5].map(weight => ({ value: `${weight}`, label: '', weight })),
    ...more,
  });

test('scores and rules that feed each other settle: nothing is totalled before it is complete', () => {
  const form = defineForm({
    formCode: 'F',
    formName: 'F',
    sections: [
      {
        key: 's',
        title: 'S',
        fields: [
          // Listed before what it needs.
          field('double', 'calculated', { formula: 'total * 2' }),
          choice('a'),
          choice('b', { conditional: { field: 'a', operator: 'equals', value: '5' } }),
          field('total', 'score', {
            scoreOf: ['a', 'b', 'nobody'],
            scoreBands: [
              { min: 0, max: 4, label: 'Low' },
              { min: 5, max: 9, label: 'High' },
            ],
          }),
          field('plan', 'text', { conditional: { field: 'total', operator: 'gte', value: 7 } }),
          field('after', 'text', { conditional: { field: 'plan', operator: 'is_truthy' } }),
        ],
      },
    ],
  });
  // Returns total, band, double and whether `plan` is shown, in that order. The answers are copied
  // so that every run starts from its own object.
  const work = (answers: object) => {
    const { computed, bands, shown } = computeForm(form, { ...answers });
    return [computed.total, bands.total, computed.double, shown.has('plan')];
  };
  // With `a` at '2', `b` is hidden and the total is 2 from `a` alone; `nobody` names no field and
  // does not hold it back. With `a` at '5', `b` is asked, so the total stays null until it is
  // answered: 5 + 2 = 7, which is High, doubles to 14 and just reaches the 7 that `plan` needs.
  expect(work({})).toEqual([null, null, null, false]);
  expect(work({ a: '2' })).toEqual([2, 'Low', 4, false]);
  expect(work({ a: '5' })).toEqual([null, null, null, false]);
  expect(work({ a: '5', b: '2' })).toEqual([7, 'High', 14, true]);
  // What was answered before its question disappeared shows nothing further.
  expect(work({ a: '2', b: '5', plan: 'x' })).toEqual([2, 'Low', 4, false]);
  // The total is 2, so `plan` is hidden, and its leftover 'x' must not reveal `after`.
  expect(computeForm(form, { a: '2', plan: 'x' }).shown.has('after')).toBe(false);
});

test('fields that need each other without end stop all the same', () => {
  // No values satisfy `x` and `y` together: x = 1 gives y = 1, which gives x = 2, then y = 2, then
  // x = 1 again. `flag` flips its own value and hides itself once it is 1.
  const form = defineForm({
    formCode: 'F',
    formName: 'F',
    sections: [
      {
        key: 's',
        title: 'S',
        fields: [
          field('x', 'calculated', { formula: 'if(y == 1, 2, 1)' }),
          field('y', 'calculated', { formula: 'if(x == 1, 1, 2)' }),
          field('start', 'number'),
          field('flag', 'calculated', {
            formula: 'if(flag == 1, 0, 1)',
            conditional: { field: 'flag', operator: 'is_falsy' },
          }),
        ],
      },
    ],
  });
  // Only the keys are compared, since the values depend on where the rounds stop. `start` is
  // missing because it is answered, not computed.
  expect(Object.keys(computeForm(form, {}).computed)).toEqual(['x', 'y', 'flag']);
});

test('the total of an entry that waits here counts what was asked at the age of the patient, of its own version', () => {
  const options = [{ value: 'yes', label: 'Yes', weight: 3 }];
  const definition = defineForm({
    formCode: 'CF_FALLS',
    formName: 'Falls',
    sections: [
      {
        key: 's',
        title: 'Falls',
        fields: [
          { code: 'age_now', label: 'Age', type: 'calculated', formula: 'age_years()' },
          { code: 'fell', label: 'Fell', type: 'radio', options },
          {
            code: 'frail',
            label: 'Frail',
            type: 'radio',
            options,
            conditional: { field: 'age_now', operator: 'gte', value: 65 },
          },
          { code: 'risk', label: 'Risk', type: 'score', scoreOf: ['fell', 'frail'] },
        ],
      },
    ],
  });
  // Somebody born in 1940 has been past 65 since 2005, so `frail` is asked whenever this runs, and
  // both answers count: 3 + 3 = 6.
  const form = { definition, patientBirthDate: '1940-01-01' };
  const data = { fell: 'yes', frail: 'yes' };
  expect(scoreOfEntry({ data, version: definition.version }, form)?.total).toBe(6);
  // An entry of another version gets no total at all, rather than one worked out with the wrong
  // questions.
  expect(scoreOfEntry({ data, version: definition.version + 1 }, form)).toBeUndefined();
});

test('rows that were saved among the answers come out again', () => {
  const definition = {
    sections: [
      { key: 'why', title: 'Why' },
      { key: 'turns', title: 'Turns', repeating: true },
    ],
  };
  const turns = [{ _key: 'a', side: 'left' }];
  // `why` holds an array as well, but its section does not repeat, so it is not taken for rows.
  expect(rowsAmong(definition, { why: ['x'], turns })).toEqual({ turns });
  // A repeating section whose answer is not an array is left out instead of being returned as
  // broken rows.
  expect(rowsAmong(definition, { turns: 'left' })).toEqual({});
});
