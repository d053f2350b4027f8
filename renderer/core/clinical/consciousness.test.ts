/*
 * Pins down by examples which questions of a form ask how awake somebody is, and how choices, free
 * text and coma scores are read. Tests of levels first expect the question to be recognized and
 * then read the answer with the same field. Undefined is a result like others: words that leave
 * the level open must give none.
 */
import { expect, test } from 'vitest';
import { asksForConsciousness, comaScoreIn, consciousnessIn } from './consciousness';

/**
 * Value and label are the same, so a test can pass the words themselves as the answer:
 * `consciousnessIn` finds an option by its value but reads its label.
 */
const choice = (label: string, ...options: string[]) => ({
  code: 'q1',
  label,
  type: 'radio',
  options: options.map(each => ({ value: each, label: each })),
});

// "Before leaving" asks about now, unlike "before the fall" further down.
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

// The part after "now" is read first. "On a ventilator" tells no level, so "unresponsive" before
// it counts; "at first" or "talking" forbids going back, and nothing is told.
test.each([
  ['Alert, complains of pain', 'alert'],
  ['Conscious and oriented to time and place', 'alert'],
  ['Unconscious at first, now awake', 'alert'],
  ['Was alert, now responds only to pain', 'pain'],
  ['Not fully conscious, withdraws from pain', 'pain'],
  ['Found unconscious, alert and oriented', 'alert'],
  ['Alert at 8:00, unresponsive at 9:00', 'unresponsive'],
  ['unresponsive now', 'unresponsive'],
  ['Fell asleep, now not rousable', 'unresponsive'],
  ['Sleeping, can’t be woken', 'unresponsive'],
  ['Asleep, not woken', undefined],
  ['Unresponsive, now on a ventilator', 'unresponsive'],
  ['Unconscious at first, now in bed', undefined],
  ['Found unconscious, now talking', undefined],
  ['Conscious state: responds to pain', 'pain'],
  ['barely conscious', 'voice'],
  ['not conscious', 'unconscious'],
  ['conscious level reduced', undefined],
  ['Coma scale 15', undefined],
  ['P', 'pain'],
  ['drowsy, in pain', 'voice'],
  ['Unresponsive', 'unresponsive'],
  ['unconscious', 'unconscious'],
  ['see notes; pain in left leg', undefined],
  ['', undefined],
])('"%s", as somebody has typed it', (typed, level) => {
  const field = { code: 'q1', label: 'Level of consciousness', type: 'text' };
  expect(asksForConsciousness(field)).toBe(true);
  expect(consciousnessIn(typed, field)).toBe(level);
});

test('of several choices the gravest counts', () => {
  // The spread comes first, so that `type` replaces the "radio" from `choice`.
  const field = { ...choice('Consciousness', 'Alert', 'Confused', 'Responds to pain'), type: 'multiselect' };
  // Where several may be ticked, the options alone do not suffice, since pain may be one finding
  // of many: the label has to name consciousness.
  expect(asksForConsciousness(field)).toBe(true);
  expect(consciousnessIn(['Confused', 'Responds to pain'], field)).toBe('pain');
  expect(consciousnessIn([], field)).toBeUndefined();
});

// Parts are cut out before the total is sought: "E1V2M3 = 6" leaves "6", "E1 V2 M3" leaves nothing
// and is not added up. A range such as "10-12" gives no score.
test.each([
  [7, 7],
  ['GCS 7/15', 7],
  ['6 (E1 V2 M3)', 6],
  ['E1 V2 M3', undefined],
  ['E1V2M3 = 6', 6],
  ['15 → 7', 7],
  ['GCS 5, now intubated', 5],
  ['10-12', undefined],
  ['not done', undefined],
  [undefined, undefined],
])('a coma score of %s', (typed, score) => {
  expect(comaScoreIn(typed)).toBe(score);
});

// Each is refused for its own reason: it asks for a cause, a time before or an attack, or its
// options name no levels.
test.each([
  { code: 'q', label: 'Reason for reduced consciousness', type: 'text' },
  { code: 'q', label: 'Conscious sedation with', type: 'text' },
  { code: 'q', label: 'Responsive to treatment', type: 'text' },
  { ...choice('Findings', 'Alert', 'Confused', 'Pain', 'Unresponsive'), type: 'checkbox' },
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
