/*
 * Checks on plain objects, with nothing rendered, how requests of both kinds become rows and which
 * lists those rows then fall into. The rows are built through the real mappers, so a failing
 * expectation may come from the mapping as well as from the rule that the test names. The dates
 * are fixed and the current time is handed in where a rule needs it, so the result does not depend
 * on the day of the run. No test leaves anything behind for the next.
 */
import { expect, test } from 'vitest';
import { appointmentsIn, doubtAboutTime, fitsAppointmentTab } from './appointments/appointmentRules';
import { imagingSteps } from './imagingSteps';
import { fitsResultTab, isUntold } from './results/resultRules';
import {
  auditEntries,
  describeAuditEntry,
  ordered,
  toReferredWorklistRow,
  toWorklistRow,
} from './worklistRules';

/**
 * `fields` is spread last, so a test can replace the usual date. Without a status the mapper makes
 * it 'requested', and without a priority 'routine'.
 */
const own = (id: string, fields: object = {}) =>
  toWorklistRow({ id, requestedAt: '2026-03-10T08:00', ...fields });
/**
 * The mapper reads `itemId` before any other identifier. No second argument is passed, so a
 * missing status becomes 'new'.
 */
const referred = (itemId: string, fields: object = {}) =>
  toReferredWorklistRow({ itemId, createdAt: '2026-03-10T08:00', ...fields });
const idsOf = (rows: readonly { id: string }[]) => rows.map(({ id }) => id);

test('both kinds of work are one list: the most urgent first, then the oldest, then what is done', () => {
  // 'protocolling' belongs to no known stage and therefore counts as waiting, while 'reported' is
  // done and sinks to the end although it is 'stat'.
  const rows = ordered([
    own('reported', { status: 'reported', priority: 'stat' }),
    own('routine'),
    referred('referred urgent', { priority: 'urgent', status: 'accepted' }),
    own('urgent since yesterday', { priority: 'Urgent', requestedAt: '2026-03-09T08:00' }),
    own('of a newer server', { status: 'protocolling', priority: 'stat' }),
  ]);
  // The open rows rank 0, 1, 1 and 2. 'Urgent' is lower-cased by the mapper, so the two urgent
  // rows tie, and 9 March comes before 10 March.
  expect(idsOf(rows)).toEqual([
    ...['of a newer server', 'urgent since yesterday', 'referred urgent', 'routine', 'reported'],
  ]);
});

// The side is added only where the text does not name it yet. "Cleft" contains the letters of
// "left" but does not name a side, so a plain search for the letters would fail here.
test.each([
  [{ bodyPart: 'Knee', laterality: 'left' }, 'Knee, left'],
  [{ studyDescription: 'Right knee X-ray', laterality: 'right' }, 'Right knee X-ray'],
  [{ bodyPart: 'Cleft palate', laterality: 'left' }, 'Cleft palate, left'],
  [{ bodyPart: 'Knees', laterality: 'bilateral' }, 'Knees, both sides'],
  [{ bodyPart: 'Chest', laterality: 'none' }, 'Chest'],
  [{}, '--'],
])('%o is shown with the side that was ordered', (fields, shown) => {
  expect(own('a', fields).bodyPart).toBe(shown);
});

test('pictures that are there are not said to be missing', () => {
  const labels = (fields: object) =>
    imagingSteps(own('a', { status: 'in_progress', ...fields })).map(({ label }) => label);
  // `orthancStudyId` alone is enough to make `hasPictures` true; `studyInstanceUid` would do the
  // same.
  expect([labels({}), labels({ orthancStudyId: 's' })]).toEqual([['Not taken'], []]);
});

test('whoever expected a patient reads who has called the examination off, and why', () => {
  const ended = { cancelledAt: '2026-03-10T09:00', cancelledByName: 'Daniel Okuk', cancelReason: 'Pregnant' };
  // The cancellation is appended after the dated moments, so it is the last event whatever its
  // time. Its fields are ignored unless the status is 'cancelled'.
  expect(own('a', { status: 'cancelled', ...ended }).timeline.at(-1)).toEqual({
    title: 'Called off',
    at: '2026-03-10T09:00',
    who: 'Daniel Okuk',
    detail: 'Pregnant',
  });
});

test('the department sees the views that were ordered, who has to be brought, and from where', () => {
  const { ordered: besides } = own('a', {
    bodyPart: 'Chest',
    studyDescription: 'Chest X-ray PA/Lateral',
    suspectedDiagnosis: 'Pneumonia',
    patientTransportRequired: true,
  });
  expect(besides).toEqual([
    'Chest X-ray PA/Lateral',
    'suspected: Pneumonia',
    'the patient has to be brought',
  ]);
  // Without a body part the description already stands in its place on the row, and would be shown
  // twice if it were listed here too.
  expect(own('b', { studyDescription: 'Chest X-ray' }).ordered).toEqual([]);
  expect(own('c', { patient: { place: 'Medical Ward, MW-02' } }).place).toBe('Medical Ward, MW-02');
});

