/*
 * Pins down how raw laboratory orders are turned into inbox rows and what those rows then say:
 * their tabs, pill, next step, age and turnaround. Plain field objects go through `labOrderOf`
 * first, and mostly through `toIncomingRequestRow` after it, so the cases also cover how the two
 * work together. Ages and turnarounds are measured against one fixed moment that is handed in. The
 * last cases look at which patient number is shown and how an estimated age is worded.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { labOrderOf } from '../services/labOrder';
import { displayPatientId, displayRequestPatientId, labPatientInWords } from '../shared/requests/labIdentity';
import { turnaroundStatus } from '../shared/requests/turnaround';
import {
  fitsInbox,
  type InboxTab,
  isInTab,
  mergeIncoming,
  requestAge,
  requestOffers,
  requestStatusPill,
  toIncomingRequestRow,
} from './inboxRules';

/**
 * The defaults stand before the spread, so a case can replace them. Without further arguments the
 * row counts as the laboratory's own request, and one without any status becomes pending.
 */
const row = (fields: Fields) =>
  toIncomingRequestRow(labOrderOf({ id: 'r1', patientName: 'Mary Kila', ...fields }));
/**
 * The filter keeps the order of this list, so expected tabs have to be written in the order
 * pending, approved, rejected, all.
 */
const tabsOf = (fields: Fields) =>
  (['pending', 'approved', 'rejected', 'all'] as InboxTab[]).filter(tab => isInTab(row(fields), tab));
/**
 * A fixed clock keeps the minute counts exact: `ago(75)` is 08:45 UTC on that day, whenever the
 * tests run.
 */
const NOW = Date.parse('2026-12-30T10:00:00Z');
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

test.each<[string, Fields, string[], string, string]>([
  ['a new one', {}, ['pending', 'all'], 'Pending', 'review'],
  ['an approved one', { status: 'approved' }, ['approved', 'all'], 'Approved', 'collect'],
  [
    'approved by itself',
    { status: 'pending', approvalStatus: 'AUTO_APPROVED' },
    ['all'],
    'Approved',
    'collect',
  ],
  [
    'a sample that was refused',
    { status: 'approved', specimenRejected: true, specimenCondition: 'too_old' },
    ['rejected', 'all'],
    'Recollect · too old',
    'collect',
  ],
  [
    'a refused sample of a server that keeps the state',
    { status: 'sample_collected', specimenRejected: true },
    ['rejected', 'all'],
    'Recollect',
    'collect',
  ],
  ['sent without another state', { status: 'approved', dispatchedAt: ago(5) }, [], 'Approved', 'nothing'],
  [
    'cancelled after a refused sample',
    { status: 'cancelled', specimenRejected: true },
    [],
    'Recollect',
    'nothing',
  ],
  ['an urgent one', { priority: 'STAT' }, ['pending', 'all'], 'STAT', 'review'],
])('%s stands where it belongs and offers its next step', (_, fields, tabs, label, offers) => {
  // An empty list means that the request has left the inbox altogether, since even "all" does not
  // take it.
  expect(tabsOf(fields)).toEqual(tabs);
  expect(requestStatusPill(row(fields)).label).toBe(label);
  expect(requestOffers(row(fields))).toBe(offers);
});

test('an order that arrived without its content never shows', () => {
  // The lower-case source must be recognised too. A single test name is enough content to bring
  // the order back.
  const hollow = { id: 'x', source: 'fhir_api' };
  expect(isInTab(toIncomingRequestRow(labOrderOf(hollow)), 'all')).toBe(false);
  expect(isInTab(toIncomingRequestRow(labOrderOf({ ...hollow, testName: 'Glucose' })), 'all')).toBe(true);
});

