import 'fake-indexeddb/auto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld } from '#servers/kit/testWorld';
import { codeSetsService } from './codeSetsService';

test('a colleague’s review of a mapping is told in words, and who it was', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  applySettings(world.settings);
  setAuthToken((await world.signIn('library')).token);
  const draft = (await codeSetsService.listSets()).find(({ status }) => status === 'draft')!;
  const waiting = { codeSetId: draft._id, reviewStatus: 'pending_review' };
  const [mapping] = (await codeSetsService.listCrosswalks(waiting)).rows;
  const review = (status: string) =>
    codeSetsService.reviewCrosswalk(mapping!._id, status, undefined, { ...mapping!, codeSetId: draft._id });
  await review('rejected');
  await expect(review('approved')).rejects.toThrow(
    /: the review of [A-Z0-9.]+ “Rejected” \(before: “Needs review”\)\. Last changed by \S+ \S+/,
  );
});
