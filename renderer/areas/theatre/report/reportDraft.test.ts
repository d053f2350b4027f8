/*
 * Pins down how records become the text of a report, how older stored reports are filled up, and
 * how joinLists merges a list that was changed in two places. The records are built with the same
 * converters from loose objects, so each case names only the fields it is about.
 */
import { expect, test } from 'vitest';
import { patientOf } from '#areas/patients/services/patient';
import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { joinLists } from '../services/joinLists';
import { theatreBookingOf } from '../services/theatreBooking';
import {
  checklistPhaseOf,
  countOf,
  implantOf,
  operativeNoteOf,
  postOpOrderOf,
  publishedReportOf,
} from '../services/theatreRecords';
import { countsText, draftReport, withEmpty } from './reportDraft';

test('a draft holds what was written down, and leaves out what was called off', () => {
  const draft = draftReport({
    booking: theatreBookingOf({
      patientId: 'p',
      procedureName: 'Hernia repair',
      consentObtained: true,
      scheduledStart: '2026-03-05T09:00:00',
    }),
    hospital: 'Goroka',
    notes: [
      { findings: 'Sac', laterality: 'left', procedurePerformed: 'Mesh repair', estimatedBloodLoss: 50 },
      { findings: 'No bowel', drainDetails: 'Redon', estimatedBloodLoss: 20 },
      { laterality: 'left' },
    ].map(operativeNoteOf),
    implants: [{ implantName: 'Mesh', lotNumber: '7' }, { lotNumber: '8' }].map(implantOf),
    orders: [
      { orderType: 'observation', description: 'Hourly' },
      { orderType: 'observation', description: 'Twice', status: 'cancelled' },
    ].map(postOpOrderOf),
    checklist: [
      checklistPhaseOf({
        phase: 'sign_in',
        completedAt: '2026-03-05T08:50:00',
        completedByName: 'Ana',
        items: [{ key: 'consent_confirmed', checked: true }],
      }),
    ],
  });
  // Blood loss is the largest figure of the notes, not their sum: 50 and 20 give 50. The note with
  // nothing but a side adds no bullet, and the implant without a name is left out. The second note
  // names no procedure, so its line starts at the drain.
  expect(draft).toMatchObject({
    hospital: 'Goroka',
    mrn: 'p',
    procedurePerformed: 'Mesh repair',
    bloodLoss: '50 ml',
    findings: '• Sac\n• No bowel',
    implants: 'Mesh — Lot 7',
    timeOfService: '09:00 AM',
    description: '• Mesh repair (Left)\n• — Drain: Redon',
    consent: expect.stringMatching(/^Written consent .*; confirmed with the patient at sign-in by Ana \(/),
  });
  expect(draft.postOpPlan).toMatch(/: Hourly$/);
});

test('a report tells the time by the hospital’s clock, and a guessed birthday as a guess', () => {
  const patient = patientOf({ _id: 'p', dateOfBirth: '1951-01-01', dateOfBirthEstimated: true });
  const booking = theatreBookingOf({ patientId: 'p', actualStartTime: '2026-03-05T22:30:00Z' });
  // Port Moresby is ten hours ahead of UTC, so 22:30 on 5 March becomes 08:30 on the 6th: the day
  // has to move along with the time.
  const draft = draftReport({ booking, patient, hospital: 'Goroka', zone: 'Pacific/Port_Moresby' });
  expect(draft).toMatchObject({ dateOfService: '6 Mar 2026', timeOfService: '08:30 AM', dob: 'about 1951' });
});

test('counts are said to be correct only where none was not', () => {
  const right = countOf({ countType: 'swab', phase: 'initial', isCorrect: true });
  expect(countsText([])).toBe('');
  // Both counts are of the same type, and the pattern allows no comma within the brackets, so the
  // type must be named once.
  expect(countsText([right, right])).toMatch(/^All counts correct \([^,]+\)\.$/);
  expect(countsText([right, { ...right, isCorrect: false }])).toMatch(/^Discrepancy — /);
});

test('an older report lacks fields, and one without any is not published', () => {
  // The stored number 7 has to come out as the text '7', and the absent findings as an empty text.
  const { published, fields } = publishedReportOf({ published: true, report: { fields: { mrn: 7 } } });
  expect([published, withEmpty(fields).mrn, withEmpty(fields).findings]).toEqual([true, '7', '']);
  expect(publishedReportOf({ published: true }).published).toBe(false);
});

test('a list keeps what colleagues have added meanwhile', async () => {
  const change = { before: [{ drug: 'A' }], after: [{ drug: 'A' }, { drug: 'B' }] };
  // This side added B to A while the stored list gained C, so all three must remain. Sorting keeps
  // the order of the result out of the test.
  const { agents: joined } = await joinLists('agents', change, async () => [{ drug: 'A' }, { drug: 'C' }]);
  expect(joined.map(each => each.drug).sort()).toEqual(['A', 'B', 'C']);
  // If the current list can't be read, the changed list is used as it is.
  expect(await joinLists('agents', change, () => Promise.reject(new Error('offline')))).toEqual({
    agents: change.after,
  });
  // A copy that lacks what waits on this device takes nothing out.
  const ownCopy = async () => {
    // Marks the answer as coming from this device, so the absence of A in the empty list is not
    // taken for a removal.
    noteDeviceAnswer({});
    return [];
  };
  expect(await joinLists('agents', change, ownCopy)).toEqual({ agents: change.after });
});
