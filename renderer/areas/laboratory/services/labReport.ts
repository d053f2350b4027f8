import { flag, many, type RecordBy, recordReader, text } from '#core/kit/records';
import { labOrderOf } from './labOrder';
import { labResultOf } from './labResult';

/** The results of one order, as they are read, printed and kept. */
export const labReportOf = recordReader('report', {
  order: labOrderOf,
  results: many(labResultOf, 'tests', 'results'),
  collectedAt: text('collectedAt', 'collectionTime'),
  /** Of whoever took it: beside a drip, or hours before the server heard of it. */
  sampleNotes: text('sampleNotes', 'sample.notes'),
  laboratory: text('laboratory.name', 'laboratoryName'),
  notes: text('notes'),
  interpretation: text('interpretation', 'comment'),
  verifiedByName: text('verifiedByName'),
  hasCritical: flag('hasCritical', 'hasCriticalResults'),
});
export type LabReport = RecordBy<typeof labReportOf>;
