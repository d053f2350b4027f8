import { expect, test } from 'vitest';
import { destroyedText, destructionProblem, signaturesFor } from './destructionRules';
import {
  checkRegisterEntry,
  controlledDrugOf,
  controlledDrugPickHint,
  entryWordsOf,
  hasOtherChanges,
  isCorrection,
  movementText,
  registerEntryOf,
  registerFormOf,
  unnamedIn,
} from './registerRules';
import { formatReturnPeriod, monthBefore } from './returnRules';

const morphine = controlledDrugOf({ id: 'm', name: 'Morphine', strength: '10 mg', dosageForm: 'tablet' });

test.each([
  [[], '', '', true, /No controlled drugs are set up/],
  [[], '', '', false, /^$/],
  [[morphine], '  ', '', true, /^$/],
  [[morphine], 'morph', '', true, /Pick the medicine/],
  [[morphine], 'codeine', '', true, /No controlled drug matches "codeine"/],
  [[morphine], 'codeine', 'm', true, /^$/],
])('the hint under a medicine field', (catalogue, typed, id, isLoaded, hint) => {
  expect(controlledDrugPickHint(catalogue, typed, id, isLoaded)).toMatch(hint);
});

test('two forms of one name are told apart, also where the name holds the strength', () => {
  const named = { id: 'n', name: 'Morphine 10 mg', strength: '10 mg', dosageForm: 'ampoule' };
  expect([morphine, controlledDrugOf(named)].map(unnamedIn)).toEqual(['', 'ampoule']);
});

test('half an ampoule stays half an ampoule, and only a moved balance needs a correction with its reason', () => {
  const entry = registerEntryOf({
    _id: 'e',
    medicineName: 'Morphine',
    quantityDispensed: 2.5,
    units: 'ampoule',
    movementType: 'wastage',
    witnessVerified: true,
    patientName: 'Mary Kila',
  });
  const form = registerFormOf(entry);
  expect([form.quantity, movementText(entry)]).toEqual([2.5, '−2.5\u00a0ampoules']);
  expect(['mL', ' Units', ''].map(units => movementText({ ...entry, units }))).toEqual([
    ...['−2.5\u00a0mL', '−2.5\u00a0units', '−2.5\u00a0units'],
  ]);
  expect(isCorrection(entry, { ...form, ward: 'Surgical' })).toBe(false);
  expect(checkRegisterEntry({ ...form, ward: 'Surgical' }, entry)).toEqual({});
  expect(checkRegisterEntry({ ...form, quantity: 2 }, entry).reason).toMatch(/is a correction, not an edit/);
  expect(entryWordsOf({ ...form, ward: '' })).toMatchObject({ ward: '', patientName: 'Mary Kila' });
  const changes = [{ quantity: 2 }, { quantity: 2, batchNumber: 'B7' }, { movementType: 'supply' }];
  expect(changes.map(change => hasOtherChanges(entry, { ...form, ...change }))).toEqual([false, true, false]);
});

test('a supply names patient and prescriber, a delivery neither; nothing is written without a medicine', () => {
  const form = { ...registerFormOf(), quantity: 3 };
  expect(Object.keys(checkRegisterEntry(form))).toEqual(['drug', 'patientName', 'prescribingDoctor']);
  expect(checkRegisterEntry({ ...form, drug: morphine, movementType: 'receipt' })).toEqual({});
  expect(
    checkRegisterEntry({ ...form, drug: morphine, movementType: 'receipt', quantity: '' }),
  ).toHaveProperty('quantity');
});

test('two different people stand behind a destruction', () => {
  const form = { drug: morphine, batchNumber: '', quantity: 2, method: 'kit', regulatorFormReference: '' };
  const person = (witnessUserId: string) => ({
    witnessToken: 't',
    witnessName: 'X',
    email: witnessUserId,
    witnessUserId,
  });
  const witness = person('a');
  const cases = [
    destructionProblem({ ...form, quantity: 0 }, {}),
    destructionProblem(form, { authoriser: witness }),
    destructionProblem(form, { witness, authoriser: { ...person(''), email: 'b' } }),
    destructionProblem(form, { witness, authoriser: witness }),
    destructionProblem(form, { witness, authoriser: person('b') }),
  ];
  expect(cases.map(text => text.slice(0, 12))).toEqual([
    'Quantity des',
    'Witness auth',
    'Authorising ',
    'The authoris',
    '',
  ]);
});

test('who signed for two tablets has not signed for twenty', () => {
  const form = { drug: morphine, batchNumber: '', quantity: 2, method: 'kit', regulatorFormReference: '' };
  const witness = { witnessToken: 't', witnessName: 'X', email: 'a', witnessUserId: 'a' };
  const signed = { witness: { ...witness, shown: destroyedText(form) } };
  const codeine = controlledDrugOf({ id: 'c', name: 'Codeine', strength: '30 mg', dosageForm: 'tablet' });
  const later = [{ method: 'other' }, { quantity: 20 }, { drug: codeine }];
  expect(later.map(change => Boolean(signaturesFor({ ...form, ...change }, signed).witness))).toEqual([
    ...[true, false, false],
  ]);
});

test.each([
  ['2026-03-01', '2026-03-31', 'March 2026'],
  ['2026-03-15T00:00:00.000Z', '2026-04-14', '15 March 2026 – 14 April 2026'],
  ['2026-03-01', '', '—'],
])('the period of a return', (start, end, label) => {
  expect(formatReturnPeriod(start, end)).toBe(label);
});

test('a return is usually about the month before', () => {
  expect(monthBefore('2026-01-31')).toEqual({ start: '2025-12-01', end: '2025-12-31' });
});
