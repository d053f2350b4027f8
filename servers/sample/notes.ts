/*
 * Writes the notes that go with recent encounters. Each stay that began within the time limit
 * yields one note or three, timed from its start, with the text taken from the encounter or diced
 * from PROGRESS. The finished list passes through untilNow, which reads the time from createdAt.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { untilNow } from './soFar';

const PROGRESS = [
  'Slept well, eating again. Continue the present treatment.',
  'Still short of breath on the stairs. Chest clear at the bases.',
  'Pain much less than yesterday. Wound dry, dressing changed.',
  'Fever gone since last night. Repeat the blood count tomorrow.',
  'Explained the medicines to the family; they repeated them correctly.',
];

/** What doctors and nurses wrote about recent stays and visits. */
export function patientNotes(sample: Sample): object[] {
  const dice = sample.dice('notes');
  // Times are compared as text, which works because ISO times of one format and zone sort in order
  // of time.
  const notes = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.startedAt > sample.time(-120))
    .flatMap(stay =>
      Array.from({ length: stay.type === 'IPD' ? 3 : 1 }, (_, n) => {
        // An inpatient stay gets a SOAP note after two hours, a plain note after four and a
        // nursing note after six; other encounters get the first alone. The number n keeps the ids
        // of one stay apart.
        const _id = sampleId('note', `${stay._id} ${n}`);
        const createdAt = new Date(Date.parse(stay.startedAt) + (n + 1) * 7_200_000).toISOString();
        const isSoap = n === 0;
        return {
          _id,
          id: _id,
          patientId: stay.patientId,
          encounterId: stay._id,
          type: isSoap ? 'soap' : n === 2 ? 'nursing_note' : 'note',
          entryType: n === 2 ? 'nursing_note' : 'medical_note',
          ...(isSoap
            ? {
                subjective: stay.reasonForVisit,
                objective: 'Alert, vital signs as charted.',
                assessment: stay.diagnosis,
                plan: 'Treat as ordered, see again tomorrow.',
              }
            : { note: dice.pick(PROGRESS) }),
          authorName: stay.doctorName,
          createdByName: stay.doctorName,
          facilityId: stay.facilityId,
          createdAt,
          updatedAt: createdAt,
        };
      }),
    );
  // A stay that began an hour ago has its first note reckoned an hour ahead of now, so the times
  // cannot be handed out as they are.
  return untilNow(notes, each => each.createdAt);
}
