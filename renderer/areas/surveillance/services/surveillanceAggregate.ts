import { number, type RecordBy, recordReader, text } from '#core/kit/records';

/** A count that the server has worked out, of one period, indicator and area. */
export const aggregateRowOf = recordReader('aggregate', {
  periodType: text('periodType'),
  periodStart: text('periodStart'),
  programCode: text('programCode'),
  indicatorCode: text('indicatorCode'),
  geographyLevel: text('geographyLevel'),
  geographyCode: text('geographyCode'),
  countValue: number('countValue'),
  refreshedAt: text('refreshedAt'),
});
export type AggregateRow = RecordBy<typeof aggregateRowOf>;
