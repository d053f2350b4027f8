/*
 * Pins down the wording of the past-records preview and the way batches are chained, stopped and
 * ended. Previews pass through backfillPreviewOf first, so reading the answer is tested along with
 * summing it up. The runs use a scripted runBatch that hands out prepared answers in order.
 */
import { expect, test, vi } from 'vitest';
import { backfillPreviewOf } from '../services/codeSetsService';
import { codePastRecords, describeBackfillProgress, summariseBackfillPreview } from './backfillRules';

/**
 * More is spread last and can therefore override canRun or the name.
 */
const said = (pending: object, more: object = {}) =>
  summariseBackfillPreview(backfillPreviewOf({ pending, canRun: true, reportingName: 'Tally', ...more }));

// Covers none, singular and plural. In the last case 12,342 + 2 + 1 make 12,345, and the kinds
// appear in a fixed order: problem-list items come before causes of death although the input has
// them the other way round.
test.each([
  [{ total: 0 }, 'Every past record with a code has its code-list codes.'],
  [
    { total: 1, visit_diagnosis: 1 },
    '1 past record with a code has no code-list codes yet (1 visit diagnosis).',
  ],
  [
    { total: 12_345, visit_diagnosis: 12_342, death_cause: 2, ongoing_condition: 1 },
    '12,345 past records with a code have no code-list codes yet (12,342 visit diagnoses, 1 problem-list item, 2 causes of death).',
  ],
])('%j past records', (pending, summary) => {
  expect(said(pending)?.summary).toBe(summary);
});

// A share of 0.02 gives no warning, while 0.034 does. Small shares keep one decimal, 0.25 is
// written as 25%.
test.each([
  [0.034, '3.4%', true],
  [0.02, '2.0%', false],
  [0.25, '25%', true],
])('a share of %d that gets no code', (notReachedShare, written, warns) => {
  const pending = { total: 10_000, visit_diagnosis: 10_000 };
  const all = said(pending, { estimate: { notReachedShare, evaluatedRecords: 10_000 } });
  expect(all?.reach).toBe(`About ${written} would get no Tally code.`);
  expect(Boolean(all?.warning)).toBe(warns);
  // With 2,000 of 10,000 records evaluated, the text must say that it is an estimate.
  const some = said(pending, { estimate: { notReachedShare, evaluatedRecords: 2000 } });
  expect(some?.reach).toContain('(estimated from the 2,000 records with the most common codes)');
  expect(said(pending, { canRun: false, estimate: { notReachedShare } })?.reach).toBeUndefined();
});

test('an answer that counts nothing does not read as if all were coded', () => {
  expect(() => backfillPreviewOf({ canRun: true })).toThrow();
});

/**
 * An Error in the list is thrown in its turn; when the list is used up, the answer is an empty,
 * finished batch.
 */
const batches = (...answers: (Error | { coded: number; cursor?: string; done?: boolean })[]) =>
  vi.fn(async (_cursor?: string) => {
    const next = answers.shift() ?? { coded: 0, done: true };
    if (next instanceof Error) throw next;
    return { done: false, cursor: '', ...next };
  });

test('each batch goes on where the one before has ended; a stop waits for the one under way', async () => {
  const runBatch = batches(
    { coded: 1000, cursor: 'a' },
    { coded: 1000, cursor: 'b' },
    { coded: 500, cursor: 'c' },
  );
  let coded = 0;
  const end = await codePastRecords({
    runBatch,
    // The sum goes 1,000, 2,000, 2,500, and the stop holds after the third batch. Its cursor 'c'
    // is therefore not asked for.
    isStopped: () => coded >= 2500,
    onCoded: many => {
      coded = many;
    },
  });
  expect(end.text).toBe('Stopped after 2,500 records. Run it again to carry on.');
  expect(runBatch.mock.calls).toEqual([[undefined], ['a'], ['b']]);
});

// Done ends a run even with a new cursor: 7 + 1 give 8. A cursor that repeats ends it too, as it
// would otherwise go round forever. Records coded before a failure are still counted.
test.each([
  [[{ coded: 7 }], 'Done: 7 past records coded.'],
  [
    [
      { coded: 7, cursor: 'a' },
      { coded: 1, done: true, cursor: 'b' },
    ],
    'Done: 8 past records coded.',
  ],
  [
    [{ coded: 7, cursor: 'a' }, new Error('No line.')],
    'No line. 7 records were coded; run it again to carry on.',
  ],
  [
    [
      { coded: 7, cursor: 'a' },
      { coded: 0, cursor: 'a' },
    ],
    'Coding stopped. 7 records were coded; run it again to carry on.',
  ],
])('batches %j', async (answers, text) => {
  const run = { runBatch: batches(...answers), isStopped: () => false, onCoded: () => {} };
  expect((await codePastRecords(run)).text).toBe(text);
});

// The total was counted beforehand, so the text raises it to 1,200 rather than saying 1,200 of
// 1,000.
test('more records than were counted', () => {
  expect(describeBackfillProgress(1200, 1000)).toBe('Coded 1,200 of about 1,200 past records…');
});
