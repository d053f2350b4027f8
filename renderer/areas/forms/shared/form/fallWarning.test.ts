import { expect, test } from 'vitest';
import type { ClinicalFormDefinition } from '../../services/formDefinition';
import { fallWarning } from './fallWarning';

const RULE = 'Tell the doctor at once when the score has fallen by 2 or more.';
const form = {
  version: 2,
  fields: [
    { code: 'tell', type: 'safety_note', label: RULE },
    { code: 'gcs', type: 'score', label: 'Glasgow coma score' },
  ],
} as unknown as ClinicalFormDefinition;

test.each([
  [[6, 15], `Glasgow coma score 15, now 6. ${RULE}`],
  [[14, 15], ''],
  [[15, 6], ''],
  [[6], ''],
])('totals %j, the newest first: "%s"', (totals, said) => {
  const entries = totals.map((total, at) => ({ id: String(at), total, version: 2 }));
  expect(fallWarning(form, entries, '0')).toBe(said);
});

test('an entry that was taken back, or counted by other points, is no measure', () => {
  const now = { id: 'now', total: 6, version: 2 };
  expect(fallWarning(form, [now, { id: 'a', total: 15, version: 2, isOld: true }], 'now')).toBe('');
  expect(fallWarning(form, [now, { id: 'a', total: 15, version: 1 }], 'now')).toBe('');
});
