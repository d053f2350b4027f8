/*
 * Checks how records from several lists become the rows of one nurse's worklist, and how those
 * rows are ordered, filtered and counted. Plain objects go through normalizeNurseRow or
 * joinWorklist, and the rules under test then read the result. The rows in ward are built once,
 * when the module loads, and serve both the sorting and the counting tests, so a patient added
 * there changes the expected names and numbers of both.
 */
import { expect, test } from 'vitest';
import { vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import type { Fields } from '#core/kit/answers';
import type { ShiftBed } from '../services/activeShift';
import { normalizeNurseRow } from './worklistRow';
import {
  countDashboardPatients,
  inView,
  joinWorklist,
  needsTriage,
  visibleWorklist,
  type WorklistSort,
} from './worklistRules';

/**
 * The spread comes last, so a test names only the sources it is about and beds and careTeam stay
 * empty otherwise.
 */
const join = (active: Fields[], more: object = {}) =>
  joinWorklist({ active, beds: [], careTeam: [], ...more });
const namesOf = (rows: readonly { name: string }[]) => rows.map(row => row.name).join(' ');

// A told type wins over hints: NO_VISIT stays although a bed is given. Without one, a bed makes it
// IPD, an ED visit ED, and nothing at all OPD.
test.each([
  [{ type: 'Inpatient' }, 'IPD'],
  [{ encounterType: 'EMERGENCY_VISIT' }, 'ED'],
  [{ type: 'NO_VISIT', bed: 'A1' }, 'NO_VISIT'],
  [{ bedAssignment: { bed: 'A1' } }, 'IPD'],
  [{ edVisitId: 'e1' }, 'ED'],
  [{}, 'OPD'],
])('%o came as %s', (source, type) => {
  expect(normalizeNurseRow({ _id: 'p', ...source }).type).toBe(type);
});

test('what is awaited and what was measured is read as each list tells it', () => {
  // With a single row the count is 1 or 0, so it serves as a yes or no for that source.
  const counted = (source: Fields) =>
    countDashboardPatients([normalizeNurseRow({ _id: 'p', ...source })])['pending-labs'];
  expect([{ pendingLabs: true }, { pendingItems: ['Culture'] }, { pendingLabs: ['K'] }].map(counted)).toEqual(
    [1, 1, 1],
  );
  expect([{ pendingLabs: false }, { pendingItems: [], pendingLabs: [] }, {}].map(counted)).toEqual([0, 0, 0]);
  const { latestVitals } = normalizeNurseRow({ _id: 'p', clinical: { vitals: 'BP 120/80 · HR 88' } });
  expect(vitalsSnapshotOf(latestVitals)).toMatchObject({ bp: '120/80', hr: 88, spo2: undefined });
});

test('what two lists know of one visit stands in one row', () => {
  const ada = { _id: 'a', name: 'Ada', type: 'ED' };
  // Both records share the key "a ED", so they merge. Only the listed one has edStatus, which
  // needsTriage reads, and only the active one has pendingLabs.
  const rows = join([{ ...ada, status: 'active', pendingLabs: true }], {
    listed: [{ patientId: 'a', name: 'Ada', type: 'ED', edStatus: 'arrived', condition: null }],
  });
  expect(rows).toHaveLength(1);
  expect([needsTriage(rows[0]!), rows[0]!.hasPendingLabs]).toEqual([true, true]);
});

test.each([
  [true, 'critical', '88'],
  [false, 'stable', '97'],
])('how somebody is, the list says that was read last (%s)', (isListedNewer, condition, spo2) => {
  // Both lists fill the same fields, so only isListedNewer decides. By default the values of
  // active lie on top; when it is true, condition and vitals of the listed record are laid over
  // them again.
  const row = { _id: 'a', name: 'Ada', type: 'IPD' };
  const [ada] = join([{ ...row, condition: 'stable', latestVitals: { spo2: '97' } }], {
    listed: [{ ...row, condition: 'critical', latestVitals: { spo2: '88' } }],
    isListedNewer,
  });
  expect(ada).toMatchObject({ condition, latestVitals: { spo2 } });
});

test('a second list hides no danger that the first one tells, and lends nobody a stranger’s facts', () => {
  const findings = (active: Fields, listed: Fields) =>
    join([{ type: 'ED', ...active }], { listed: [{ type: 'ED', ...listed }] })[0]!.criticalFindings;
  expect(findings({ _id: 'a', criticalFindings: ['K 6.9'] }, { _id: 'a', criticalFindings: [] })).toEqual([
    'K 6.9',
  ]);
  // Without an id or a number both have an empty key, so they are not matched although their types
  // are equal.
  expect(findings({ name: 'Unknown man' }, { name: 'Unknown woman', criticalFindings: ['K 6.9'] })).toEqual(
    [],
  );
});

test('each patient once, by the heavier visit; rows without a number stay apart; beds and care team add theirs', () => {
  const bed = {
    bedNumber: 'MW-02',
    patientId: 'C',
    patientName: 'Cara',
    wardName: 'Medical Ward',
  } as ShiftBed;
  // Keys ignore case, so "a" and "A" are one person and IPD (3) replaces OPD (1). Cara's bed is
  // added before the care team, which is why she stays IPD.
  const rows = join(
    [
      { _id: 'a', name: 'Ann', type: 'OPD' },
      { _id: 'A', name: 'Ann', type: 'IPD' },
      { name: 'No one', mrn: 'N/A' },
      { name: 'Nobody', mrn: 'N/A' },
    ],
    {
      beds: [bed],
      careTeam: [
        { _id: 'c', name: 'Cara' },
        { _id: 'd', name: 'Dan' },
      ],
    },
  );
  expect(rows.map(({ name, type, bedNumber }) => [name, type, bedNumber])).toEqual([
    ['Ann', 'IPD', ''],
    ['Cara', 'IPD', 'MW-02'],
    ['Dan', 'OPD', ''],
    ['No one', 'OPD', ''],
    ['Nobody', 'OPD', ''],
  ]);
});

/**
 * By weight Crit has 4000, High7 3007 and High2 3002: the score only decides between equal labels.
 */
const ward = join([
  { _id: '1', name: 'Crit', condition: 'critical', type: 'IPD', bed: 'B-10' },
  { _id: '2', name: 'High2', acuityLabel: 'High', acuityScore: 2, type: 'IPD', bed: 'B-2' },
  { _id: '3', name: 'High7', acuityLabel: 'High', acuityScore: 7, type: 'IPD', bed: 'B-1' },
  { _id: '4', name: 'New', type: 'ED' },
  { _id: '5', name: 'Dead', type: 'IPD', isDeceased: true },
]);

test.each<[WorklistSort, string]>([
  ['Highest Acuity', 'New Crit High7 High2'],
  ['Lowest Acuity', 'New High2 High7 Crit'],
  ['Name (A-Z)', 'New Crit High2 High7'],
  ['Bed', 'New High7 High2 Crit'],
])('by %s, whoever waits for triage first', (sort, names) => {
  // Dead is missing because the tab All leaves out the deceased. Beds compare as numbers, so B-2
  // comes before B-10.
  expect(namesOf(visibleWorklist(ward, { only: null, tab: 'All', search: '', sort }))).toBe(names);
});

test('an unanswered finding or a triage that can’t wait weighs more than whatever word was chosen', () => {
  const found = { criticalFindings: ['Potassium 7.4 mmol/L'] };
  const bed = { bedNumber: 'MW-02', patientId: 'b', patientName: 'Ben', ...found } as unknown as ShiftBed;
  const rows = join(
    [
      { _id: 'a', name: 'Ann', condition: 'stable', ...found },
      { _id: 'b', name: 'Ben', acuityLabel: 'Stable' },
      { _id: 'c', name: 'Cara', isDeceased: true, ...found },
      { _id: 'd', name: 'Dan', condition: 'stable' },
      { _id: 'e', name: 'Eve', type: 'ED', priority: 'level_1' },
      { _id: 'f', name: 'Fay', type: 'ED', priority: 'level_2', condition: 'stable' },
    ],
    { beds: [bed] },
  );
  // Ben's finding is known only to his bed, and joining it raises his Stable to Critical. Cara's
  // finding no longer counts because she is dead, and Fay's level 2 gives Urgent.
  expect(rows.map(({ acuity }) => acuity)).toEqual([
    ...['Critical', 'Critical', undefined, undefined],
    ...['Critical', 'Urgent'],
  ]);
  expect(rows[1]).toMatchObject(found);
});

test('whoever lies in her bed is hers, also without a record', () => {
  const bed = { bedNumber: 'MW-03', patientId: '', patientName: 'Unknown man' } as ShiftBed;
  // The empty patientId keeps the bed out of the matching by key. Other has a record but is not in
  // the empty set, so only the man in the bed remains.
  const rows = join([{ _id: '9', name: 'Other' }], { beds: [bed] });
  expect(namesOf(inView(rows, new Set()))).toBe('Unknown man');
});

test('the dead are counted apart, and only hers are hers', () => {
  // Dead is of type IPD too, yet counts under deceased alone: four living, three of them IPD.
  expect(countDashboardPatients(ward)).toMatchObject({ All: 4, IPD: 3, ED: 1, deceased: 1 });
  const mine = { only: new Set(['2', '5']), search: '', sort: 'Bed' } as const;
  expect(namesOf(visibleWorklist(ward, { ...mine, tab: 'All' }))).toBe('High2');
  expect(namesOf(visibleWorklist(ward, { ...mine, tab: 'deceased' }))).toBe('Dead');
});
