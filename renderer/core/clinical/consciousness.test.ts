import { expect, test } from 'vitest';
import { asksForConsciousness, consciousnessIn } from './consciousness';

const choice = (label: string, ...options: string[]) => ({
  code: 'q1',
  label,
  type: 'radio',
  options: options.map(each => ({ value: each, label: each })),
});

test.each([
  ['AVPU', ['A', 'V', 'P', 'U'], ['alert', 'voice', 'pain', 'unresponsive']],
  [
    'Neurological state',
    ['A – Alert', 'V – Responds to voice', 'P – Responds to pain', 'U – Unresponsive'],
    ['alert', 'voice', 'pain', 'unresponsive'],
  ],
  [
    'Level of consciousness before leaving the ward',
    [
      'Alert and orientated',
      'Awake but confused',
      'Responds only to pain, not to voice',
      'No response to pain',
      'Unresponsive to voice and pain',
      'Deeply unconscious',
      'Was unconscious, now awake',
      'Not assessed',
    ],
    ['alert', 'voice', 'pain', 'unresponsive', 'unresponsive', 'unconscious', undefined, undefined],
  ],
])('%s tells how awake somebody is', (label, words, levels) => {
  const field = choice(label, ...words);
  expect(asksForConsciousness(field)).toBe(true);
  expect(words.map(word => consciousnessIn(word, field))).toEqual(levels);
});

test.each([
  choice('Reason for coming', 'Pain', 'Fever', 'Unconscious'),
  choice('Unconscious', 'Yes', 'No'),
  choice('Abdomen', 'Normal', 'Pain'),
  choice('Reason for reduced consciousness', 'Pain', 'Alcohol', 'Head injury'),
  choice('Consciousness before the fall', 'Alert', 'Drowsy', 'Unconscious'),
  choice('Responsiveness during the seizure', 'Alert', 'Unresponsive'),
  choice('Loss of consciousness', 'None, awake', 'Brief', 'Still unconscious'),
])('$label does not', field => {
  expect(asksForConsciousness(field)).toBe(false);
});
