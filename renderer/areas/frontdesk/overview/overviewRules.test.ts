/*
 * Pins down the rules behind the dashboard's figures, alerts, worklist, referrals, tasks and
 * activity by calling their functions directly, without a server or a page. Inputs are small
 * literal records, often with fields left out, since the rules must cope with answers of differing
 * shape. Several cases are gathered into one array, so the position in the expected list tells
 * which case broke.
 */
import { expect, test } from 'vitest';
import { activePatientOf } from '#areas/patients/services/activePatient';
import { isInDanger } from '#areas/patients/shared/ConditionTag';
import { typedPage } from './alerts/PageNavigator';
import { noAlertsText, type PatientAlert, type PatientAlerts } from './alerts/patientAlerts';
import { countBeds, summaryFiguresOf } from './figures/hospitalSummary';
import { matchingEvents } from './side/activityFeed';
import { ageOfReferral, minutesAgo, originLine, tagOf } from './side/incomingReferrals';
import { canBeAccepted, taskKind, taskTime } from './side/taskRules';
import { type WorklistChoice, worklistQuery } from './worklist/activePatients';
import { canBeDischarged, stayOfRow } from './worklist/discharge';

test('figures: the trend has its sign, and an answer without any is no empty hospital', () => {
  // The figures sit inside a data field here, so this also covers the unwrapping of an answer.
  const figure = (trendDirection?: string) =>
    summaryFiguresOf({ data: { ipdPatients: { count: 12, trend: 5, trendDirection } } })?.ipd.change;
  expect(['down', 'neutral', 'up', undefined].map(figure)).toEqual([-5, 0, 5, 5]);
  // A list, a plain text and an empty record hold none of the named figures, so each gives null
  // and not a row of zeros.
  expect([[{ count: 3 }], 'Guest network', {}].map(summaryFiguresOf)).toEqual([null, null, null]);
});

test('counts the beds that the device knows', () => {
  const beds = [
    { wardType: 'ICU', status: 'Available' },
    { type: 'icu', status: 'occupied' },
    { type: 'general', status: 'OCCUPIED' },
  ];
  // Letter case is ignored and either type field may name the ICU: two beds are ICU beds, one of
  // them is available, and two of the three are occupied.
  expect(countBeds(beds)).toEqual({ totalBeds: 3, bedsOccupied: 2, icuBeds: 2, icuBedsLeft: 1 });
});

test('that all are stable is said only when both levels answered so just now', () => {
  // Starts from nothing known, so each case states which levels have answered.
  const alerts = (fields: Partial<PatientAlerts>) => ({ list: [], counts: {}, failed: [], ...fields });
  const calm = alerts({ counts: { critical: 0, warning: 0 } });
  const stable = { description: 'All patients are stable' };
  expect(noAlertsText(calm, 'all')).toEqual({ title: 'No alerts', ...stable });
  expect(noAlertsText(calm, 'warning')).toEqual({ title: 'No warning patients', ...stable });
  // The third argument withdraws the reassurance although both counts are 0.
  expect(noAlertsText(calm, 'all', false)).toEqual({ title: 'No alerts' });
  // The chosen level has no patients, but the critical one failed, so nothing may be said about
  // the whole.
  expect(noAlertsText(alerts({ counts: { warning: 0 }, failed: ['critical'] }), 'warning')).toEqual({
    title: 'No warning patients',
  });
  const critical = { _id: 'p', _alertLevel: 'critical' } as PatientAlert;
  // The warning tab is empty while a critical patient exists; the title may say the first, but the
  // description must not call everybody stable.
  expect(noAlertsText(alerts({ list: [critical], counts: { critical: 1, warning: 0 } }), 'warning')).toEqual({
    title: 'No warning patients',
  });
});

test('the worklist asks for what its tab means', () => {
  const ask = (choice: Partial<WorklistChoice>) =>
    worklistQuery({ period: 'daily', tab: 'all', scope: 'action', page: 1, ...choice });
  // Even in the action scope, the tab of the deceased does not ask for those needing action.
  expect(ask({ tab: 'deceased' })).not.toHaveProperty('needsAction');
  expect(ask({ tab: 'labs', page: 3 })).toMatchObject({ pendingLabs: 'true', needsAction: 'true', page: 3 });
});

