import { expect, test } from 'vitest';
import { namesItsRecords, ownersInPath, recordInPath } from './readPaths';

test.each([
  ['/appointments', true, undefined, []],
  ['/appointments/a7', true, 'a7', []],
  ['/appointments/all?page=1', true, undefined, []],
  ['/appointments/patient/p7', true, undefined, ['p7']],
  ['/inpatient/encounters/e7', true, 'e7', []],
  ['/invoicing/payments/by-invoice/i7', true, undefined, ['i7']],
  ['/patients/p7/next-of-kin/k7', true, 'k7', ['p7']],
  ['/patients/p7/notes', false, undefined, ['p7']],
  ['/operating-theatres/bookings', false, undefined, []],
  ['/operating-theatres/bookings/b7', false, 'b7', []],
])('what %s says about its records', (path, isNamed, record, owners) => {
  expect([namesItsRecords(path), recordInPath(path), ownersInPath(path)]).toEqual([isNamed, record, owners]);
});
