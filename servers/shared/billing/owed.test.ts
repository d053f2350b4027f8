/*
 * Checks what a patient is said to owe and how charges come about: bed days, laboratory tests,
 * imaging and work billed outside. Each test builds a world of its own, puts rows straight into
 * its tables, runs the billing functions on them and reads the result back as totals, charges or
 * notifications. No state passes from one test to the next, but within a test the steps build on
 * each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { accountsOf } from '../../kit/accounts';
import type { Call } from '../../kit/routes';
import type { Table } from '../../kit/table';
import { type ServerName, World } from '../../kit/world';
import { pricedServices } from '../../sample/prices';
import { billOutsideWork, chargeTests } from '../laboratoryPrices';
import { formerRatesOf, openBedDays, postBedDays } from './bedDays';
import { chargesOf, postCharge } from './charges';
import { amountOwed } from './owed';

/**
 * The cast hides that this call carries only tables, a world, a facility and a time zone. Code
 * under test that reads anything else, such as the user, gets undefined.
 */
const world = () => {
  const own = new World('owed', 'none');
  const table = (name: string): Table => {
    // A bare name belongs to the hospital's own server: "encounters" becomes ehr and encounters,
    // while "lis:requests" keeps its prefix as the place.
    const [place, rest] = name.includes(':') ? name.split(':') : ['ehr', name];
    return own.table(place as ServerName, rest!);
  };
  // Days are counted in the zone of this header, so UTC keeps the expected dates the same on
  // whatever machine the tests run.
  return { table, world: own, facilityId: 'h', headers: { 'x-timezone': 'UTC' } } as unknown as Call;
};

test('what is owed counts each service once, whichever register holds it', () => {
  const call = world();
  // The row is spread last, so a row can replace the default facility, as the invoice of "other"
  // does.
  const put = (table: string, ...rows: object[]) => {
    for (const row of rows) call.table(table).add({ patientId: 'p', facilityId: 'h', ...row });
  };
  put('encounters', { _id: 'stay', type: 'IPD', status: 'active', startedAt: '2026-12-01' });
  // The charge below says "potassium" in small letters and brings prices of 1 and 2; the expected
  // 22 shows that the listed price wins, whatever the case.
  put('fee-schedule', {
    category: 'laboratory',
    description: 'Potassium',
    standardPrice: 22,
    isActive: true,
  });
  // Only the 30.1 counts for the hospital: the second invoice is superseded and the third belongs
  // to another facility. The source number LAB-1 also keeps the laboratory's copy of the same bill
  // from being added again.
  put(
    'invoices',
    { status: 'partially_paid', balanceAmount: 30.1, sourceInvoiceNumber: 'LAB-1' },
    { status: 'superseded', balanceAmount: 500 },
    { status: 'pending', balanceAmount: 70, facilityId: 'other' },
  );
  put(
    'pharmacy-sales',
    { billingStatus: 'pending', balanceAmount: 12.2 },
    { billingStatus: 'deleted', balanceAmount: 9 },
  );
  put('lis:requests', { _id: 'r', requestingFacilityId: 'h' }, { _id: 's', requestingFacilityId: 'other' });
  // LAB-1 is held by the hospital already and LAB-3 was requested by another facility, which
  // leaves the 8 of LAB-2.
  put(
    'lis:invoices',
    { invoiceNumber: 'LAB-1', status: 'INVOICED', balanceAmount: 30.1, requestIds: ['r'] },
    { invoiceNumber: 'LAB-2', status: 'INVOICED', balanceAmount: 8, requestIds: ['r'] },
    { invoiceNumber: 'LAB-3', status: 'INVOICED', balanceAmount: 40, requestIds: ['s'] },
  );
  put('advance-deposits', { status: 'collected', amount: 50, refundedAmount: 20 });
  const service = { patientId: 'p', facilityId: 'h', category: 'laboratory', description: 'potassium' };
  // A report that is sent, amended and sent again is one service.
  for (const unitPrice of [1, 2]) postCharge(call, { ...service, sourceId: 'request 1', unitPrice });
  // The total takes the unused deposit off: 30.1 + 12.2 + 8 + 22 - 30 = 42.3.
  expect(amountOwed(call, 'p')).toEqual({
    hospital: 30.1,
    pharmacy: 12.2,
    laboratory: 8,
    notBilled: 22,
    deposits: 30,
    total: 42.3,
  });
});

