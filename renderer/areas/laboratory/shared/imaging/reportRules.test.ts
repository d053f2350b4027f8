/*
 * Pins down the rules for writing, repeating and amending an imaging report. The amendment test
 * also runs the texts through the readers in `services/amendments`, so the heading that `amended`
 * writes and the pattern those readers expect can only change together.
 */
import { expect, test } from 'vitest';
import { asAmended, newestAmendment } from '../../services/amendments';
import { amended, checkReport, EMPTY_REPORT, isSameReport, reportToSend } from './reportRules';

/**
 * A complete report; the cases below change one part of it at a time, except the empty one, which
 * replaces them all.
 */
const written = { ...EMPTY_REPORT, findings: 'Clear lungs', impression: 'Healthy', resultStatus: 'normal' };

test.each([
  ['whole', {}, true, []],
  ['without an impression', { impression: ' ' }, true, ['impression']],
  ['without one, for another facility', { impression: '' }, false, []],
  ['of an examination that nobody called normal', { resultStatus: '' }, true, ['resultStatus']],
  ['empty', EMPTY_REPORT, true, ['findings', 'resultStatus']],
])('a report %s', (_, changes, needsImpression, wrong) => {
  // The order of the keys counts too. An empty report is not blamed for its impression, since the
  // message at the findings already names both.
  expect(Object.keys(checkReport({ ...written, ...changes }, needsImpression))).toEqual(wrong);
});

// `there` has no recommendations, and a part that is undefined there is not compared.
test('a second try with another impression is no repetition', () => {
  const there = { findings: 'Clear lungs', impression: 'Healthy', resultStatus: 'normal' };
  expect(isSameReport(there, reportToSend(written))).toBe(true);
  expect(isSameReport(there, reportToSend({ ...written, impression: 'Early pneumonia' }))).toBe(false);
});

test('an amendment leaves what was signed as it is', () => {
  // Months count from 0, so this is 10 March, in local time.
  const at = new Date(2026, 2, 10, 14, 5);
  const later = amended(written, ' A nodule of 4 mm at the left. ', {
    author: 'Ana Leka',
    at,
    resultStatus: 'abnormal',
  });
  expect(later.findings).toMatch(
    /^Clear lungs\n\nAmendment of .*14:05.* by Ana Leka:\nA nodule of 4 mm at the left\.$/,
  );
  // `amended` returns no signature, so it is added by hand; only then does the next heading say
  // who signed before.
  const again = amended({ ...later, reportedByName: 'Ana Leka', reportedAt: at.toISOString() }, 'Benign.', {
    author: 'Samuel Tau',
    at: new Date(2026, 2, 11, 9, 0),
    resultStatus: 'normal',
  });
  expect(again.findings).toMatch(/by Samuel Tau \(before: signed by Ana Leka, .*14:05\):\nBenign\.$/);
  expect(later).toMatchObject({ impression: expect.stringMatching(/^Healthy\n/), resultStatus: 'abnormal' });
  // Read alone, the newest word comes first.
  expect(asAmended(again.impression!)).toMatch(
    /^Amended .*9:00.*: Benign\. · Amended .*14:05.*: A nodule .* left\. · First signed: Healthy$/,
  );
  expect(asAmended('Healthy')).toBe('Healthy');
  // A text without an amendment gives an empty string, not the text itself.
  expect([again.findings, 'Healthy'].map(newestAmendment)).toEqual(['Benign.', '']);
});
