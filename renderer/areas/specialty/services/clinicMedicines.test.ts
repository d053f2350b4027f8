import { expect, test } from 'vitest';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { clinicDrugOf, lostDrugs, missingArt } from './clinicMedicines';

const sentAt = '2026-11-02T09:00:00.000Z';
const sent = (...prescriptionIds: string[]) => ({ prescriptionIds, prescribedAt: sentAt });
const order = (_id: string, medicationName: string, status = 'pending', prescribedAt = sentAt) =>
  medicationOrderOf({ _id, medicationName, status, prescribedAt });
const drugs = ['Ceftriaxone', 'Azithromycin'].map(medicationName => clinicDrugOf({ medicationName }));
const names = (list: readonly { medicationName: string }[]) => list.map(each => each.medicationName);

test.each([
  ['all stand', ['a', 'b'], [order('a', 'Ceftriaxone'), order('b', 'Azithromycin')], [], []],
  ['one never got there', ['a'], [order('a', 'Ceftriaxone')], ['Azithromycin'], []],
  [
    'one was cancelled',
    ['a', 'b'],
    [order('a', 'Ceftriaxone', 'cancelled'), order('b', 'Azithromycin')],
    [],
    ['Ceftriaxone'],
  ],
  [
    'it was ordered again',
    ['a', 'b'],
    [
      order('a', 'Ceftriaxone', 'rejected'),
      order('b', 'Azithromycin'),
      order('c', 'Ceftriaxone', 'pending', '2026-11-02T10:00:00.000Z'),
    ],
    [],
    [],
  ],
  ['the orders are too old for the list', ['a', 'b'], [], [], []],
])('of a regimen that was sent, %s', (_, ids, orders, unsent, cancelled) => {
  const lost = lostDrugs(drugs, orders, sent(...ids));
  expect([names(lost.unsent), names(lost.cancelled)]).toEqual([unsent, cancelled]);
});

test.each([
  ['Co-trimoxazole', 'pending', 'ART of this visit is not at the pharmacy.'],
  ['abacavir-lamivudine', 'pending', 'NOT sent: dolutegravir.'],
  ['abacavir-lamivudine', 'cancelled', 'ART of this visit is not at the pharmacy.'],
])('with %s alone (%s) a visit says: %s', (name, status, says) =>
  expect(missingArt(['abacavir-lamivudine', 'dolutegravir'], [order('a', name, status)], sent('a'))).toBe(
    says,
  ),
);
