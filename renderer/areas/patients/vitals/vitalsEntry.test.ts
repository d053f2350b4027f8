/*
 * Checks the rules of vitals entry as plain functions, without rendering the form. Most cases
 * build a draft at a fixed noon, pass it through readingsOf with a fixed present, and compare
 * either the readings or the text of the refusal. The others cover the judgement before saving,
 * the gauge scale, the text of a failed save and the last values shown beside the tabs.
 */
import { expect, test } from 'vitest';
import { inScale, TEMPERATURE_RANGES, temperatureColor, tickCount, tickOf, typedValue } from './gaugeRules';
import { lastVitalsIn } from './useLastVitals';
import {
  judgedText,
  newDraft,
  readingsOf,
  saveErrorText,
  sugarInUnit,
  sugarMeant,
  type VitalsDraft,
} from './vitalsEntryRules';

/**
 * Months count from zero, so this is 5 March, in local time like the date and time of a draft.
 */
const noon = new Date(2026, 2, 5, 12, 0);
const draft = (part: Partial<VitalsDraft>): VitalsDraft => ({
  ...newDraft(noon),
  date: '2026-03-05',
  time: '12:00',
  ...part,
});
/**
 * Gives the readings or the message of the error, so one helper serves accepted and refused
 * drafts. The present is noon unless a test moves it.
 */
const read = (part: Partial<VitalsDraft>, now = noon.getTime()) => {
  try {
    return readingsOf(draft(part), {}, now);
  } catch (error) {
    return (error as Error).message;
  }
};

const SUGAR = 'Blood sugar must be between 10 and 1000 mg/dL.';
const MOMENT = 'Enter the date and time the reading was taken.';

// Each row breaks one rule. 5.5 lies under the least 10 mg/dL, which adds the question about the
// unit; 120/80 is no number and gets the limits alone. 2026-02-31 has the right digit pattern, so
// it must fail at the later checks of the date. The note on SpO₂ is refused although pain has a
// value.
test.each<[Partial<VitalsDraft>, string]>([
  [{ sugar: '5.5' }, `${SUGAR} Was it measured in mmol/L?`],
  [{ sugar: '1000.1' }, SUGAR],
  [{ sugar: '99', sugarUnit: 'mmol/L' }, 'Blood sugar must be between 0.6 and 55 mmol/L.'],
  [{ sugar: '120/80' }, SUGAR],
  [{ heartRate: 720 }, 'Heart rate must be between 0 and 350.'],
  [{ temperature: 375 }, 'Temperature must be between 20 and 46 °C.'],
  [{ temperature: 37, scale: 'F' }, 'Temperature must be between 68 and 114.8 °F.'],
  [{ systolic: 1200 }, 'Systolic pressure must be between 0 and 350.'],
  [{ diastolic: 80 }, 'Enter the systolic pressure too.'],
  [{ systolic: 80, diastolic: 120 }, 'The diastolic pressure is above the systolic one. Were they swapped?'],
  [{ pain: 3, time: '' }, MOMENT],
  [{ pain: 3, date: '2026-02-31' }, MOMENT],
  [{}, 'Please enter at least one valid vital reading.'],
  [
    { pain: 3, notes: { spo2: 'on oxygen' } },
    'You wrote a note on SpO₂ but no value. Enter it, or remove the note.',
  ],
])('refuses %j', (part, message) => {
  expect(read(part)).toBe(message);
});

test('a reading may be a minute ahead of this clock', () => {
  // The reading stays at noon and the present moves back: 59 seconds are within the tolerance of
  // 60 000 ms, 61 are not. A pain of 0 counts as a value here, or there would be no reading.
  const seconds = (ahead: number) => read({ pain: 0 }, noon.getTime() - ahead * 1000);
  expect(seconds(59)).toHaveLength(1);
  expect(seconds(61)).toBe('The reading time cannot be in the future.');
});

test('each vital keeps its own way, note and unit, whichever is open when it is saved', () => {
  const link = { encounterId: 'v1', encounterType: 'outpatient' };
  const entered = draft({
    sugar: ' 120 ',
    temperature: 98.6,
    scale: 'F',
    systolic: 118,
    diastolic: 76,
    ways: { sugar: 'fasting' },
    notes: { bp: ' left arm ' },
  });
  const recordedAt = noon.toISOString();
  // The order is that of VITAL_KINDS, not of the draft. Only sugar has a way here, and notes are
  // trimmed and left out when empty.
  expect(readingsOf(entered, link, noon.getTime())).toEqual([
    { type: 'sugar', value: 120, unit: 'mg/dL', measurementType: 'fasting', recordedAt, ...link },
    {
      type: 'bp',
      value: { systolic: 118, diastolic: 76 },
      unit: 'mmHg',
      recordedAt,
      notes: 'left arm',
      ...link,
    },
    { type: 'temperature', value: 98.6, unit: '°F', recordedAt, ...link },
  ]);
  // 20 mg/dL is low but possible, so it is accepted; without a chosen way the first one of its
  // kind is recorded.
  expect(read({ sugar: '20' })).toMatchObject([{ value: 20, measurementType: 'random' }]);
});

test('sugar is recorded in mg/dL, whatever the meter shows, and the number changes with its unit', () => {
  // The comma is read as a decimal point, and 1.4 mmol/L becomes a whole number of mg/dL.
  expect(read({ sugar: '1,4', sugarUnit: 'mmol/L' })).toMatchObject([{ value: 25, unit: 'mg/dL' }]);
  expect([sugarInUnit('99', 'mg/dL', 'mmol/L'), sugarInUnit('5.5', 'mmol/L', 'mg/dL')]).toEqual([
    '5.5',
    '99',
  ]);
});

