/*
 * These tests pin down the display rules of the doctor's home page with small hand-made rows and
 * no rendering or requests. Worklist rows are first passed through `doctorPatientOf`, so a case
 * covers the reading of the raw fields as well as the rule applied to them. Two tests at the end
 * check that reading alone: the line of vitals and the triage of a visit.
 */
import { expect, test } from 'vitest';
import { doctorPatientOf, formatVitalsSummary } from '../services/worklistRow';
import {
  conditionClass,
  externalCritical,
  filterWorklist,
  greetingOf,
  NO_FILTERS,
  newestResults,
  offersDischarge,
  riskMix,
  riskRing,
  scheduleOf,
  statusText,
  weeklyActivity,
} from './homeRules';

/**
 * Fields given by a test are spread last, so a test may replace the default id as well.
 */
const row = (fields: object) => doctorPatientOf({ _id: 'p', ...fields });

test.each([
  [{ firstName: 'Alice', lastName: 'Namaliu' }, 'Dr. Alice Namaliu'],
  [{ name: 'Alice' }, 'Alice'],
  [{}, 'Doctor'],
])('%j is greeted as %s', (user, greeting) => {
  expect(greetingOf(user)).toBe(greeting);
});

// Each dropped row fails for one reason: "gone" is closed once its status is read, "other" has
// neither this doctor nor a known patient, and "away" is the doctor's own but lies in facility f2
// while f1 is chosen. "own" names no facility and still passes.
test('today’s schedule holds who is still to come: the doctor’s own and what their patients have elsewhere', () => {
  const rows = [
    { _id: 'own', providerId: 'd1', status: 'scheduled' },
    { _id: 'gone', providerId: 'd1', status: 'No-Show' },
    { _id: 'patient', providerId: 'd2', patientId: 'p1', status: 'scheduled' },
    { _id: 'other', providerId: 'd2', patientId: 'p2', status: 'scheduled' },
    { _id: 'away', providerId: 'd1', status: 'scheduled', facility: { _id: 'f2' } },
  ];
  const choice = { doctorId: 'd1', facilityId: 'f1', patientIds: new Set(['p1']) };
  expect(scheduleOf(rows, choice).map(({ id }) => id)).toEqual(['own', 'patient']);
});

// 2026-03-10 is a Tuesday, so its 3 and the 4 labelled "Tue" add up to 7.
test('days of a week are found by their names and by their dates', () => {
  const week = weeklyActivity({
    labels: ['Monday', '2026-03-10', 'Tue'],
    appointments: [2, 3, 4],
    revenue: [],
  });
  expect(week.slice(0, 2)).toEqual([
    { label: 'Mon', value: 2 },
    { label: 'Tue', value: 7 },
  ]);
});

test('the worklist is narrowed by kind, flag and words together', () => {
  const rows = [
    row({ name: 'Mary Kila', type: 'IPD', ward: 'Medical', dischargeReady: true }),
    row({ name: 'Tom Kila', type: 'ED' }),
  ];
  const shown = (filters: object) =>
    filterWorklist(rows, { ...NO_FILTERS, ...filters }).map(({ name }) => name);
  expect(shown({ search: 'kila' })).toHaveLength(2);
  // The two words are found in different fields, "kila" in the name and "med" in the ward, which
  // is why Tom drops out.
  expect(shown({ search: 'kila med' })).toEqual(['Mary Kila']);
  // Each filter alone would find somebody, Tom by the tab and Mary by the flag; together they
  // leave nobody.
  expect(shown({ tab: 'ed', dischargeReady: true })).toEqual([]);
});

test.each([
  ['Critical', 'critical'],
  ['high risk', 'high'],
  ['Guarded', 'moderate'],
  ['', 'notAssessed'],
])('the condition "%s" is %s', (condition, level) => {
  expect(conditionClass(condition)).toBe(level);
});

test.each([
  [{ type: 'IPD', state: 'Admitted', bed: 'MAT-04' }, false],
  [{ type: 'IPD', state: 'Admitted', bed: 'MAT-04', dischargeReady: true }, true],
  // No bed board leads to them.
  [{ type: 'IPD', state: 'Admitted' }, true],
  [{ type: 'OPD', dischargeReady: true }, false],
  [{ type: 'ED' }, false],
])('whether %j can be discharged from the worklist: %s', (fields, isOffered) => {
  expect(offersDischarge(row(fields))).toBe(isOffered);
});

// The first is taken from the emergency vocabulary, while the second is in no list and is only
// split at its underscores.
test('states are read out in words, unknown ones as they came', () => {
  const texts = ['treatment_in_progress', 'seen_by_team', 'Waiting'].map(state =>
    statusText({ state, condition: '' }),
  );
  expect(texts).toEqual(['Treating', 'Seen By Team', 'Waiting']);
});

test('who is ill is counted from the worklist where nobody judged it, and nobody gives a grey ring', () => {
  // Both of these rows say "stable", yet count as high: one for its critical finding, the other
  // for the triage of a running emergency visit. With the row that says "critical" that makes 3,
  // and 1 is left as low.
  const found = row({ condition: 'stable', criticalFindings: ['Haemoglobin 5.9 g/dL'] } as never);
  const sorted = row({ type: 'ED', status: 'active', priority: 'level_2', condition: 'stable' });
  const mix = riskMix(undefined, [
    row({ condition: 'critical' }),
    row({ condition: 'stable' }),
    found,
    sorted,
  ]);
  expect(mix).toMatchObject({ total: 4, high: 3, moderate: 0, low: 1 });
  expect(riskRing({ ...mix, total: 0 })).not.toContain('conic');
});

test('the newest result comes first, one without a time last', () => {
  const item = (key: string, resultedAt?: string) => ({ key, resultedAt }) as never;
  const items = [item('none'), item('old', '2026-03-01T08:00Z'), item('new', '2026-03-02T08:00Z')];
  expect(newestResults(items).map(({ key }) => key)).toEqual(['new', 'old', 'none']);
});

test('the number of an outside order is never read as the place where the patient lies', () => {
  const found = externalCritical({ itemId: 'i1', placerOrderNumber: 'EXT-C87FD4' });
  expect(found).toMatchObject({ location: '', requestNumber: 'EXT-C87FD4' });
});

// The first source wins where both know a value, so 118/76 stands and 90/60 is ignored; pulse and
// saturation are filled in from the second.
test('vitals are written with what each of two sources knows', () => {
  expect(formatVitalsSummary({ bp: '118/76', glucose: 92 }, { hr: 72, bp: '90/60', spo2: '97%' })).toBe(
    'BP 118/76 · HR 72 · SpO2 97% · Sugar 92',
  );
  expect(formatVitalsSummary(null)).toBe('--');
});

test.each([
  ['active', 'ED', 'level_2'],
  // The visit is over, or they lie in a ward since: how they are there counts.
  ['discharged', 'ED', undefined],
  ['active', 'IPD', undefined],
])('of an %s %s visit the triage tells how urgent they are: %s', (encounterStatus, type, triage) => {
  expect(row({ encounterStatus, type, priority: 'level_2' }).triage).toBe(triage);
});
