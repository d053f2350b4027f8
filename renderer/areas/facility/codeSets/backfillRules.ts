/*
 * Turns a backfill preview into the sentences a panel can show, and drives the coding of past
 * records through functions that the caller passes in. The summary depends on the preview alone.
 * The run loop hands each answer's cursor to the next request and keeps one running total,
 * reported after each batch. A batch that throws ends the run with a text marked isError, so the
 * records counted up to then are still told.
 */
import { apiErrorMessage } from '#core/kit/errors';
import type { BackfillBatchResult, BackfillPreview } from '../services/codeSetsService';

const KINDS = {
  visit_diagnosis: ['visit diagnosis', 'visit diagnoses'],
  ongoing_condition: ['problem-list item', 'problem-list items'],
  death_cause: ['cause of death', 'causes of death'],
} as const;

const count = (value: number) => value.toLocaleString('en');
/**
 * Small shares keep one decimal so that they don't round away: 0.034 gives "3.4%", while 0.25
 * gives "25%".
 */
const percent = (share: number) => `${(share * 100).toFixed(share < 0.1 ? 1 : 0)}%`;

/** Above it the mappings are reviewed first. */
const WORTH_REVIEWING = 0.02;

interface BackfillSummary {
  summary: string;
  total: number;
  reach?: string;
  missed?: string;
  warning?: string;
}

/** What the panel says of the records that wait, and of those that would get no code all the same. */
export function summariseBackfillPreview(preview: BackfillPreview | undefined): BackfillSummary | undefined {
  if (!preview) return undefined;
  const { pending, canRun, reportingName, estimate } = preview;
  const { total } = pending;
  // Nothing waits, so the estimate is left unread and no share is worked out.
  if (total === 0) return { summary: 'Every past record with a code has its code-list codes.', total };
  const parts = (Object.keys(KINDS) as (keyof typeof KINDS)[])
    .filter(kind => pending[kind] > 0)
    .map(kind => `${count(pending[kind])} ${KINDS[kind][pending[kind] === 1 ? 0 : 1]}`)
    .join(', ');
  const summary =
    total === 1
      ? `${total} past record with a code has no code-list codes yet (${parts}).`
      : `${count(total)} past records with a code have no code-list codes yet (${parts}).`;
  const { notReachedShare: share, evaluatedRecords, topNotReached } = estimate;
  // The estimate covers a part only when the number of evaluated records is known and below the
  // total; 800 of 1,000 adds the note, 1,000 of 1,000 doesn't.
  const isPart = evaluatedRecords !== undefined && evaluatedRecords < total;
  const from = isPart
    ? ` (estimated from the ${count(evaluatedRecords)} records with the most common codes)`
    : '';
  // Compared with undefined because a share of 0 is a known answer and still gets its sentence.
  const isKnown = canRun && share !== undefined;
  const codes = topNotReached.map(({ code, records }) => `${code} (${count(records)})`).join(', ');
  return {
    summary,
    total,
    reach: isKnown
      ? `About ${percent(share)} would get no ${reportingName || 'reporting list'} code${from}.`
      : undefined,
    missed: codes ? `Most often without one: ${codes}` : undefined,
    warning:
      isKnown && share > WORTH_REVIEWING
        ? 'That is above the 2.0% the rollout plan aims for. Reviewing the mappings first (Coverage, on the list’s page) gets more records a code; records coded now keep the codes they get now.'
        : undefined,
  };
}

/**
 * The total is an estimate that the run can pass: 120 coded of 100 reads "120 of about 120", never
 * more than the whole.
 */
export const describeBackfillProgress = (coded: number, total: number): string =>
  `Coded ${count(coded)} of about ${count(Math.max(total, coded))} past records…`;

interface BackfillRun {
  runBatch: (cursor?: string) => Promise<BackfillBatchResult>;
  /** Read between two batches: the one under way is finished. */
  isStopped: () => boolean;
  onCoded: (coded: number) => void;
}

/** Codes batch after batch until there are none, somebody stops it or it fails; says how it ended. */
export async function codePastRecords({ runBatch, isStopped, onCoded }: BackfillRun) {
  let coded = 0;
  let cursor: string | undefined;
  try {
    for (;;) {
      const batch = await runBatch(cursor);
      // Added before the checks below, so the last batch counts in whichever text ends the run.
      coded += batch.coded;
      onCoded(coded);
      // Tested before the stop, so a run that finishes while somebody stops it is reported as
      // done. An answer without a cursor ends it too, since the next request would start over.
      if (batch.done || !batch.cursor) return { text: `Done: ${count(coded)} past records coded.` };
      if (isStopped()) return { text: `Stopped after ${count(coded)} records. Run it again to carry on.` };
      // A server that stands still would be asked for ever.
      if (batch.cursor === cursor && batch.coded === 0) throw new Error('Coding stopped.');
      cursor = batch.cursor;
    }
  } catch (error) {
    // Also reached by the error thrown above for a cursor that doesn't move. Only batches that
    // answered are in the count.
    const reason = apiErrorMessage(error, 'Coding stopped.');
    return { text: `${reason} ${count(coded)} records were coded; run it again to carry on.`, isError: true };
  }
}