// Capitals and surrounding spaces make no difference to what the meter shows.
test.each([
  ['HI', 600],
  [' lo ', 10],
])('a meter that shows "%s" is recorded and alarms, also of a newborn', (sugar, value) => {
  // The value stays 600 or 10 although the unit is mmol/L: it is returned before the limits and
  // the conversion are applied.
  expect(read({ sugar, sugarUnit: 'mmol/L' })).toMatchObject([
    { value, notes: expect.stringContaining('beyond its range') },
  ]);
  expect(judgedText(draft({ sugar }), 'sugar', { ageDays: 1 })).toMatch(/critical/);
});

// 32 mmol/L is at least 14 and has no decimal sign, so a slipped point is suspected; 32.0 was
// typed with one, and 9 is under 14. In mg/dL only a number under 35 raises the question, so 18
// does and 320 does not.
test.each([
  ['32', 'mmol/L', '3.2 mmol/L'],
  ['32.0', 'mmol/L', ''],
  ['9', 'mmol/L', ''],
  ['18', 'mg/dL', '18 mmol/L'],
  ['320', 'mg/dL', ''],
] as const)('a sugar of %s %s may have been %s', (sugar, sugarUnit, other) => {
  expect(sugarMeant({ sugar, sugarUnit })).toBe(other);
});

test('what was typed is judged by the age before it is saved', () => {
  // 102.2 °F is 39 °C, and the temperature is judged in Celsius.
  const entered = draft({ heartRate: 148, systolic: 60, temperature: 102.2, scale: 'F' });
  const judged = (ageDays?: number) =>
    (['heartRate', 'bp', 'temperature', 'spo2'] as const).map(type => judgedText(entered, type, { ageDays }));
  // At two days old the same pulse and pressure are usual, while the fever limit is lower than
  // without an age. SpO₂ has no value and so no judgement.
  expect(judged(2)).toEqual(['', '', '↑ critical, 38 or more', '']);
  const sugar = (sugarUnit: 'mg/dL' | 'mmol/L') => judgedText(draft({ sugar: '20', sugarUnit }), 'sugar');
  // The same 20 is too low in one unit and too high in the other, and the limit in the text is
  // given in the unit of the field.
  expect([sugar('mg/dL'), sugar('mmol/L')]).toEqual(['↓ critical, under 54', '↑ critical, 13.9 or more']);
  expect(judged()).toEqual(['↑ critical, over 130', '↓ critical, under 80', '↑ critical, 39 or more', '']);
  const pressure = draft({ systolic: 165, diastolic: 100 });
  expect(
    [false, true].map(isPregnant => judgedText(pressure, 'bp', { isPregnant }).includes('critical')),
  ).toEqual([false, true]);
});

test('the temperature scale', () => {
  const { C, F } = TEMPERATURE_RANGES;
  // Both ends count: (42 - 35) / 0.2 + 1 = 36 and (107 - 95) / 0.2 + 1 = 61.
  expect([tickCount(C), tickCount(F)]).toEqual([36, 61]);
  expect([inScale(37, 'F'), inScale(98.6, 'C')]).toEqual([98.6, 37]);
  expect(['37,26', 'warm', ''].map(text => typedValue(text, C))).toEqual([37.3, null, null]);
  // The colours are decided in Fahrenheit: 96.8 is under 97, 98.6 is up to 99, 99.5 is up to
  // 100.4, and 100.58 is above it.
  expect([36, 37, 37.5, 38.1].map(value => temperatureColor(value, 'C'))).toEqual([
    'blue',
    'yellow',
    'orange',
    'red',
  ]);
});

test('somebody frozen, in shock or just deceased has their own values, beyond every scale', () => {
  const worst = {
    temperature: typedValue('24.5', TEMPERATURE_RANGES.C),
    systolic: 40,
    diastolic: 0,
    heartRate: 0,
  };
  // Zeros are real values and must not be dropped as if empty. The list follows VITAL_KINDS: heart
  // rate, pressure, temperature, SpO₂, respiration.
  expect(read({ ...worst, spo2: 31, respiration: 2 })).toMatchObject(
    [0, { systolic: 40, diastolic: 0 }, 24.5, 31, 2].map(value => ({ value })),
  );
  // Only the place on the ruler is held at its lower end of 35; the value itself stays 24.5.
  expect(tickOf(24.5, TEMPERATURE_RANGES.C)).toBe(0);
});

test('a failed save says what the server says', () => {
  // The message is found in the response body or on the error itself; an error without one gets
  // the general advice.
  const said = [{ response: { data: { message: 'Ward closed' } } }, new Error('No route'), {}];
  expect(said.map(saveErrorText)).toEqual([
    'Failed to save vitals: Ward closed',
    'Failed to save vitals: No route',
    'Failed to save vitals: Please try again.',
  ]);
});

test('each vital stands beside what was measured of it last, and when', () => {
  // A reading from a past year is shown with its date, so the expected texts do not depend on the
  // day of the run.
  const before = new Date(2020, 2, 5, 8, 10).toISOString();
  const answer = {
    bloodPressure: { systolic: 118, diastolic: 76, recordedAt: before },
    temperature: { value: 102.2, unit: '°F', recordedAt: before },
    painScore: { value: 0, recordedAt: before },
  };
  // 102.2 °F is shown as 39 °C with a no-break space, and a pain of 0 is kept because only
  // undefined means no score.
  expect(lastVitalsIn(answer)).toEqual({
    bp: '118/76, 5 Mar 2020',
    temperature: '39\u00a0°C, 5 Mar 2020',
    pain: '0/10, 5 Mar 2020',
  });
  expect(lastVitalsIn({})).toEqual({});
});
