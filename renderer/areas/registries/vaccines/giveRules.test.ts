/*
 * Checks the rules around giving a vaccine by calling them directly, with no screen and no server.
 * The fixtures go through the same mappers that shape server answers, and the clock is fixed, so
 * each expected day or lateness can be worked out by hand. The tests go from the choice of a batch
 * to the doses ticked beforehand, then to what is sent, and last to how changes waiting on the
 * device alter the plan and the due list.
 */
import { expect, test } from 'vitest';
import type { WaitingChange } from '#core/http/waitingChanges';
import { severeReactionsOf } from '../services/immunizationReactions';
import { dueGroupOf, stockItemOf } from '../services/immunizationService';
import { immunizationRecordOf, plannedDoseOf } from '../services/plannedDose';
import { withWaitingDoses, withWaitingRecords } from '../services/waitingDoses';
import { shownBatch, sourceOptions, stockItemMatchesVaccine, usualSource } from './doseSources';
import {
  batchItems,
  batchOutcome,
  bornFrom,
  cautionFor,
  firstTicks,
  lotDiffers,
  problemsInWords,
  problemsOf,
} from './giveRules';
import { deferralText, planFigures, planGroups } from './planRows';
import { doseLines, withWaitingGroups, worklistRows } from './worklistRows';

/**
 * Tuesday 10 March 2026, 9:00 in local time, as the month counts from 0. Every lateness and gap
 * below is measured from here.
 */
const now = new Date(2026, 2, 10, 9);
/**
 * Without other fields this is a Pentavalent dose nine days overdue, which gets ticked as long as
 * nothing speaks against it.
 */
const dose = (id: string, fields: object = {}) =>
  plannedDoseOf({ id, vaccineName: 'Pentavalent', status: 'overdue', dueDate: '2026-03-01', ...fields });
/**
 * Reactions are derived from the same records, so one recorded dose can count both for the gap and
 * as a severe reaction. The plan is empty; tests that need the order of doses put their own in.
 */
const historyOf = (recorded: object[] = []) => {
  const records = immunizationRecordOf.list(recorded);
  return { plan: [], recorded: records, reactions: severeReactionsOf([], records) };
};

const item = (drugName: string, batches: object[], drugCode = drugName) =>
  stockItemOf({ id: drugCode, drugCode, drugName, batches });
/**
 * A expires first but B has the open vial, so the two rules for choosing a batch give different
 * answers.
 */
const penta = item('Pentavalent vaccine', [
  { id: 'a', batchNumber: 'A', expiryDate: '2026-05-01', remainingQuantity: 4 },
  { id: 'b', batchNumber: 'B', expiryDate: '2026-09-01', remainingQuantity: 9, openVialDosesLeft: 3 },
]);

test('a dose can be given from the birth on, as far as that is known', () => {
  // With the day alone the moment is the start of that day; an exact time wins over it and loses
  // its seconds. An estimated day gives an empty string, just like no day at all.
  const born = { dateOfBirth: '2026-03-05T00:00:00.000Z' };
  const at = new Date(2026, 2, 5, 19, 10, 40);
  expect(
    [born, { ...born, bornAt: at.toISOString() }, { ...born, dateOfBirthEstimated: true }, {}].map(bornFrom),
  ).toEqual(['2026-03-05T00:00', '2026-03-05T19:10', '', '']);
});

test('the open vial is named first; another product of a similar name is offered and never taken for it', () => {
  const [first] = sourceOptions(dose('1'), [penta], penta.drugCode);
  expect(first).toMatchObject({
    value: 'auto',
    label: expect.stringContaining('lot B (open vial, 3 doses left)'),
  });
  expect(shownBatch('auto', [penta], penta.drugCode)?.batchNumber).toBe('B');
  // "td" is contained in "tdapvaccine", which is enough to offer the item. To be chosen beforehand
  // the name must be equal once "vaccine" is cut from its end, and "tdap" is not "td".
  const other = item('Tdap vaccine', [{ id: 't', batchNumber: 'T' }]);
  const td = { vaccineName: 'Td' };
  expect(stockItemMatchesVaccine(other, td)).toBe(true);
  expect(usualSource(td, [other])).toBe('manual');
  // Without a linked code the first batch of the item is named, so this is A although B has the
  // open vial.
  expect(usualSource({ vaccineName: 'Pentavalent' }, [penta])).toBe('a');
  // A queue is sent hours later: nobody but the person knows the vial then.
  expect(usualSource(dose('1'), [penta], penta.drugCode, true)).toBe('');
});

