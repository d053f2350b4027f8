/*
 * Checks which issue records count as reactions, with and without a patient, and that the newest
 * comes first.
 */
import { expect, test } from 'vitest';
import { reactionsIn } from './reactionRules';

/**
 * Handed to reactionsIn as the present, so that the two-week limit does not move with the clock.
 */
const NOW = Date.parse('2026-12-30T10:00:00Z');
const record = (
  id: string,
  patientId: string,
  adverseReactionAt: string,
  adverseReactionNotes = 'Rigor',
) => ({
  id,
  adverseReactionAt,
  adverseReactionNotes,
  transfusionRequest: { patientId },
});

test('a patient keeps their reactions for good, the blood bank sees those of the last days', () => {
  // The last record has only a blank as its note and must be missing from both lists.
  const records = [
    record('old', 'ruth', '2020-01-01T08:00:00Z'),
    record('new', 'ruth', '2026-12-30T08:00:00Z'),
    record('other', 'ana', '2026-12-29T08:00:00Z'),
    record('none', 'ana', '', ' '),
  ];
  const ids = (patientId?: string) => reactionsIn(records, patientId, NOW).map(({ id }) => id);
  expect([ids('ruth'), ids()]).toEqual([
    ['new', 'old'],
    ['new', 'other'],
  ]);
});
