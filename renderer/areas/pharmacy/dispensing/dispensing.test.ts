/*
 * Checks the rules that decide how much of a prescription is handed out, what speaks against it
 * and which batches it comes from. Raw records go through prescriptionRowOf, allergyState or
 * recalledStockKeys before a rule sees them, so the reading of those records is tested along with
 * the rules. No server or screen takes part: each rule gets its data as arguments and its answer
 * is compared directly. Beyond fixed sample records the tests share nothing, so they may run in
 * any order.
 */
import { expect, test } from 'vitest';
import { allergyState } from '#core/clinical/allergyState';
import { prescriptionRowOf } from '../services/prescriptionRows';
import { isRecalled, recalledStockKeys } from '../services/recalledStock';
import {
  dispenseProblem,
  isWitnessed,
  missingQuantities,
  openConcerns,
  quantityOf,
  shortLines,
  withFormer,
} from './queueRules';
import {
  batchesFor,
  findInStock,
  isNamedAlike,
  obstacleOf,
  quantitiesOnShelf,
  severalBatches,
  shelfOf,
} from './shelf';

/**
 * The arrays run in parallel by position. Of a, 4 of 10 are gone, so 6 are outstanding; b is
 * untouched at 20; c has no known quantity.
 */
const { lines } = prescriptionRowOf({
  _id: 'p',
  orderIds: ['a', 'b', 'c'],
  medicationNames: ['A', 'B', 'C'],
  quantitiesToDispense: [10, 20, null],
  medications: [{ orderId: 'a', totalDispensed: 4 }, { orderId: 'b' }, { orderId: 'c' }],
});

test('what is still outstanding is handed out; less than that stays owing', () => {
  // Nothing was typed for a, so it gets the outstanding 10 − 4 = 6. The text '15' is read as a
  // number, and c stays undefined instead of becoming 0.
  expect(lines.map(line => quantityOf(line, { b: '15' }))).toEqual([6, 15, undefined]);
  // An empty text counts as an entry, so B does not fall back to its outstanding 20.
  expect(missingQuantities(lines, { b: '' }).map(line => line.name)).toEqual(['B', 'C']);
  // B owes 20 − 15 = 5 and A owes 6 − 6 = 0. C has no known outstanding amount, which counts as 0,
  // so typing 3 can't leave anything owing.
  expect(shortLines(lines, { b: 15, c: 3 }).map(({ line, owing }) => [line.name, owing])).toEqual([['B', 5]]);
});

test.each([
  [{}, 1],
  [{ isOverrideAcknowledged: true, overrideReason: 'Tolerated before' }, 0],
  [{ isOverrideAcknowledged: true, medications: [{ allergyOverrideReason: 'Tolerated before' }] }, 0],
  [{ isOverrideAcknowledged: true, medications: [{ interactionOverrideReason: 'INR is watched' }] }, 1],
])('an allergy stays open until its own override is acknowledged: %j', (order, count) => {
  const detectedIssue = [{ severity: 'contraindicated', detail: 'Aspirin allergy' }];
  // The count stays at 1 in the open cases because the detail already speaks of an allergy;
  // otherwise openConcerns would add its general sentence about one.
  expect(openConcerns(prescriptionRowOf({ _id: 'p', ...order, detectedIssue }))).toHaveLength(count);
});

const amoxicillin = { medicationNames: ['Amoxicillin 500 mg'] };
const penicillins = allergyState({ listed: ['Penicillins'] });
/**
 * The onset lies years before each override, so only the recorded date can make the allergy count
 * as new.
 */
const recorded = (recordedDate: string) =>
  allergyState({ entries: [{ name: 'Penicillins', recordedDate, onsetDate: '2011-05-02' }] });