// An immunoglobulin matches only a dose that is one itself, however it is spaced. Otherwise the
// letters and digits of the dose's name must occur in the item's: "hepb" is not in
// "hepatitisbvaccine". A single letter is too short to count, or "B" would find BCG.
test.each([
  ['Hepatitis B Immunoglobulin', 'Hepatitis B', false],
  ['Hepatitis B Immuno globulin', 'Hepatitis B immunoglobulin', true],
  ['Hepatitis B immunoglobulin', 'Hepatitis B immunoglobulin', true],
  ['Hepatitis B vaccine', 'Hep-B', false],
  ['BCG vaccine', 'B', false],
])('%s for %s: %s', (drugName, vaccineName, matches) => {
  expect(stockItemMatchesVaccine({ drugName }, { vaccineName })).toBe(matches);
});

test('a dose after a severe reaction is never ticked beforehand, wherever the reaction was recorded', () => {
  const doses = [dose('1'), dose('2', { vaccineName: 'Oral polio' })];
  const reacted = historyOf([
    {
      id: 'r',
      vaccineName: 'Pentavalent vaccine',
      reactionSeverity: 'severe',
      administeredDate: '2025-12-01',
    },
  ]);
  expect([...firstTicks(doses, historyOf(), now)]).toEqual(['1', '2']);
  expect([...firstTicks(doses, reacted, now)]).toEqual(['2']);
  // What could not be loaded is not "no reaction".
  expect([...firstTicks(doses, undefined, now)]).toEqual([]);
  // A single dose is wanted without asking whether it is due, but it still has to pass the
  // caution.
  expect([...firstTicks([dose('1')], reacted, now)]).toEqual([]);
});

test('a reaction and the gap of one vaccine hold for those that contain it', () => {
  // A planned dose, which hides the stock item of the same name in this test.
  const penta = dose('1');
  const after = (more: object) => historyOf([{ id: 'r', vaccineName: 'Hepatitis B', ...more }]);
  const reacted = after({
    reactionSeverity: 'severe',
    adverseReactions: 'Collapse',
    administeredDate: '2025-12-01',
  });
  expect(cautionFor(penta, [penta], reacted, now).reaction).toBe('Collapse');
  // The doctor who agrees is noted with each thing that speaks against it.
  const allergyTo = () => 'Egg allergy: rash';
  expect(cautionFor(penta, [penta], reacted, now, allergyTo).reaction).toBe('Collapse; Egg allergy: rash');
  // Eight days before the clock and with no reaction, so only the gap can raise the doubt.
  const lately = after({ administeredDate: new Date(2026, 2, 2, 8).toISOString() });
  expect(cautionFor(penta, [penta], lately, now).doubt).toMatch(/Hepatitis B.*2 Mar/);
});

test('a dose that comes months too early is not ticked: the child would never get the one that counts', () => {
  const planned = {
    vaccineName: 'Measles-rubella',
    doseNumber: '1st dose',
    status: 'scheduled',
    ageInDays: 270,
  };
  // Being the only dose it is wanted although it is not due; the doubt alone keeps it unticked.
  // That doubt needs both the original due day and the age in days.
  const measles = dose('1', { ...planned, dueDate: '2026-12-05', originalDueDate: '2026-12-05' });
  expect(cautionFor(measles, [measles], historyOf(), now).doubt).toContain('too early');
  expect([...firstTicks([measles], historyOf(), now)]).toEqual([]);
  // Planned two days after the clock and still ticked: a dose may come a little before its day and
  // count.
  const due = dose('2', { ...planned, dueDate: '2026-03-12', originalDueDate: '2026-03-12' });
  expect([...firstTicks([due], historyOf(), now)]).toEqual(['2']);
});

