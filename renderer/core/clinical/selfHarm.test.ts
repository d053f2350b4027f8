/*
 * Checks how a form's question and its answer are read for thoughts of suicide or self-harm. The
 * tables first require that the question counts as asking, then compare what its answer tells:
 * thoughts, a plan or nothing. Chosen, typed and yes-or-no answers are judged by different rules,
 * so each kind has its own cases.
 */
import { expect, test } from 'vitest';
import { asksForSelfHarm, selfHarmIn } from './selfHarm';

/**
 * Value and label are the same, so a row can give its answer by label; no label may hold a comma
 * and a space.
 */
const optionsOf = (labels: string) => labels.split(', ').map(label => ({ value: label, label }));

// "Behaviour" names no self-harm: there only the choice "Harming herself" counts. "In the past"
// tells nothing, but "In the past month" is recent enough to count.
test.each([
  ['Thoughts of self-harm', 'None, Passing, With a plan', ['Passing'], 'thoughts'],
  ['Thoughts of self-harm', 'None, Passing, With a plan', ['With a plan'], 'plan'],
  ['Thoughts of self-harm', 'None, Passing, With a plan', ['None'], undefined],
  [
    'Suicidal ideation in the past two weeks',
    'Denied, Thoughts without a plan',
    ['Thoughts without a plan'],
    'thoughts',
  ],
  ['Risk of suicide', 'Low, Moderate, High', ['Low'], undefined],
  ['Risk of suicide', 'Low, Moderate, High', ['High'], 'thoughts'],
  ['Suicidal thoughts', 'Yes, No, Not asked', ['Not asked'], undefined],
  ['Behaviour', 'Calm, Restless, Harming herself', ['Restless', 'Harming herself'], 'thoughts'],
  ['Behaviour', 'Calm, Restless, Harming herself', ['Restless'], undefined],
  ['Wish to be dead', 'In the past, In the past month', ['In the past'], undefined],
  ['Wish to be dead', 'In the past, In the past month', ['In the past month'], 'thoughts'],
])('%s (%s): %j tells %s', (label, options, answer, told) => {
  const field = { code: 'q', label, type: 'multiselect', options: optionsOf(options) };
  expect(asksForSelfHarm(field)).toBe(true);
  expect(selfHarmIn(answer, field)).toBe(told);
});

// "No plan" is cut out before denials are sought, so "thoughts, no plan" still tells thoughts.
test.each([
  ['Yes, wants to hang himself', 'thoughts'],
  ['thoughts, no plan', 'thoughts'],
  ['Passive', 'thoughts'],
  ["She doesn't want to live", 'thoughts'],
  ['Not suicidal, wants to live', undefined],
  ['Denies any thoughts', undefined],
  ['see notes', undefined],
])('"%s", typed, tells %s', (answer, told) => {
  const field = { label: 'Suicidal ideation', type: 'textarea' };
  expect(asksForSelfHarm(field)).toBe(true);
  expect(selfHarmIn(answer, field)).toBe(told);
});

test('what was long ago, in the family or done about it is no risk of now', () => {
  const labels = [
    'Previous suicide attempt',
    'Family history of suicide',
    'Suicide risk assessed',
    'Suicide precautions',
    'No suicidal thoughts',
    'Safe from self-harm?',
    'Mood',
  ];
  for (const label of labels) expect(asksForSelfHarm({ label, type: 'boolean' }), label).toBe(false);
  const field = { label: 'Suicidal thoughts', type: 'boolean' };
  expect(asksForSelfHarm(field, 'Family history')).toBe(false);
  // Only true picks the single choice "Yes"; false and an unanswered question pick none.
  expect([true, false, undefined].map(answer => selfHarmIn(answer, field))).toEqual([
    'thoughts',
    undefined,
    undefined,
  ]);
});
