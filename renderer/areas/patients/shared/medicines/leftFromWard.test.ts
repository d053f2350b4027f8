import { expect, test } from 'vitest';
import { type Stay, stayOf } from '#areas/inpatient/services/stay';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import type { Fields } from '#core/kit/answers';
import { isLeftFromWard } from './leftFromWard';

const over = stayOf({
  _id: 's1',
  status: 'discharged',
  admissionDate: '2026-03-01T08:00:00Z',
  dischargeDate: '2026-03-05T08:00:00Z',
});
const infusion = { medicationName: 'metronidazole', route: 'intravenous', encounterId: 's1' };

test.each<[string, Fields, Stay[], boolean]>([
  ['an infusion of a stay that is over', infusion, [over], true],
  [
    'known by its day alone',
    { ...infusion, encounterId: '', createdAt: '2026-03-02T08:00:00Z' },
    [over],
    true,
  ],
  ['tablets that went home', { ...infusion, route: 'oral' }, [over], false],
  [
    'insulin, whatever its box says',
    { ...infusion, medicationName: 'Lantus', route: 'subcutaneous' },
    [over],
    false,
  ],
  [
    'insulin of a kind that no list has',
    { ...infusion, medicationName: 'Insulin human', route: 'subcutaneous' },
    [over],
    false,
  ],
  ['insulin that ran into a vein', { ...infusion, medicationName: 'Actrapid' }, [over], true],
  ['a syrup of morphine', { ...infusion, medicationName: 'Oramorph', route: 'oral' }, [over], true],
  [
    'ordered since by a clinic',
    { ...infusion, encounterId: 'v1', createdAt: '2026-03-07T08:00:00Z' },
    [over],
    false,
  ],
  ['while somebody lies in a ward again', infusion, [over, stayOf({ _id: 's2', status: 'active' })], false],
])('a medicine is left from the ward: %s', (_, order, stays, isLeft) => {
  expect(isLeftFromWard(medicationOrderOf(order), stays)).toBe(isLeft);
});
