import { expect, test } from 'vitest';
import { actionsIn, answersOf, checkAnswers, type Question, statusActionOf } from './statusActions';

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
  const answers = answersOf({ it: question }, { it: entered });
  expect(answers).toEqual({ it: answer });
  expect(checkAnswers({ it: question }, answers)).toEqual(problem ? { it: problem } : {});
});

test('a state offers its own steps, an unknown one none', () => {
  const apply = statusActionOf<object>()({ label: 'Apply', warn: false, send: async () => {} });
  const table = { approved: [apply] };
  expect(actionsIn(table, 'APPROVED')).toEqual([apply]);
  for (const state of ['rejected', 'constructor', undefined, null])
    expect(actionsIn(table, state)).toEqual([]);
});
