import { asNumber, type Fields, inside, isRecord } from '#core/kit/answers';
import { number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const more = (...names: string[]) => text(...names, ...names.map(name => `payload.${name}`));

/** The conditions of a tally with their cases, in their stored order. */
const talliesOf = (capture: Fields): [condition: string, count: number][] =>
  Object.entries(isRecord(capture.tallies) ? capture.tallies : inside(inside(capture.payload).tallies)).map(
    ([condition, count]) => [condition, asNumber(count) ?? 0],
  );

/** What screens know of one day's tally of a practice, and under which names the server sends it. */
export const gpCaptureOf = recordReader(
  'capture',
  {
    eventDate: text('eventDate', 'date', 'captureDate'),
    facilityId: reference('facilityId'),
    facilityName: more('facilityName'),
    clinicianName: more('clinicianName'),
    /** Also who sent it, where no clinician was named. */
    author: text('clinicianName', 'payload.clinicianName', 'payload.clinician', 'submittedBy'),
    programCode: more('programCode'),
    indicatorCode: more('indicatorCode'),
    tallies: talliesOf,
    totalCases: number('totalCases', 'countValue'),
    /** How many events it stands for. */
    signals: number('totalCases', 'derivedEventCount', 'countValue'),
    notes: text('notes'),
    createdAt: text('createdAt', 'created_at', '_createdAt'),
  },
  'captures',
);
export type GpCapture = RecordBy<typeof gpCaptureOf>;
