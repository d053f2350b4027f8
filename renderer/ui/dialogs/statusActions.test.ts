import { expect, test } from 'vitest';
import { answersOf, checkAnswers, type Question } from './questions';
import { actionsIn, statusActionOf } from './statusActions';

const weight: Question = { kind: 'number', min: 1, max: 300, unit: 'kg' };

test.each<[Question, unknown, unknown, string?]>([
  [{ kind: 'reason', min: 10 }, ' too short  ', 'too short', 'Please write at least 10 characters.'],
  [{ kind: 'reason', min: 10 }, ' long enough ', 'long enough'],
  [{ kind: 'reason' }, '   ', '', 'Please give a reason.'],
  [{ kind: 'note', min: 5 }, '', ''],
  [weight, '0', 0, 'At least 1 kg'],
  [weight, '', undefined, 'Please enter a number.'],
  [weight, 72.5, 72.5],
  [{ kind: 'dateTime' }, '2026-05-17T09:05', new Date(2026, 4, 17, 9, 5).toISOString()],
  [{ kind: 'dateTime' }, '', '', 'Please give the date and time.'],
  [{ kind: 'person', required: false }, null, null],
  [
    { kind: 'check', required: true, missing: 'Show the paper first.' },
    false,
    false,
    'Show the paper first.',
  ],
])('%j answered with %j', (question, entered, answer, problem) => {
  expect(answersOf({ it: question }, { it: entered })).toEqual({ it: answer });
  expect(checkAnswers({ it: question }, { it: entered })).toEqual(problem ? { it: problem } : {});
});

test('what is no longer asked is neither missing nor sent', () => {
  const questions = {
    why: { kind: 'choice', options: [] },
    note: { kind: 'note', required: true, when: { why: 'other' } },
  } satisfies Record<string, Question>;
  expect(checkAnswers(questions, { why: 'other', note: '' })).toEqual({ note: 'Please write a note.' });
  expect(checkAnswers(questions, { why: 'late', note: '' })).toEqual({});
  expect(answersOf(questions, { why: 'late', note: 'typed before' })).toEqual({ why: 'late', note: '' });
});

test('a state offers its own steps, an unknown one none', () => {
  const apply = statusActionOf<object>()({ label: 'Apply', warn: false, send: async () => {} });
  const table = { approved: [apply] };
  expect(actionsIn(table, 'APPROVED')).toEqual([apply]);
  for (const state of ['rejected', 'constructor', undefined, null])
    expect(actionsIn(table, state)).toEqual([]);
});
