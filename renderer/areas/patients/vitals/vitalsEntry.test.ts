import { expect, test } from 'vitest';
import { inScale, TEMPERATURE_RANGES, temperatureColor, tickCount, tickOf, typedValue } from './gaugeRules';
import { newDraft, readingsOf, saveErrorText, type VitalsDraft } from './vitalsEntryRules';

const noon = new Date(2026, 2, 5, 12, 0);
const draft = (part: Partial<VitalsDraft>): VitalsDraft => ({
  ...newDraft(noon),
  date: '2026-03-05',
  time: '12:00',
  ...part,
});
const read = (part: Partial<VitalsDraft>, now = noon.getTime()) => {
  try {
    return readingsOf(draft(part), {}, now);
  } catch (error) {
    return (error as Error).message;
  }
};

const SUGAR = 'Blood sugar must be between 40 and 600 mg/dL.';
const MOMENT = 'Enter the date and time the reading was taken.';

test.each<[Partial<VitalsDraft>, string]>([
  [{ sugar: '39.9' }, SUGAR],
  [{ sugar: '600.1' }, SUGAR],
  [{ sugar: '120/80' }, SUGAR],
  [{ heartRate: 720 }, 'Heart rate must be between 0 and 350.'],
  [{ temperature: 375 }, 'Temperature must be between 20 and 46 °C.'],
  [{ temperature: 37, scale: 'F' }, 'Temperature must be between 68 and 114.8 °F.'],
  [{ systolic: 1200 }, 'Systolic pressure must be between 0 and 350.'],
  [{ diastolic: 80 }, 'Enter the systolic pressure too.'],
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
  expect(read({ sugar: '40' })).toMatchObject([{ value: 40, measurementType: 'random' }]);
});

test('the temperature scale', () => {
  const { C, F } = TEMPERATURE_RANGES;
  expect([tickCount(C), tickCount(F)]).toEqual([36, 61]);
  expect([inScale(37, 'F'), inScale(98.6, 'C')]).toEqual([98.6, 37]);
  expect(['37,26', 'warm', ''].map(text => typedValue(text, C))).toEqual([37.3, null, null]);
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
  expect(read({ ...worst, spo2: 31, respiration: 2 })).toMatchObject(
    [0, { systolic: 40, diastolic: 0 }, 24.5, 31, 2].map(value => ({ value })),
  );
  expect(tickOf(24.5, TEMPERATURE_RANGES.C)).toBe(0);
});

test('a failed save says what the server says', () => {
  const said = [{ response: { data: { message: 'Ward closed' } } }, new Error('No route'), {}];
  expect(said.map(saveErrorText)).toEqual([
    'Failed to save vitals: Ward closed',
    'Failed to save vitals: No route',
    'Failed to save vitals: Please try again.',
  ]);
});