const major = { detectedIssue: [{ severity: 'major', detail: 'Metronidazole strengthens warfarin' }] };
const accepted = { isOverrideAcknowledged: true, overrideReason: 'x' };
// Each entry holds a title, the order's fields, the allergies and the patterns expected in that
// order; an empty list means nobody is asked. A day without an hour counts until its end:
// '2026-12-30' becomes midnight UTC of the 31st, later than 09:00, so it is asked about. That case
// has no acknowledgement time, so the order's creation time stands in. Once one line names its own
// allergy override, the acceptance no longer covers the other lines.
test.each([
  ['an allergy that only the record names', amoxicillin, penicillins, [/^Penicillins allergy/]],
  ['one that was accepted', { ...amoxicillin, ...accepted }, penicillins, []],
  [
    'one that stood there when the override was accepted',
    { ...amoxicillin, ...accepted, overrideAcknowledgedAt: '2026-12-30T09:00:00Z' },
    recorded('2026-12-30T08:00:00Z'),
    [],
  ],
  [
    'one that was recorded after another one was accepted',
    { ...amoxicillin, ...accepted, overrideAcknowledgedAt: '2026-12-30T09:00:00Z' },
    recorded('2026-12-30T10:00:00Z'),
    [/^Penicillins allergy/],
  ],
  [
    'one of the same day, whose hour nobody knows',
    { ...amoxicillin, ...accepted, createdAt: '2026-12-30T09:00:00Z' },
    recorded('2026-12-30'),
    [/^Penicillins allergy/],
  ],
  [
    'one that was accepted for another medicine',
    {
      ...accepted,
      orderIds: ['a', 'b'],
      medicationNames: ['Aspirin 100 mg', 'Amoxicillin 500 mg'],
      medications: [{ orderId: 'a', allergyOverrideReason: 'x' }, { orderId: 'b' }],
    },
    penicillins,
    [/^Penicillins allergy/],
  ],
  ['a major interaction', major, allergyState({ entries: [] }), [/warfarin/]],
  ['one that was accepted too', { ...major, ...accepted }, allergyState({ entries: [] }), []],
  ['a minor finding', { detectedIssue: [{ severity: 'minor', detail: 'x' }] }, penicillins, []],
  ['allergies that nobody could read', amoxicillin, allergyState({ entries: null }), [/could not be loaded/]],
])(
  'before something is handed out, what speaks against it is asked about: %s',
  (_, order, allergies, asked) => {
    const found = openConcerns(prescriptionRowOf({ _id: 'p', ...order }), allergies);
    expect(found).toEqual(asked.map(text => expect.stringMatching(text)));
  },
);

test('what is left of a prescription pushes nobody down below the notice of what was dispensed', () => {
  // The rest goes by the id b, not a, once a has been dispensed. It is recognised by the order b
  // it shares with the former row; by row id alone the prescription would stand in the queue
  // twice.
  const [former, rest, next] = [['a', 'b'], ['b'], ['c']].map(orderIds =>
    prescriptionRowOf({ _id: orderIds[0], orderIds, medicationNames: orderIds }),
  );
  expect(withFormer([rest!, next!], { row: former!, at: 0 })).toEqual([former, next]);
});

test('a colleague hands out what somebody has witnessed', () => {
  const witnessed = { witnessId: 'm', witnessName: 'Miriam', quantityDispensed: 8 };
  const [line] = prescriptionRowOf({ _id: 'p', witnessed }).lines;
  // Both the person and the amount count: the witness m can't hand it out, and a signature for 8
  // does not cover 9.
  expect([isWitnessed(line!, 8, 'j'), isWitnessed(line!, 8, 'm'), isWitnessed(line!, 9, 'j')]).toEqual([
    true,
    false,
    false,
  ]);
});

test('a medicine is found by its whole name; one that is only alike has to be confirmed', () => {
  const stock = ['Vitamin B12', 'Amoxicillin-clavulanate', 'Paracetamol'].map(medicineName => ({
    medicineName,
    strength: '500 mg',
  }));
  const found = (name: string) => {
    const match = findInStock(name, stock);
    return match && [match.item.medicineName, match.isExact];
  };
  expect(found('paracetamol  (500 mg)')).toEqual(['Paracetamol', true]);
  expect(found('Paracetamol 250 mg')).toEqual(['Paracetamol', false]);
  // The start of a name is not enough: B1 must not lead to B12, nor Amoxi to the combination with
  // clavulanate.
  expect([found('Vitamin B1'), found('Amoxi')]).toEqual([undefined, undefined]);

  const forms = ['injection', 'tablet'].map(dosageForm => ({
    medicineName: 'Morphine',
    strength: '10 mg',
    dosageForm,
  }));
  const morphine = (form?: string) => {
    const match = findInStock('Morphine 10 mg', forms, form);
    return [match?.item.dosageForm, match?.isExact];
  };
  expect(morphine('tablets')).toEqual(['tablet', true]);
  // A match still comes back without a form or with one that is not in stock, but it is not exact,
  // so somebody has to confirm it.
  expect([morphine()[1], morphine('patch')[1]]).toEqual([false, false]);
});