test('two doses of one vaccine are not given at once, nor one right after another', () => {
  const doses = [
    dose('1', { doseNumber: '1st dose', dueDate: '2026-02-01' }),
    dose('2', { doseNumber: '2nd dose' }),
  ];
  // The second dose finds the first, due four weeks before it, in the same list and gets a doubt;
  // the first has none before it.
  expect([...firstTicks(doses, historyOf(), now)]).toEqual(['1']);
  const given = doses.map(each => ({ dose: each, choice: { source: 'auto', lotNumber: '' } }));
  // Each of the two doses finds the other, but the vaccine is named once.
  expect(problemsOf(given, '2026-03-10T09:00').twice).toEqual(['Pentavalent']);
  const lately = historyOf([
    { id: 'r', vaccineName: 'Pentavalent', administeredDate: new Date(2026, 2, 2, 8).toISOString() },
  ]);
  expect(cautionFor(doses[0]!, [doses[0]!], lately, now).doubt).toMatch(/2 Mar/);
});

test('an allergy on record counts like a reaction, and no dose is given before the one it follows', () => {
  const doses = [dose('1', { dueDate: '2026-02-01' }), dose('2', { doseNumber: '2nd dose' })];
  const allergyTo = () => 'Egg allergy: anaphylaxis';
  expect([...firstTicks([doses[0]!], historyOf(), now, allergyTo)]).toEqual([]);
  expect(cautionFor(doses[0]!, doses, historyOf(), now, allergyTo).reaction).toContain('Egg');
  const history = { ...historyOf(), plan: doses };
  // The list holds this dose alone, as when only one was asked for, so the earlier one can be
  // found only in the plan of the history.
  expect(cautionFor(doses[1]!, [doses[1]!], history, now).doubt).toMatch(/has not been given yet/);
  expect([...firstTicks([doses[0]!], history, now)]).toEqual(['1']);
});

test('a server that says nothing of the doses does not make them wait on this computer', () => {
  const results = [{ scheduleId: '1', ok: true }];
  expect(batchOutcome({ success: true, data: { results } })).toEqual({ waits: false, results });
  expect(batchOutcome({ statusCode: 200, data: { results } })).toEqual({ waits: false, results });
  // `toEqual` takes an undefined property as absent, so this also proves that no results are made
  // up when the server names none.
  expect(batchOutcome({ success: true })).toEqual({ waits: false });
  expect(batchOutcome({ success: true, _isLocal: true, data: {} })).toEqual({ waits: true });
});

test('a reaction that nobody has judged is no mild one', () => {
  // Given 99 days before the clock, so the gap is no reason here. The mild case below is ticked
  // with the same facts, which leaves the unknown severity as the cause.
  const facts = { vaccineName: 'Pentavalent', administeredDate: '2025-12-01', hasAdverseReaction: true };
  const history = historyOf([{ id: 'r', ...facts, adverseReactions: 'Blue and limp' }]);
  expect(cautionFor(dose('1'), [dose('1')], history, now).doubt).toContain('Blue and limp');
  expect([...firstTicks([dose('1')], history, now)]).toEqual([]);
  const mild = historyOf([{ id: 'r', ...facts, reactionSeverity: 'mild' }]);
  expect([...firstTicks([dose('1')], mild, now)]).toEqual(['1']);
});

test('what is due today does not bring the doses of next week along', () => {
  const next = dose('2', { vaccineName: 'BCG', status: 'due', dueDate: '2026-03-18' });
  expect([...firstTicks([dose('1'), next], historyOf(), now)]).toEqual(['1']);
  // Nothing is due by today, so the fallback takes all that counts as due now. With two doses in
  // the list the rule for a single one does not apply.
  expect([...firstTicks([next, { ...next, _id: '3', vaccineName: 'MR' }], historyOf(), now)]).toEqual([
    '2',
    '3',
  ]);
});

