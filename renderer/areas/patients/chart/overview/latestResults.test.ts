/*
 * Checks which pictures `imagesWithFindings` keeps, by age, acknowledgement and what already
 * stands above.
 */
import { expect, test } from 'vitest';
import { imagesWithFindings } from './latestResults';

test('a critical picture of which nobody has taken note stands here unless it stands above', () => {
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const report = { status: 'reported', resultStatus: 'critical' };
  const requests = [
    { ...report, _id: 'head', reportedAt: daysAgo(40) },
    { ...report, _id: 'noted long ago', reportedAt: daysAgo(40), criticalAcknowledgedAt: daysAgo(39) },
    { ...report, _id: 'chest', resultStatus: 'abnormal', reportedAt: daysAgo(2) },
  ];
  const found = (...above: Parameters<typeof imagesWithFindings>[1]) =>
    imagesWithFindings(requests, above).map(({ _id }) => _id);
  expect(found({ source: 'imaging', id: 'head' })).toEqual(['chest']);
  // Newest first. 'head' is past the 30 days but still open, so it stays; the one of equal age
  // that was acknowledged goes.
  expect(found()).toEqual(['chest', 'head']);
});