// A stay from 1 to 4 March touches four days. The 1st and 2nd cost the ICU rate; the 3rd, on which
// the patient moved, already costs that of the ward, as does the 4th, so 1800 + 240 is owed before
// anything is charged.
test('each day in a bed is owed once, at the rate of the bed of that day, charged or not', () => {
  const call = world();
  call.table('beds').add({ _id: 'icu', dailyRate: 900, wardName: 'ICU', bedNumber: '1' });
  call.table('beds').add({ _id: 'ward', dailyRate: 120, wardName: 'West', bedNumber: '2' });
  const stay = call.table('encounters').add({
    _id: 'stay',
    type: 'IPD',
    patientId: 'p',
    facilityId: 'h',
    status: 'discharged',
    startedAt: '2026-03-01T08:00:00Z',
    endedAt: '2026-03-04T10:00:00Z',
    formerBeds: [
      { bedId: 'icu', allocatedAt: '2026-03-01T23:00:00Z', releasedAt: '2026-03-03T09:00:00Z' },
      { bedId: 'ward', allocatedAt: '2026-03-03T09:00:00Z', releasedAt: '2026-03-04T10:00:00Z' },
    ],
  }) as never;
  const owed = () => amountOwed(call, 'p').total;
  expect(owed()).toBe(2 * 900 + 2 * 120);
  // Somebody wrote the first two by hand.
  const byHand = { category: 'accommodation', quantity: 2, netAmount: 1500, status: 'posted' };
  // With a quantity of 2 and no day named, the charge stands for the first two days: 1500 replaces
  // their 1800, and the two ward days stay open.
  const nights = chargesOf(call).add({ ...byHand, encounterId: 'stay', patientId: 'p', facilityId: 'h' });
  expect(owed()).toBe(1500 + 2 * 120);
  chargesOf(call).remove(nights._id);
  // The second call finds all four days charged and posts none, so posting can be repeated.
  expect([postBedDays(call, stay), postBedDays(call, stay)]).toEqual([4, 0]);
  expect(owed()).toBe(2 * 900 + 2 * 120);
  const [first] = chargesOf(call).all();
  // A voided day is waived, not open again: its 900 leaves the total, and openBedDays does not
  // offer it anew.
  chargesOf(call).update(first!._id, { status: 'voided' });
  expect(owed()).toBe(900 + 2 * 120);
  expect(openBedDays(call, stay)).toEqual([]);
  // Back on the evening of the same day, and home the day after.
  const again = { type: 'IPD', patientId: 'p', facilityId: 'h', status: 'discharged' };
  const times = { startedAt: '2026-03-04T20:00:00Z', endedAt: '2026-03-05T09:00:00Z' };
  const lain = { bedId: 'ward', allocatedAt: times.startedAt, releasedAt: times.endedAt };
  const next = call.table('encounters').add({ ...again, ...times, formerBeds: [lain] }) as never;
  // Evaluated afresh at each call, because the charges of the former stay change between the
  // expectations.
  const openDays = () => openBedDays(call, next).map(({ day }) => day);
  expect(openDays()).toEqual(['2026-03-05']);
  // Voided alone it was a favour; with all others the whole stay was a mistake.
  const ofFormer = chargesOf(call).by('encounterId', 'stay');
  const shared = ofFormer.filter(({ bedDay }) => bedDay === '2026-03-04');
  // The two rounds add up. First only the charge of 4 March is voided, and the day stays settled
  // because others of that stay still stand; then all of them are, and the new stay has to pay for
  // 4 March itself.
  for (const [charges, open] of [
    [shared, ['2026-03-05']],
    [ofFormer, ['2026-03-04', '2026-03-05']],
  ] as const) {
    for (const { _id } of charges) chargesOf(call).update(_id, { status: 'voided' });
    expect(openDays()).toEqual(open);
  }
});

test('a new rate of a bed counts from its day on, and a slip leaves nothing behind', () => {
  const call = world();
  const DAY = 86_400_000;
  // Relative to now, because a new rate takes effect on the day it is set.
  const ago = (days: number) => new Date(Date.now() - days * DAY).toISOString();
  const bed = { _id: 'hdu', dailyRate: 600, wardName: 'HDU', bedNumber: '1' };
  call.table('beds').add(bed);
  const stay = { _id: 'stay', type: 'IPD', patientId: 'p', facilityId: 'h', bedId: 'hdu' };
  // Still in the bed and begun two days ago, so the stay has three open days, the last of them
  // today.
  const held = call.table('encounters').add({ ...stay, startedAt: ago(2) }) as never;
  const set = (dailyRate: number) => {
    const now = call.table<typeof bed>('beds').need('hdu') as never;
    // The former rates are worked out from the bed as it is before this update writes the new
    // rate.
    call.table('beds').update('hdu', { dailyRate, formerRates: formerRatesOf(call, now, dailyRate) });
    return openBedDays(call, held).map(({ rate }) => rate);
  };
  expect(set(8000)).toEqual([600, 600, 8000]);
  // The 8000 was set and corrected on the same day, so no day keeps it. Going back to 600 then
  // leaves no former rate at all.
  expect(set(800)).toEqual([600, 600, 800]);
  expect(set(600)).toEqual([600, 600, 600]);
  expect(call.table('beds').need('hdu').formerRates).toEqual([]);
});

