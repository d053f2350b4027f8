/*
 * Checks the two steps by which form answers become vital signs: `asksForVital` decides from
 * label, type, part and neighbouring fields whether a question counts, and `vitalsIn` reads the
 * numbers from its answer. The tables pin down both what must be read and what must be left alone.
 */
import { expect, test } from 'vitest';
import { asksForVital, vitalsIn } from './vitalsInForms';

// A question can be recognised while its answer is refused: a saturation of 0 is below the least
// possible 30. A temperature above 50 is taken as Fahrenheit, so 104 gives (104 - 32) × 5 / 9 =
// 40.
test.each([
  ['Pulse (bpm)', 152, { 'heart-rate': 152 }],
  ['HR, bpm', '48', { 'heart-rate': 48 }],
  ['Radial pulse', 152, { 'heart-rate': 152 }],
  ['SpO2 %', 82, { 'oxygen-saturation': 82 }],
  ['SpO₂ on room air', 82, { 'oxygen-saturation': 82 }],
  ['Oxygen saturation', 0, undefined],
  ['Temp. °C', 34.2, { temperature: 34.2 }],
  ['Temperature (oC)', 34.2, { temperature: 34.2 }],
  ['Temperature', 104, { temperature: 40 }],
  ['Resp. rate /min', 38, { 'respiratory-rate': 38 }],
  ['Systolic BP', 70, { systolic: 70 }],
  ['Blood pressure (systolic)', 70, { systolic: 70 }],
])('a number for "%s"', (label, answer, found) => {
  const field = { label, type: 'number' };
  expect(asksForVital(field, 'Observations')).toBe(true);
  expect(vitalsIn(answer, field)).toEqual(found);
});

test('a pressure is typed as it is said, and what asks for something else is none', () => {
  const pressure = { label: 'BP', type: 'text' };
  expect(asksForVital(pressure)).toBe(true);
  // In "12/05" the 12 is below the least systolic of 30, so the day isn't read as a pressure.
  expect(['84/50 lying', 'not done', '12/05'].map(answer => vitalsIn(answer, pressure))).toEqual([
    { systolic: 84, diastolic: 50 },
    undefined,
    undefined,
  ]);
  // Once units and places are dropped, the whole label must be a known name; one extra word such
  // as "target" is enough to refuse it.
  for (const label of [
    'Fetal heart rate',
    'Pulse (target)',
    'Pulse pressure',
    'Air temperature',
    'Highest temperature',
    'Sat',
  ])
    expect(asksForVital({ label, type: 'number' }), label).toBe(false);
  const pulse = { label: 'Pulse', type: 'text' };
  // "60-100" is a range, and neither end may be taken as the reading.
  expect(['82 regular', '60-100', 'good'].map(answer => vitalsIn(answer, pulse))).toEqual([
    { 'heart-rate': 82 },
    undefined,
    undefined,
  ]);
  // The heading of the part overrules even a plain "Pulse".
  for (const part of ['At the scene', 'Call the doctor if', 'Ventilator settings', 'Targets'])
    expect(asksForVital(pulse, part), part).toBe(false);
});

// BP vouches for T and R under "Examination", while a numeric PR needs no company. A telling
// neighbour wins over that: N rules out T, ER or QRS rules out PR, and L rules out R even with BP
// there.
test.each<[asked: string[], part: string, found: object]>([
  [['BP', 'PR', 'T', 'R'], 'Examination', { PR: 130, T: 38.5, R: 30 }],
  [['P.R. (bpm)'], 'Vital signs', { 'P.R. (bpm)': 130 }],
  [['PR', 'Pain'], 'After the operation', { PR: 130 }],
  [['T', 'Pain'], 'After the operation', {}],
  [['T', 'N', 'M', 'ER', 'PR'], 'Tumour', {}],
  [['Heart rate', 'PR', 'QRS'], 'ECG', {}],
  [['BP', 'R', 'L'], 'Pupils', {}],
])('short names are vital signs only among others: %j in "%s"', (asked, part, found) => {
  const answers: Record<string, number> = { PR: 130, 'P.R. (bpm)': 130, T: 38.5, R: 30 };
  const fields = asked.map(label => ({ label, type: 'number' }));
  // Labels without an answer serve only as neighbours. The first value is enough, since each of
  // these fields yields one number.
  const read = fields
    .filter(field => field.label in answers && asksForVital(field, part, fields))
    .map(field => [field.label, Object.values(vitalsIn(answers[field.label], field) ?? {})[0]]);
  expect(Object.fromEntries(read)).toEqual(found);
});

test('a finding of the rectum is typed', () => {
  const finding = { label: 'PR', type: 'text' };
  // As a number field the same "PR" would count as a pulse; as text it needs a vital sign beside
  // it or in the heading.
  expect(asksForVital(finding, 'Examination', [finding, { label: 'Abdomen', type: 'text' }])).toBe(false);
});

// Of two pressures in one text the later wins, so 90/60 replaces 70/40. Sentences about when to
// call or about the fetus are dropped before reading, and "20 ml" is a volume, not a pulse.
test.each([
  ['BP', 'BP 90/60', { systolic: 90, diastolic: 60 }],
  ['Pulse', 'PR: 130/min', { 'heart-rate': 130 }],
  ['BP, PR, T', '90/60 PR 130', { systolic: 90, diastolic: 60, 'heart-rate': 130 }],
  [
    'Vital signs',
    'BP 70/40, after fluids B/P 90/60; PR130 RR 30 T (axillary) 38,5 SpO₂ on air 88%',
    {
      systolic: 90,
      diastolic: 60,
      'heart-rate': 130,
      'respiratory-rate': 30,
      temperature: 38.5,
      'oxygen-saturation': 88,
    },
  ],
  ['Vital signs', 'T normal. Call if PR 130. Fetal heart rate 90', undefined],
  ['Vital signs', 'B/P 90 / 60', { systolic: 90, diastolic: 60 }],
  ['Vital signs', 'PR 20 ml of blood', undefined],
])('names before the numbers, asked for "%s": %s', (label, answer, found) => {
  const field = { label, type: 'text' };
  // The label alone must suffice here, as no part or neighbours are given, and it holds even where
  // the answer yields nothing.
  expect(asksForVital(field)).toBe(true);
  expect(vitalsIn(answer, field)).toEqual(found);
});