test('an outside order that the laboratory has already stands there once, and what is urgent comes first', () => {
  // Order "a" is in both lists and keeps its place as the laboratory's own, so it carries no
  // external mark. "c" is stat and leads although it is the newest; of the other two, "b" has
  // waited 50 minutes and stands before "a" with 10.
  const rows = mergeIncoming(
    [
      { id: 'a', requestDate: ago(10) },
      { id: 'b', requestDate: ago(50) },
    ].map(labOrderOf),
    [{ id: 'a' }, { id: 'c', priority: 'stat', orderDate: ago(1) }].map(labOrderOf),
  );
  expect(rows.map(({ id, _isExternalOrder }) => [id, _isExternalOrder])).toEqual([
    ['c', true],
    ['b', undefined],
    ['a', undefined],
  ]);
});

test('filters: urgency word by word, tests by the names that are shown', () => {
  // The first test is known only by its code and takes its name from the map handed in below; the
  // second brings its own name.
  const order = labOrderOf({ id: 'r1', priority: 'URGENT', tests: ['FBC', { testName: 'Glucose' }] });
  const urgent = toIncomingRequestRow(order, false, { FBC: 'Full blood count' });
  const fits = (filters: object) => fitsInbox(urgent, { tab: 'all', urgency: '', test: '', ...filters });
  expect([fits({ urgency: 'urgent' }), fits({ urgency: 'stat' })]).toEqual([true, false]);
  // Case does not matter, but the whole name has to match: "Blood" is only a part of "Full blood
  // count" and finds nothing.
  expect([fits({ test: 'Full Blood Count' }), fits({ test: 'Blood' })]).toEqual([true, false]);
});

test.each([
  [{ priority: 'stat', requestDate: ago(30) }, 'on_track', '30 min / 1 h'],
  [{ priority: 'stat', requestDate: ago(75) }, 'breached', '1 h 15 min / 1 h'],
  [{ priority: 'stat', requestDate: ago(90), completedAt: ago(0) }, 'late', '1 h 30 min ⚠'],
  [{ requestDate: ago(90), dispatchedAt: ago(0) }, 'on_time', '1 h 30 min ✓'],
  [{ priority: 'stat' }, 'unknown', '—'],
])('turnaround of %o is %s', (request, status, label) => {
  expect(turnaroundStatus(labOrderOf(request), NOW)).toMatchObject({ status, label });
});

test.each([
  [0.2, 'just now'],
  [1.5, '2 mins ago'],
  [59.6, '1 hr ago'],
  [3000, '2 days ago'],
])('%d minutes ago', (minutes, text) => {
  // Minutes are rounded before the unit is chosen, so 59.6 becomes 60 and reads as one hour. 3000
  // minutes are 50 hours, which are cut down to 2 days.
  expect(requestAge(row({ requestDate: ago(minutes) }), NOW)).toBe(text);
});

test.each([
  [['NAT-1234', 'VEL-0002'], 'VEL-0002', 'VEL-0002'],
  [['QLD-DL-77', '12345'], 'QLD-DL-77', '—'],
  [['FHIR-abc'], '—', '—'],
  [['960f69ee-5f9b-4fa2-ae6f-a7e52b2242a0', 'H-77'], 'H-77', 'H-77'],
])('of the numbers %j people see theirs', ([mrn, veltoId], home, inbox) => {
  const entry = labOrderOf({ patient: { mrn, veltoId } });
  // The two functions may differ for the same patient: "QLD-DL-77" is shown by the first, while
  // the second gives a dash.
  expect([displayPatientId(entry), displayRequestPatientId(entry)]).toEqual([home, inbox]);
});

test('an age that somebody guessed stays a guess in the laboratory', () => {
  const patient = { name: 'Ana Vagi', dateOfBirth: '1951-01-01', dateOfBirthEstimated: true };
  // The sign for "about" must be there, while the number of years is left open because no clock is
  // handed in.
  expect(labPatientInWords(labOrderOf({ _id: 'r1', patient }))).toMatch(/· ≈\s\d+\sy$/);
});