// A place is compared without regard to case or outer spaces, but the answer writes it as it was
// booked. Another room at the same time raises no doubt, nor does a time just ten minutes gone.
test.each([
  ['2025-03-10T08:30', '', 'This was 365 days ago.'],
  ['2026-03-10T08:30', 'x-ray ROOM 1 ', 'X-ray room 1 is taken by Ruth Pok at 08:30.'],
  ['2026-03-10T08:30', 'X-ray room 2', undefined],
  ['2026-03-10T07:50', '', undefined],
])('an appointment at %s in "%s": %s', (scheduledAt, place, doubt) => {
  const booked = own('b', {
    scheduledAt: '2026-03-10T08:30',
    schedulingLocation: 'X-ray room 1',
    patientName: 'Ruth Pok',
  });
  // 08:30 a year earlier is half an hour short of 365 full days, so the expected number would not
  // come from cutting off the fraction.
  const now = new Date('2026-03-10T08:00').getTime();
  expect(doubtAboutTime({ id: 'a', scheduledAt, place }, [booked], now)).toBe(doubt);
  // Request b holds that very slot itself: a booking must not clash with its own time when it is
  // opened again.
  expect(doubtAboutTime({ id: 'b', scheduledAt: '2026-03-10T08:30', place }, [booked], now)).toBeUndefined();
});

test('a critical result for another facility stays to do until somebody was told', () => {
  const done = { status: 'resulted', dispatched: true };
  // A referred result is critical through its flag or through `isCritical`; this row and the next
  // take one way each.
  const critical = referred('a', { ...done, resultFlag: 'CRITICAL' });
  const told = referred('b', { ...done, isCritical: true, criticalAcknowledged: true });
  const abnormal = referred('c', { ...done, resultFlag: 'A' });
  expect([critical, told, abnormal].map(isUntold)).toEqual([true, false, false]);
  // All three letters have been dispatched, which does not settle a critical result: only the
  // acknowledgement does.
  expect([critical, told, abnormal].map(row => fitsResultTab(row, 'waiting'))).toEqual([true, false, false]);
  expect([abnormal.result, referred('d').result]).toEqual(['abnormal', undefined]);
});

test('a critical report stays to do until somebody who cares for the patient has noted it', () => {
  // In-house rows take the result from `resultStatus`, and count as acknowledged as soon as
  // `criticalAcknowledgedAt` holds a date.
  const critical = { status: 'dispatched', resultStatus: 'critical' };
  const rows = [
    own('a', critical),
    own('b', { ...critical, criticalAcknowledgedAt: '2026-03-10T08:00:00Z' }),
    own('c', { status: 'dispatched', resultStatus: 'abnormal' }),
  ];
  expect(idsOf(rows.filter(row => fitsResultTab(row, 'waiting')))).toEqual(['a']);
});

test('appointments are found on their day; what was missed stays to do', () => {
  const at = (id: string, scheduledAt: string, status = 'scheduled') => own(id, { scheduledAt, status });
  // The later appointment of the day is given first, so the expected order has to come from
  // `appointmentsIn`; the filter below only keeps it.
  const rows = appointmentsIn([
    at('tomorrow', '2026-03-11T09:00'),
    at('late today', '2026-03-10T16:00'),
    at('today', '2026-03-10T09:00', 'cancelled'),
    at('missed', '2026-03-09T09:00', 'no_show'),
    at('over', '2026-03-09T10:00', 'cancelled'),
    at('reported', '2026-03-09T11:00', 'reported'),
    referred('read', { scheduledAt: '2026-03-09T12:00', status: 'resulted' }),
    own('without a time', { status: 'scheduled' }),
  ]);
  const found = (tab: 'today' | 'later' | 'missed') =>
    idsOf(rows.filter(row => fitsAppointmentTab(row, tab, '2026-03-10')));
  // A cancelled appointment still shows on its own day but is not missed afterwards. What was
  // reported, read or has no time turns up in none of the three.
  expect([found('today'), found('later'), found('missed')]).toEqual([
    ['today', 'late today'],
    ['tomorrow'],
    ['missed'],
  ]);
});

test('what happened to either kind is told in one order', () => {
  const entries = auditEntries(
    [{ id: '1', at: '2026-03-10T08:00', action: 'no_show', performedByName: 'Ana Leka' }],
    [{ id: '1', at: '2026-03-10T09:00', status: 'accepted', patientName: 'Ruth Pok' }],
  );
  expect(entries.map(describeAuditEntry)).toEqual(['Ruth Pok — accepted', 'Ana Leka — no show']);
  // Both events have the identifier '1'; the prefixes `ih-` and `ref-` keep them apart.
  expect(new Set(idsOf(entries)).size).toBe(2);
});
