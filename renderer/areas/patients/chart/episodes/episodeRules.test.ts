/*
 * Pins down which button label an operation or a stay gets, and which operations are listed, in
 * what order and with what detail line. Raw records go through theatreBookingOf or stayOf first,
 * as the rules expect their output.
 */
import { expect, test } from 'vitest';
import { stayOf } from '#areas/inpatient/services/stay';
import { theatreBookingOf } from '#areas/theatre/services/theatreBooking';
import { newestOperations } from '../../shared/record/recordReads';
import { caseDetail, reportLabel, summaryLabel, theatreCases } from './episodeRules';

// "Completed" with a capital must count like the lower-case word. In the last row the publishing
// date wins over a status that alone would give no label.
test.each([
  [{ status: 'scheduled' }, undefined],
  [{ status: 'in_progress' }, 'Operative report'],
  [{ status: 'Completed' }, 'Operative report'],
  [{ status: 'aborted' }, 'Operative report'],
  [{ status: 'scheduled', reportPublishedAt: '2024-03-05' }, 'View report'],
])('the operation %j offers %s', (booking, label) => {
  expect(reportLabel(theatreBookingOf(booking))).toBe(label);
});

test.each([
  [{ status: 'active' }, 'Prepare summary'],
  [{ status: 'discharged' }, 'Discharge summary'],
  [{ status: 'discharged', dischargeSummaryPublishedAt: '2024-03-05' }, 'View summary'],
])('the stay %j offers %s', (admission, label) => {
  expect(summaryLabel(stayOf(admission))).toBe(label);
});

test('operations that did not take place are left out, those without a time come last', () => {
  const cases = theatreCases(
    newestOperations(
      [
        { _id: 'none' },
        { _id: 'old', scheduledStart: '2024-03-05T14:30' },
        { _id: 'off', scheduledStart: '2024-03-06T14:30', status: 'Cancelled' },
        { _id: 'new', scheduledStart: '2024-03-07T00:05' },
      ].map(theatreBookingOf),
    ),
  );
  // The order is the work of newestOperations; theatreCases only drops "off", whose status is
  // "Cancelled".
  expect(cases.map(each => each._id)).toEqual(['new', 'old', 'none']);
  expect(cases.map(each => caseDetail(each))).toEqual([
    '07 Mar 2024, 12:05 am · Theatre',
    '05 Mar 2024, 02:30 pm · Theatre',
    '-- · Theatre',
  ]);
});
