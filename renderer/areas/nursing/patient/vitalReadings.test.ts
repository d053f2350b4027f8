import { expect, test } from 'vitest';
import { collectCriticalVitalEvents, readingsOf } from './vitalReadings';

const now = Date.parse('2026-03-05T10:00:00Z');
const at = (seconds: number) => new Date(now - seconds * 1000).toISOString();

test('readings are judged by age; one entered twice is one event', () => {
  const history = {
    heartRate: [
      { rate: 148, recordedAt: at(10), recordedByName: 'Ruth Morea' },
      { rate: 148, recordedAt: at(65) },
      { rate: 148, recordedAt: at(300), measurementType: 'after activity', notes: 'Ran to the ward' },
      { rate: 90, recordedAt: undefined },
    ],
    bloodPressure: [{ systolic: 118, diastolic: 128, recordedAt: at(600) }],
  };
  const adult = readingsOf(history, { dateOfBirth: '1980-05-12' }, now);
  expect(adult.map(({ text, judged }) => [text, judged?.word])).toEqual([
    ['148', 'Critical'],
    ['148', 'Critical'],
    ['148', 'Critical'],
    ['118/128', 'Critical'],
  ]);
  expect(adult.map(({ note }) => note)).toEqual(['', '', 'After activity · Ran to the ward', '']);
  expect(collectCriticalVitalEvents(adult).map(({ time }) => (now - time) / 1000)).toEqual([10, 300, 600]);
  const newborn = readingsOf(history, { dateOfBirth: '2026-03-01' }, now);
  expect(newborn[0]?.judged?.word).toBe('Normal');
});