test('lots are asked for, and what a doctor has agreed to stands in the note', () => {
  // Blanks count as nothing for the lot and the doctor. The expiry is compared as text by day, so
  // a lot that expires on the day of giving would still pass.
  const manual = { source: 'manual', lotNumber: ' ', expirationDate: '2026-03-09' };
  const given = [{ dose: dose('1'), choice: manual, reaction: 'Seizure', agreedBy: ' ' }];
  expect(problemsInWords(problemsOf(given, '2026-03-10T09:00'))).toEqual([
    'enter the lot for Pentavalent',
    'the lot for Pentavalent has expired',
    'which doctor has agreed to Pentavalent?',
  ]);
  const choice = { source: 'manual', lotNumber: ' X1 ', expirationDate: '2026-08-01' };
  const [sent] = batchItems([{ ...given[0]!, choice, agreedBy: 'Dr Okuk' }], '2026-03-10T09:00', ' Ward ');
  // A typed lot goes out with `skipStock` and without a batch. The time without a zone is read as
  // local, hence equal to `now`, and the trimmed note comes before the agreement.
  expect(sent).toEqual({
    scheduleId: '1',
    administeredDate: now.toISOString(),
    lotNumber: 'X1',
    skipStock: true,
    expirationDate: '2026-08-01T00:00:00.000Z',
    notes: 'Ward. Dr. Okuk agreed in spite of: Seizure',
  });
  expect(lotDiffers('A', 'B')).toContain('lot A was shown');
  expect(lotDiffers('a1 ', 'A1')).toBe('');
});

test('a dose that was given here and waits to be sent is not due a second time', () => {
  const plan = [dose('1'), dose('2')];
  // The cast lets the fixture carry only the fields that matter here.
  const change = {
    kind: 'new',
    id: 'local_1',
    owners: [],
    collection: 'immunization',
    fields: { items: [{ scheduleId: '1', administeredDate: now.toISOString() }] },
  } as unknown as WaitingChange;
  const known = withWaitingDoses(plan, [change], 'child');
  expect(planFigures(known.plan)).toMatchObject({ given: 1, overdue: 1 });
  expect([...known.waiting]).toEqual(['1']);
  // Nor is the next dose of the same vaccine ticked an hour later.
  const history = withWaitingRecords({ ...historyOf(), plan }, [change]);
  // Both doses are due on the same day, so neither is the earlier one; it is the waiting dose,
  // taken in as a record, that holds the second back.
  expect([...firstTicks([plan[1]!], history, now)]).toEqual([]);
});

test('a dose that was given here and refused stays open, and says so in the plan and in the due list', () => {
  const change = {
    kind: 'new',
    id: 'local_1',
    owners: [],
    collection: 'immunization',
    refused: true,
    fields: { items: [{ scheduleId: '1' }], _syncFailed: true, _syncError: 'Lot A is recalled.' },
  } as unknown as WaitingChange;
  // A refused change must not count as waiting, or the dose would look given; it stays overdue and
  // carries the server's words.
  const { plan, waiting } = withWaitingDoses([dose('1'), dose('2')], [change], 'child');
  expect(plan.map(({ status, refusal }) => [status, refusal])).toEqual([
    ['overdue', 'Lot A is recalled.'],
    ['overdue', undefined],
  ]);
  expect(waiting.size).toBe(0);
  const groups = dueGroupOf.list([{ id: 'c1', doses: [dose('1')], overdueCount: 1 }]);
  const [left] = withWaitingGroups(groups, [change]);
  expect(doseLines(left!.doses, 'due', now)[0]!.doses).toEqual(['Pentavalent, given here, not accepted']);
  // Somebody has recorded it since.
  const recorded = dose('1', { immunizationRecord: { id: 'r' } });
  expect(withWaitingDoses([recorded], [change], 'child').plan).toEqual([recorded]);
});

test('what waits here counts in the due list and its figures, and a reaction stands beside its dose', () => {
  const change = (id: string, fields: object) =>
    ({ kind: 'changed', id, owners: [], collection: 'immunization', fields }) as unknown as WaitingChange;
  const groups = dueGroupOf.list([
    { id: 'c1', doses: [dose('1'), dose('2', { vaccineName: 'BCG' })], overdueCount: 2, isDefaulter: true },
    { id: 'c2', doses: [dose('3')], overdueCount: 1 },
  ]);
  const left = withWaitingGroups(groups, [
    change('2', { deferredUntil: '2026-03-20T00:00:00.000Z' }),
    change('local_1', { items: [{ scheduleId: '1' }, { scheduleId: '3' }] }),
  ]);
  // `toMatchObject` compares the length of arrays, so this also proves that the second child is
  // gone, its only dose being given. The first child's two overdue doses fall to 0: one is given,
  // the other deferred.
  expect(left).toMatchObject([{ _id: 'c1', doses: [{ _id: '2', status: 'deferred' }], overdueCount: 0 }]);
  const given = dose('1', { immunizationRecord: { id: 'r' } });
  // The change carries the identifier of the record, not of the dose, and is matched through it.
  const reaction = change('r', { reactionSeverity: 'severe', adverseReactions: 'Seizure' });
  expect(withWaitingDoses([given], [reaction], 'c1').plan).toMatchObject([{ reactionSeverity: 'severe' }]);
});

