/*
 * Checks that `stayOf` reads differently shaped answers as one and the same stay, and that
 * `isActiveStay` refuses a record without an identifier.
 */
import { expect, test } from 'vitest';
import { isActiveStay, stayOf } from './stay';

// The same stay with flat fields, with nested records, and with a mixture in which the bed is a
// plain text.
test.each([
  { id: 's1', patientId: 'p1', ward: 'Medical Ward', bedNumber: 'MW-01', attendingDoctor: 'Michael Sere' },
  {
    _id: 's1',
    patientId: { _id: 'p1' },
    wardName: 'Medical Ward',
    bed: { bedNumber: 'MW-01' },
    attendingDoctor: { doctor: { firstName: 'Michael', lastName: 'Sere' } },
  },
  {
    admissionId: 's1',
    patient: { id: 'p1' },
    ward: { id: 'w1', name: 'Medical Ward' },
    bed: 'MW-01',
    attendingDoctorName: 'Michael Sere',
  },
])('one stay reads alike under every name: %j', sent => {
  // The capital letter matters: `isActiveStay` compares with lower-case words, so the reader has
  // to level the case.
  const stay = stayOf({ status: 'Admitted', ...sent });
  expect(stay).toMatchObject({
    _id: 's1',
    patientId: 'p1',
    ward: 'Medical Ward',
    bedNumber: 'MW-01',
    attendingDoctor: 'Michael Sere',
  });
  expect(isActiveStay(stay)).toBe(true);
});

test('what a write has come to is read whatever the server said of it', () => {
  for (const answer of [undefined, '', { success: true }, { success: true, data: null }])
    expect(stayOf.written(answer)._id).toBe('');
  expect(isActiveStay(stayOf.written({ success: true }))).toBe(false);
});