test('a result that comes after the bill opens the account again', () => {
  const call = world();
  call
    .table('encounters')
    .add({ _id: 'stay', type: 'OPD', patientId: 'p', facilityId: 'h', status: 'completed' });
  // The account shares its id with the visit. Once the late charge is posted this row is gone,
  // which is how the account opens again.
  call.table('charge-accounts').add({ _id: 'stay', status: 'closed' });
  const late = { sourceId: 'x', patientId: 'p', facilityId: 'h', category: 'imaging', description: 'Scan' };
  expect(postCharge(call, { ...late, encounterId: 'stay', unitPrice: 5 })).toMatchObject({
    encounterId: 'stay',
    unitPrice: 5,
  });
  expect(call.table('charge-accounts').size).toBe(0);
});

test('a picture has the price of its examination, however it was worded; without one the office is told', () => {
  const call = world();
  const own = { category: 'imaging', facilityId: 'h', isActive: true };
  for (const { description, standardPrice } of pricedServices.filter(each => each.category === 'imaging'))
    call.table('fee-schedule').add({ ...own, description, standardPrice });
  call
    .table('encounters')
    .add({ _id: 'stay', type: 'OPD', patientId: 'p', facilityId: 'h', status: 'active' });
  // The role and the active membership in facility h make this account the one that is told of a
  // missing price.
  accountsOf(call.world).add({
    _id: 'officer',
    roles: ['billing officer'],
    memberships: [{ facilityId: 'h', isActive: true }],
  } as never);
  // The wording serves as source id too, so differently worded studies are separate charges.
  const charged = (modality: string, bodyPart: string, studyDescription: string, views?: string[]) =>
    postCharge(call, {
      sourceId: studyDescription,
      patientId: 'p',
      facilityId: 'h',
      category: 'imaging',
      description: studyDescription,
      examination: { modality, bodyPart, studyDescription, views },
    });
  // Two views of the chest cost 90, and the same examination without views 60.
  expect([
    charged('x_ray', 'Chest', 'Chest X-ray PA/Lateral', ['PA', 'Lateral'])?.unitPrice,
    charged('x_ray', 'Chest', 'Chest X-ray')?.unitPrice,
    charged('x_ray', 'Forearm', 'Forearm X-ray AP')?.unitPrice,
    charged('ct_scan', 'Head', 'Head CT')?.unitPrice,
    charged('ultrasound', 'Abdomen', 'Abdomen Ultrasound')?.unitPrice,
  ]).toEqual([90, 60, 60, 520, 120]);
  // Checked before the MRI is charged, so the single notification below can only come from that
  // one.
  expect(call.table('notifications').size).toBe(0);
  expect(charged('mri', 'Knee', 'Knee MRI')).toMatchObject({ lacksPrice: true });
  expect(call.table('notifications').all()).toMatchObject([{ recipientUserId: 'officer', patientId: 'p' }]);
});

test('a laboratory test without a price waits for the billing office; one that is free does not', () => {
  const call = world();
  call
    .table('encounters')
    .add({ _id: 'stay', type: 'OPD', patientId: 'p', facilityId: 'h', status: 'active' });
  // A price of 0 in the master list means that nobody has set one. The test called "free" is
  // listed at 30 and becomes free only through the custom price of 0 that the hospital offers it
  // at.
  for (const [_id, price] of [
    ['priced', 12],
    ['unpriced', 0],
    ['free', 30],
  ] as const)
    call.table('lis:master-tests').add({ _id, testName: _id, price });
  call.table('lis:offered-tests').add({ labTestId: 'free', customPrice: 0 });
  const tests = ['priced', 'unpriced', 'free'].map(_id => ({ _id, testCode: _id, testName: _id }));
  chargeTests(call, { _id: 'r', patientId: 'p', requestingFacilityId: 'h', tests } as never);
  const items = [{ id: '1', name: 'Sent away', domain: 'laboratory', status: 'resulted' }];
  expect(billOutsideWork(call, { _id: 'o', patientId: 'p', facilityId: 'h', items } as never)).toEqual({});
  const charged = chargesOf(call).all();
  // Unpriced and free both stand at 0; only lacksPrice tells them apart.
  expect(charged.map(each => [each.description, each.unitPrice, each.lacksPrice === true])).toEqual([
    ['priced', 12, false],
    ['unpriced', 0, true],
    ['free', 0, false],
    ['Sent away', 0, true],
  ]);
});
