/*
 * Pins the wording and counting that pharmacists read after a decision, the way waiting times and
 * doses are told, and which findings keep a prescription out of a joint approval. Decisions are
 * results built by hand or callbacks that answer or throw at once, and ages are measured against a
 * fixed time.
 */
import { expect, test } from 'vitest';
import { prescriptionRowOf } from '../services/prescriptionRows';
import { needsOwnReview } from './cdsAlertTier';
import { decideEach, partialText, summariseBatchResults } from './decisions';
import { agoText, dosageText, durationText } from './prescriptionWords';

const result = (id: string, more = {}) => ({ id, ok: true, queued: false, message: '', ...more });

test('after several were decided, what failed, what waits and what is done are told apart', () => {
  // One result of each kind: a failed, b is queued, c went through. So the success counts 1, and
  // the notice counts 1 of all 3.
  const failed = result('a', { ok: false, message: 'Ended already' });
  expect(summariseBatchResults([failed, result('b', { queued: true }), result('c')], 'approve')).toEqual({
    success: 'Approved 1 prescription — sent to the dispensing queue.',
    notice:
      '1 of 3 prescriptions could not be approved: Ended already No connection — 1 prescription queued and will be approved when you are back online.',
  });
  expect(summariseBatchResults([], 'return')).toEqual({ success: '', notice: '' });
});

test('of a prescription that was approved in part, the rest is told by name', async () => {
  const results = await decideEach(['a', 'b'], async id => {
    // The text matches `/not assigned/i`, so the fixed sentence replaces it. `partialText` then
    // drops that sentence's full stop and sets its own.
    if (id === 'b') throw new Error('Order b is not assigned here');
    return { _isLocal: true };
  });
  expect(results.map(each => [each.ok, each.queued])).toEqual([
    [true, true],
    [false, false],
  ]);
  expect(partialText(results, 'approve', id => id.toUpperCase())).toBe(
    'Approved 1 of 2 medications on this prescription. 1 failed — B: This prescription is not yet assigned to your pharmacy.',
  );
});

// Rounding comes before the choice of unit: 89.6 becomes 90, the first value told in hours. 1500
// minutes are 25 hours, so 1 d 1 h.
test.each([
  [89, '89 min'],
  [89.6, '1 h 30 m'],
  [120, '2 h'],
  [1500, '1 d 1 h'],
  [undefined, ''],
])('%d minutes are "%s"', (minutes, text) => {
  expect(durationText(minutes)).toBe(text);
});

test('a list says how a medicine is taken, once somebody has said how much', () => {
  const order = { medicationName: 'Amoxicillin', frequency: 'three_times_daily' };
  const rows = [{ ...order, dosage: 500, dosageUnit: 'mg' }, order].map(each => prescriptionRowOf(each));
  expect(rows.map(dosageText)).toEqual([expect.stringMatching(/^500.mg, three times/), '']);
});

test('a time ahead of the clock is now', () => {
  const now = Date.parse('2026-05-01T12:00:00Z');
  // Five minutes ahead would be -300 seconds, which is raised to 0. Then come 61 minutes and 49
  // hours, both rounded down.
  const ago = ['2026-05-01T12:05:00Z', '2026-05-01T10:59:00Z', '2026-04-29T11:00:00Z', ''];
  expect(ago.map(moment => agoText(moment, now))).toEqual(['just now', '1 hr ago', '2d ago', '']);
});

// Neither "minor" nor "low" matches a pattern of the tiers, so both fall to Minor, which doesn't
// block.
test.each([
  [{ cdsSeverity: 'major' }, true],
  [{ detectedIssues: [{ severity: 'contraindicated', detail: 'Warfarin' }] }, true],
  [{ hasAllergyWarning: true }, true],
  [{ cdsSeverity: 'minor', detectedIssues: [{ severity: 'low' }] }, false],
])('%j: it has to be reviewed by itself: %s', (order, isGrave) => {
  expect(needsOwnReview(prescriptionRowOf({ _id: 'o', ...order }))).toBe(isGrave);
});