test('who has an open finding is in danger, whatever was said of them earlier', () => {
  const row = activePatientOf({
    _id: 'e1',
    patientId: 'c87b117c-28e0-4f58-a358-b9c398956e74',
    type: 'Emergency',
    edVisitId: 'v1',
    condition: 'stable',
    criticalFindings: ['Glucose 2.1 mmol/L'],
    bed: 'ED-3',
  });
  // The open finding outweighs the recorded 'stable'. Being in danger does not rule out a
  // discharge.
  expect([isInDanger(row), canBeDischarged(row)]).toEqual([true, true]);
  // The row says 'Emergency', while the stay needs 'ED' together with the id of the emergency
  // visit.
  expect(stayOfRow(row)).toMatchObject({ type: 'ED', emergencyVisitId: 'v1' });
  // A recorded 'critical' no longer counts once the patient has died.
  expect(isInDanger(activePatientOf({ condition: 'critical', isDeceased: true }))).toBe(false);
});

// Pages count from 1, so 0 and 12 of 10 lead nowhere, and neither does an empty field.
test.each([
  ['12', 10, undefined],
  ['7', 10, 7],
  ['0', 10, undefined],
  ['', 10, undefined],
])('typing %j of %d pages goes to %s', (text, pages, page) => expect(typedPage(text, pages)).toBe(page));

// The units are rounded: 90 minutes are 1.5 hours and read 2h; 33,000 are about 22.9 days, or 3
// weeks; 50,400 are 35 days and read as a month. A number sent as text gives an empty text.
test.each([
  [0.5, 'just now'],
  [30, '30m ago'],
  [90, '2h ago'],
  [33_000, '3w ago'],
  [50_400, '1mo ago'],
  ['90', ''],
])('%s minutes read %j', (minutes, text) => expect(minutesAgo(minutes)).toBe(text));

test('a referral says where it comes from, in both shapes of the servers', () => {
  const old = {
    departmentType: 'Surgery',
    referringClinician: { name: 'Dr. Paul Gande' },
    wardType: 'high_care',
  };
  expect(originLine(old)).toBe('From Surgery · Dr. Paul Gande · High Care');
  // Parts that are missing leave no separator behind.
  expect(originLine({ fromFacilityName: 'Hilltop' })).toBe('From Hilltop');
  const sentAt = '2026-03-01T08:00:00Z';
  // The present moment is passed in, so the age of two hours does not depend on when the test
  // runs.
  expect(ageOfReferral({ sentAt }, Date.parse('2026-03-01T10:00:00Z'))).toBe('2h ago');
  expect([tagOf({ tag: 'TRAUMA' })?.label, tagOf({ tag: 'burn_unit' })?.label, tagOf({})]).toEqual([
    'Trauma',
    'Burn Unit',
    undefined,
  ]);
});

test('tasks: time, kind, and what may be accepted', () => {
  // Built from local parts, so 09:05 holds in whatever time zone the test runs; the month counts
  // from 0, which makes 2 March.
  const startTime = new Date(2026, 2, 1, 9, 5).toISOString();
  expect([taskTime({ startTime }), taskTime({}), taskKind({ type: 'FRONT_DESK' }), taskKind({})]).toEqual([
    '09:05',
    'Now',
    'Front Desk',
    'Task',
  ]);
  // A task from an appointment cannot be accepted, while one without a source can.
  expect([canBeAccepted({}), canBeAccepted({ source: 'appointment' })]).toEqual([true, false]);
});

test('finds activity by patient, number or event within its kind', () => {
  const events = [
    { type: 'admission', label: 'Admitted', patient: { name: 'Ana Leka', mrn: 'MRN7' } },
    { type: 'discharge', label: 'Discharged', patient: null },
  ];
  const found = (kind: string, text: string) => matchingEvents(events, kind, text).length;
  // An empty search keeps both events; ' mrn7 ' is found despite its spaces and small letters;
  // 'ana' finds no discharge, as that event has no patient; 'DISCH' matches the label.
  expect([
    found('all', ''),
    found('all', ' mrn7 '),
    found('discharge', 'ana'),
    found('all', 'DISCH'),
  ]).toEqual([2, 1, 0, 1]);
});
