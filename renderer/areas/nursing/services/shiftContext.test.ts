/*
 * Feeds differently shaped answers about beds and wards to the function that merges them, and
 * checks the outcome: beds without repeats, the ward names, and whether somebody counts as
 * working.
 */
import { expect, test } from 'vitest';
import { shiftContextOf } from './shiftContext';

const shift = { shiftDate: '2026-03-04', shiftType: 'night' } as const;

test('beds come once, however the server nests them, and name their wards', () => {
  const context = shiftContextOf(
    shift,
    {
      data: {
        assignments: [
          {
            wardName: 'Ward A',
            shiftName: 'Night Shift',
            beds: [
              {
                bedId: 'b1',
                patient: { _id: 'p1', name: 'Mary' },
                bed: { bedNumber: 'A-1', status: 'occupied' },
              },
              'A-9',
            ],
          },
          { bedId: 'b1', bedNumber: 'other', ward: { name: 'Ward B' } },
        ],
      },
    },
    { data: { chargeNurse: { name: 'Ruth' } } },
  );
  // The second row repeats `b1`: the details of the first entry stay, but the ward of the repeat
  // still joins the names.
  expect(context).toMatchObject({
    hasActiveShift: true,
    shiftType: 'night',
    bedIds: ['b1', 'A-9'],
    wardName: 'Ward A, Ward B',
    displayText: 'Ward A • Ward B',
    chargeNurse: { name: 'Ruth' },
  });
  expect(context.beds[0]).toMatchObject({ bedNumber: 'A-1', status: 'occupied', patientId: 'p1' });
  // A bed given as bare text serves as its own id and name, and takes the ward of its row.
  expect(context.beds[1]).toMatchObject({ name: 'A-9', wardName: 'Ward A', patientId: null });
});

test('somebody on a ward without beds is at work, and somebody without a ward is not', () => {
  // With no bed rows the ward text decides; it is split at the commas and trimmed.
  expect(shiftContextOf(shift, [], { wardName: 'Ward A ,  Ward B' })).toMatchObject({
    hasActiveShift: true,
    awaitingBeds: true,
    displayText: 'Ward A • Ward B — no beds assigned yet',
  });
  expect(shiftContextOf(shift, [], undefined)).toMatchObject({
    hasActiveShift: false,
    wardName: 'No active shift assignment.',
  });
});
