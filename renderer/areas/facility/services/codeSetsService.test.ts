/*
 * Reviews one crosswalk twice and expects the second review to be refused, with a message that
 * uses the labels of the screen and names who made the last change.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { codeSetsService } from './codeSetsService';

test('a colleague’s review of a mapping is told in words, and who it was', async () => {
  await startWork('library');
  const draft = (await codeSetsService.listSets()).find(({ status }) => status === 'draft')!;
  const waiting = { codeSetId: draft._id, reviewStatus: 'pending_review' };
  const [mapping] = (await codeSetsService.listCrosswalks(waiting)).rows;
  // `mapping` is not reloaded between the calls, so the second still claims `pending_review` after
  // the first has set `rejected`.
  const review = (status: string) =>
    codeSetsService.reviewCrosswalk(mapping!._id, status, undefined, { ...mapping!, codeSetId: draft._id });
  await review('rejected');
  await expect(review('approved')).rejects.toThrow(
    /: the review of [A-Z0-9.]+ “Rejected” \(before: “Needs review”\)\. Last changed by \S+ \S+/,
  );
});
