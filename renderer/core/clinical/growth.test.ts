import { expect, test } from 'vitest';
import { askAboutGrowth, type GrowingPerson } from './growth';

const NOW = new Date('2026-12-31T10:00:00');
const plain = (text: string) => text.replaceAll('\u00A0', ' ');

test.each<[string, number, GrowingPerson, { value: number; at: string } | undefined, string]>([
  ['a slipped point', 32, { ageDays: 1 }, undefined, 'Weight 32 kg at 1 day? Usual are 1.7 to 5.7 kg.'],
  ['a usual newborn', 3.2, { ageDays: 1, sex: 'female' }, undefined, ''],
  ['a tiny one in a newborn unit', 0.6, { ageDays: 1, isPremature: true }, undefined, ''],
  [
    'pounds for kilograms',
    31,
    { ageDays: 1100, sex: 'male' },
    { value: 14, at: '2026-12-01' },
    'last was 14 kg',
  ],
  ['what a small baby gains in a month', 4.5, { ageDays: 31 }, { value: 3.4, at: '2026-12-01' }, ''],
  ['grams for kilograms', 1.75, { ageDays: 20 }, { value: 1.45, at: '2026-12-30' }, 'last was 1.45 kg'],
  ['what an adult lost in a week', 60, { ageDays: 15000 }, { value: 70, at: '2026-12-25' }, 'last was 70 kg'],
  ['what an adult lost in a year', 60, { ageDays: 15000 }, { value: 70, at: '2025-12-25' }, ''],
])('%s', (_, weight, person, last, text) => {
  const asked = plain(askAboutGrowth('weight', weight, person, last, NOW));
  if (text) expect(asked).toContain(text);
  else expect(asked).toBe('');
});

test('a height is asked about too', () => {
  expect(askAboutGrowth('height', 180, { ageDays: 1 })).toContain('42 to 57');
});
