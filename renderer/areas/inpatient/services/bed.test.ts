/*
 * Checks that `bedOf` gives one and the same bed for records that name their fields differently,
 * and which of two conditions it believes.
 */
import { expect, test } from 'vitest';
import { bedOf } from './bed';

// Flat fields, then nested records with `_id`, then a patient whose name comes in two parts.
test.each([
  {
    id: 'b1',
    bedNumber: 'MW-01',
    wardId: 'w1',
    wardName: 'Medical Ward',
    patientId: 'p1',
    patientName: 'Isaac Leka',
  },
  {
    _id: 'b1',
    number: 'MW-01',
    ward: { id: 'w1', name: 'Medical Ward' },
    patient: { _id: 'p1', name: 'Isaac Leka' },
  },
  {
    _id: 'b1',
    name: 'MW-01',
    ward: { _id: 'w1', name: 'Medical Ward' },
    patient: { id: 'p1', firstName: 'Isaac', lastName: 'Leka' },
  },
])('one bed reads alike under every name: %j', sent => {
  // The status is added to each record, so its change to `pending_discharge` is tested along with
  // the names.
  expect(bedOf({ status: 'Pending-Discharge', ...sent })).toMatchObject({
    _id: 'b1',
    id: 'b1',
    bedNumber: 'MW-01',
    wardId: 'w1',
    wardName: 'Medical Ward',
    patientId: 'p1',
    patientName: 'Isaac Leka',
    status: 'pending_discharge',
  });
});

test('how somebody is stands in their record, whatever an older copy at the bed says', () => {
  const bed = { id: 'b1', patientCondition: 'stable' };
  expect(bedOf(bed).patientCondition).toBe('stable');
  expect(bedOf({ ...bed, patient: { id: 'p1', condition: 'critical' } }).patientCondition).toBe('critical');
  expect(bedOf({ id: 'b1' }).patientCondition).toBe('');
});