test('a dose that can be given no more is no part of the whole', () => {
  const given = { status: 'complete', immunizationRecord: { id: 'r' } };
  const template = { scheduleTemplate: { id: 't', ageInDays: 42 } };
  const plan = [
    dose('1', { ...given, ...template }),
    dose('2', { windowClosed: true, ...template }),
    dose('3', { prescriptionReason: 'Outbreak response', ...template }),
  ];
  // The closed dose is left out of the total, so one of two is given, 50 percent. It is counted as
  // missed and not as overdue, although its status says so.
  expect(planFigures(plan)).toMatchObject({ total: 2, given: 1, percent: 50, missed: 1, overdue: 1 });
  // 42 days make 6 weeks. The dose with a reason for prescribing stands in its own group despite
  // having the same template.
  expect(planGroups(plan).map(({ label, doses }) => [label, doses.length])).toEqual([
    ['6 weeks', 2],
    ['Added for this child', 1],
  ]);
  expect(planGroups(plan, { hidesGiven: true, filter: 'overdue' }).map(({ label }) => label)).toEqual([
    'Added for this child',
  ]);
});

test('why a dose was put off is still known on the day on which it is due', () => {
  // One entry in the history is one deferral; the last case has two and is told even while the
  // dose is deferred.
  const once = { deferredReason: 'Fever', deferredByName: 'Anna Wari', deferralHistory: [{}] };
  const said = (fields: object) => deferralText(dose('1', { ...once, ...fields }), now);
  // Until then the state of the dose says it.
  expect(said({ status: 'deferred', dueDate: '2026-03-20' })).toBe('');
  expect(said({ status: 'due', dueDate: '2026-03-10' })).toBe('Was deferred: Fever (Anna Wari)');
  expect(said({ status: 'deferred', deferralHistory: [{}, {}] })).toContain('Deferred 2 times');
});

test('a child is found by a vaccine, and then shows all its doses, the same lateness in one line', () => {
  const doses = [
    { id: '1', vaccineName: 'BCG', status: 'overdue', dueDate: '2026-03-01' },
    { id: '2', vaccineName: 'Oral polio', status: 'overdue', dueDate: '2026-03-01' },
    { id: '3', vaccineName: 'MR', status: 'deferred', dueDate: '2026-03-12', deferredReason: 'Fever' },
  ];
  const groups = dueGroupOf.list([
    { id: 'c1', patient: { id: 'c1', name: 'Litia' }, doses, overdueCount: 2 },
    { id: 'c2', patient: { id: 'c2', name: 'Ana' }, doses: [doses[2]] },
  ]);
  const find = (filter: 'all' | 'due' | 'overdue', search = '') =>
    worklistRows(groups, { view: 'due', filter, search }).map(row => [row.patient.name, row.doses.length]);
  // The search picks the child by one vaccine and leaves its doses whole, whereas the filters
  // below cut them: the deferred dose falls under "due", the other two under "overdue".
  expect(find('all', 'polio')).toEqual([['Litia', 3]]);
  expect(find('due')).toEqual([
    ['Litia', 1],
    ['Ana', 1],
  ]);
  expect(find('overdue')).toEqual([['Litia', 2]]);
  // From 1 to 10 March is nine days, the same for two doses, so they share a line; the reason for
  // the deferral follows the name in lower case.
  expect(doseLines(groups[0]!.doses, 'due', now)).toEqual([
    { key: 'overdue', when: '9 days overdue', doses: ['BCG', 'Oral polio'] },
    { key: 'deferred', when: 'Deferred to 12 Mar', doses: ['MR, fever'] },
  ]);
});