test('the shelf offers what expires first, without expired and recalled batches', () => {
  const batch = (batchNumber: string, expiryDate: string, quantity: number) => ({
    drugCode: 'P1',
    medicineName: 'P',
    batchNumber,
    expiryDate,
    quantity,
  });
  // Code and batch are spelled differently from the stock on purpose: 'DRUG-p1' has to meet P1,
  // and 'Ba-d 1' has to meet BAD1.
  const recalls = recalledStockKeys([
    { drugCode: 'DRUG-p1', batchNumbers: ['Ba-d 1'] },
    { drugCode: 'X', status: 'closed' },
  ]);
  const stock = [
    batch('LATE', '2091-01-01', 5),
    batch('BAD1', '2088-01-01', 9),
    batch('OLD', '2020-01-01', 9),
    batch('SOON', '2090-01-01', 7),
  ];
  // The stock is not sorted by expiry, so the order has to come from shelfOf. What is left is 7 +
  // 5 = 12, without the 9 recalled and the 9 expired.
  const shelf = shelfOf(stock, 'P1', recalls);
  expect(shelf).toMatchObject({ batchNumber: 'SOON', left: 12 });
  expect([7, 9].map(wanted => batchesFor(stock, 'P1', recalls, wanted))).toEqual([
    'SOON',
    'SOON: 7, LATE: 2',
  ]);
  // Empty means that one batch is enough. For 99 the split ends at the 12 there are.
  expect([7, 9, 99].map(wanted => severalBatches(shelf!, wanted))).toEqual([
    '',
    'SOON: 7, LATE: 2',
    'SOON: 7, LATE: 5',
  ]);
  // Whatever was typed, the question before the last press offers what is there.
  const onShelf = [{ line: lines[1]!, shelf, obstacle: '', other: '' }];
  expect(quantitiesOnShelf(onShelf, { b: 15 }, true)).toEqual({ b: 12 });
  // A recall that lists batches does not cover the code alone, and a closed one covers nothing.
  // One without batches covers whichever batch is asked about.
  expect([
    isRecalled(recalls, 'P1'),
    isRecalled(recalls, 'X'),
    isRecalled(recalledStockKeys([{ drugCode: 'drug-X' }]), 'x', 'any'),
  ]).toEqual([false, false, true]);
});

test('what waits for an approval, or was refused one, is not handed out', () => {
  const obstacles = ['requested', 'rejected', 'approved', undefined].map(approvalStatus => {
    const [line] = prescriptionRowOf({ _id: 'o', drugCode: 'X', approvalStatus }).lines;
    // The other arguments are the same for each status, so the approval alone makes the
    // difference.
    return obstacleOf(line!, null, new Set());
  });
  expect(obstacles).toEqual([
    expect.stringMatching(/approve/),
    expect.stringMatching(/not approved/),
    '',
    '',
  ]);
});

test('a refusal is told with its figures', () => {
  const refused = (code: string, data = {}) => dispenseProblem({ data: { code, ...data } }, 'Aspirin', 30);
  expect(refused('INSUFFICIENT_STOCK', { totalAvailable: 12 })).toBe(
    'Not enough stock: 12 available across all batches, 30 requested.',
  );
  // Without a total the sentence names the medicine, so no made-up figure is shown.
  expect(refused('INSUFFICIENT_STOCK')).toContain('"Aspirin"');
  expect(refused('STRENGTH_FORM_MISMATCH', { prescribed: '20 mg' })).toContain(
    '(prescribed 20 mg, available —)',
  );
});

// Word order, brand and generic name may differ, but form and release may not. A plain metformin
// tablet does not lead to an extended-release one, while an order that names MS Contin itself
// does.
test.each([
  [{ medicationName: 'Aspirin 100 mg' }, { medicineName: 'Aspirin', strength: '100 mg' }, true],
  [{ medicationName: 'PANADOL' }, { genericName: 'Paracetamol', brandName: 'Panadol' }, true],
  [{ medicationName: 'Panadol', genericName: 'Paracetamol' }, { medicineName: 'Paracetamol 500mg' }, true],
  [{ medicationName: 'Insulin glargine' }, { medicineName: 'Glargine insulin' }, true],
  [{ medicationName: 'Hydralazine 25 mg' }, { medicineName: 'Hydroxyzine', strength: '25 mg' }, false],
  [{ medicationName: 'Vitamin B1' }, { medicineName: 'Vitamin B12' }, false],
  [
    { medicationName: 'Morphine 10 mg', dosageForm: 'tablet' },
    { medicineName: 'Morphine', dosageForm: 'injection' },
    false,
  ],
  [
    { medicationName: 'Morphine 30 mg', dosageForm: 'tablet' },
    { medicineName: 'Morphine', strength: '30 mg', dosageForm: 'tablet', brandName: 'MS Contin' },
    false,
  ],
  [
    { medicationName: 'Metformin 500 mg', dosageForm: 'tablet' },
    { medicineName: 'Metformin', strength: '500 mg', dosageForm: 'Extended-release Tablet' },
    false,
  ],
  [
    { medicationName: 'MS Contin 30 mg', dosageForm: 'tablet' },
    { medicineName: 'MS Contin', strength: '30 mg', dosageForm: 'Extended-release Tablet' },
    true,
  ],
  [
    { medicationName: 'Gliclazide 60 mg', dosageForm: 'tablet' },
    { medicineName: 'Gliclazide', dosageForm: 'Modified-release Tablet' },
    true,
  ],
])('a code may lead to another medicine: %j and %j', (ordered, item, isSame) => {
  const [line] = prescriptionRowOf({ _id: 'o', drugCode: 'X', ...ordered }).lines;
  expect(isNamedAlike(line!, item)).toBe(isSame);
});
