/*
 * Checks how the pharmacy reads prescriptions and words what it shows. Raw orders go through
 * `prescriptionRowOf`, and the tests look at the lines, urgency, warnings and names that come out.
 * The rest covers severities, status labels, shortage messages and counted units. No server is
 * needed, since the functions under test work on plain objects.
 */
import { expect, test } from 'vitest';
import { normalizeCdsSeverity, pharmacyOrderStatusBadge } from '../vocabulary';
import { countText } from './countedUnits';
import { getOrderMedicationName, getOrderPatientName, getOrderPrescriberName } from './orderNames';
import { pharmacyErrorMessage } from './pharmacyErrors';
import { outstandingOf, prescriptionRowOf } from './prescriptionRows';

test('each medicine of a grouped prescription keeps its own code, quantity, unit and batch', () => {
  // The parts are listed in the opposite order to the ids, so matching them by position would give
  // the wrong batch and amount.
  const { lines } = prescriptionRowOf({
    _id: 'p1',
    batchNumber: 'OF-THE-FIRST',
    orderIds: ['o1', 'o2'],
    medicationNames: ['Amoxicillin 500 mg', 'Paracetamol'],
    drugCodes: ['A1', 'P1'],
    quantitiesToDispense: [21, 2],
    dosageForms: ['capsule', 'suspension'],
    medications: [
      { orderId: 'o2', totalDispensed: 1 },
      { orderId: 'o1', batchNumber: 'AX7' },
    ],
  });
  // For `o2` 2 were prescribed and 1 dispensed, which leaves 1. Its batch stays empty: the number
  // on the prescription must not be lent to a line that has none.
  expect(
    lines.map(line => [line.orderId, line.drugCode, outstandingOf(line), line.unit, line.batchNumber]),
  ).toEqual([
    ['o1', 'A1', 21, 'capsule', 'AX7'],
    ['o2', 'P1', 1, 'bottle', ''],
  ]);
});

test('"STAT" stands beside the medicine that is needed at once, not beside what was ordered before it', () => {
  const row = prescriptionRowOf({
    _id: 'p1',
    priority: 'stat',
    orderIds: ['o1', 'o2'],
    medicationNames: ['Doxycycline 100 mg', 'Paracetamol 500 mg'],
    medications: [
      { orderId: 'o1', dosage: '100 mg', priority: 'routine' },
      { orderId: 'o2', dosage: '1000 mg', priority: 'stat' },
    ],
  });
  expect(row).toMatchObject({ isUrgent: true, medications: 'Paracetamol 500 mg', dosage: '1000\u00A0mg' });
  // "stat" ranks 1 and "routine", which is not among the four urgent words, ranks 5, so `o2` moves
  // to the front.
  expect(row.lines.map(line => line.orderId)).toEqual(['o2', 'o1']);
});

test('what speaks against two medicines of one prescription is listed once', () => {
  const issue = { severity: 'minor', detail: 'Takes amoxicillin already.' };
  const grave = { severity: 'contraindicated', detail: 'Penicillin allergy.' };
  const { detectedIssues } = prescriptionRowOf({ _id: 'p1', detectedIssue: [issue, grave, issue] });
  // The repeated issue goes because both tier and detail agree. The others keep the order in which
  // they came and are not sorted by gravity.
  expect(detectedIssues.map(({ tier }) => tier)).toEqual(['minor', 'contraindicated']);
});

test('a single order is read from whichever fields hold it', () => {
  // The broken `patientName` must lose to the parts of the name, and the quantity arrives as text.
  // An empty `overrideReason` still counts as an override, because without a clear flag the mere
  // presence of the field decides.
  const row = prescriptionRowOf({
    id: 'order-000777',
    patient: { _id: 'u1', firstName: 'Mary', lastName: 'Kila' },
    patientName: 'undefined undefined',
    medication: { name: ' Codeine ', drugCode: 'C1', quantity: '10' },
    urgency: 'STAT',
    overrideReason: '',
    cds: { severity: 'Severe' },
  });
  // The number people read out is made from the last six characters of the id, as the order brings
  // none of its own.
  expect(row).toMatchObject({
    rxId: 'RX-000777',
    patient: 'Mary Kila',
    patientId: 'u1',
    medications: 'Codeine',
    isUrgent: true,
    hasOverride: true,
    cdsSeverity: 'major',
  });
  expect(row.lines).toMatchObject([{ orderId: 'order-000777', drugCode: 'C1', prescribed: 10 }]);
});

test.each([
  ['Severe', 'major'],
  ['contraindicated and major', 'contraindicated'],
  [{ level: 'MODERATE' }, 'moderate'],
  ['no interaction', 'none'],
  ['NO_INTERACTIONS_FOUND', 'none'],
  ['no data', null],
  ['not safe', null],
  ['No interaction check possible', null],
  ['unknown', null],
  ['not assessed', null],
  [{}, null],
  [3, null],
])('the severity %j is %j', (given, severity) => {
  // "none" and null must stay apart: on an open order "none" means no review, while null leaves
  // the decision to the issues and warning flags. Text such as "no data" must therefore not pass
  // for "no interaction". Where two grades are named, the graver counts.
  expect(normalizeCdsSeverity(given)).toBe(severity);
});

test.each([
  ['returned_on_hold', 'Returned'],
  ['on_hold', 'On hold'],
  ['stock_unavailable', 'Stock hold'],
  ['ready_for_collection', 'Ready'],
  ['dispensed', 'Dispensing'],
  ['inactive', 'Discontinued'],
  ['unverified', 'Pending'],
  ['sent', 'Awaiting review'],
  [undefined, 'Pending'],
])('the status %j reads %s', (status, label) => {
  // Several of these contain another status, such as "active" in "inactive" or "on_hold" in
  // "returned_on_hold", so a careless partial match would show here.
  expect(pharmacyOrderStatusBadge(status).label).toBe(label);
});

test('names that are missing, blank or in an odd place', () => {
  expect(getOrderPatientName({ patient: { firstName: 'Ana' } })).toBe('Ana');
  expect(getOrderPatientName('x')).toBe('Unknown Patient');
  expect(getOrderMedicationName({ items: [{}] })).toBe('N/A');
  // A doctor's name of blanks counts as missing, and the e-mail address serves in its place.
  expect(getOrderPrescriberName({ doctorName: ' ', prescribedBy: { email: 'a@b.c' } })).toBe('a@b.c');
});

test('a shortage is told with its figures, where the server has sent them', () => {
  // Builds the refusal with its body under `data`, which is the first place where the code is
  // looked for.
  const refused = (data: object) =>
    pharmacyErrorMessage({ message: 'x', data: { code: 'INSUFFICIENT_STOCK', ...data } });
  expect(refused({ requestedQuantity: 1200, totalAvailable: -3, unit: 'tablets' })).toBe(
    'Not enough stock. Requested 1,200 tablets, only 0 tablets available.',
  );
  // With just one of the two figures the plain sentence stands alone.
  expect(refused({ requestedQuantity: 5 })).toBe('Not enough stock.');
  // An error without a code or message gives the caller's fallback.
  expect(pharmacyErrorMessage({}, 'Try again')).toBe('Try again');
  // The number and its unit are joined by a non-breaking space, so a comparison with an ordinary
  // space would fail.
  expect([countText(1, 'suppository'), countText(2, 'suppository')]).toEqual([
    '1\u00A0suppository',
    '2\u00A0suppositories',
  ]);
});
