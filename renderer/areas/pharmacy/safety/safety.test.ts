import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { prescriptionRowOf } from '../services/prescriptionRows';
import { medicationProfileOf } from './profileRows';
import {
  formatTimeAgo,
  fromAuditEvent,
  mergeSafetyItems,
  normaliseCdsSeverity,
  type SafetySources,
  summariseAuditEvent,
} from './safetyItems';

const now = Date.parse('2026-06-10T12:00:00');
const ago = (hours: number) => new Date(now - hours * 3_600_000).toISOString();
const order = (_id: string, more: Fields) =>
  prescriptionRowOf({ _id, patientName: 'Mary Kila', status: 'pending', createdAt: ago(1), ...more });
const merged = (sources: Partial<SafetySources>, range = 'all') =>
  mergeSafetyItems(
    { issues: [], reviews: [], pending: [], events: [], knowsAllOrders: true, ...sources },
    range,
    now,
  );

test('a prescription is told by the gravest of what was found in it, and names the rest', () => {
  const detectedIssue = [
    { severity: 'major', detail: 'Ibuprofen strengthens warfarin' },
    { severity: 'contraindicated', detail: 'Penicillin allergy' },
  ];
  const [item] = merged({ reviews: [order('a', { cdsSeverity: 'contraindicated', detectedIssue })] });
  expect(item).toMatchObject({
    severity: 'critical',
    title: 'Allergy alert',
    description: 'Penicillin allergy · Ibuprofen strengthens warfarin',
  });
});

test('a filed issue takes the place of the alert on its order; without a severity only reviews are shown', () => {
  const found = merged({
    issues: [{ _id: 'i', medicationOrderId: 'a', severity: 'low', status: 'in progress' }],
    reviews: [order('a', { cdsSeverity: 'contraindicated' }), order('b', {})],
    pending: [order('c', {}), order('d', { cdsSeverity: 'major' })],
  });
  expect(found.map(({ key, severity, status }) => [key, severity, status])).toEqual([
    ['dispensing-d', 'high', 'open'],
    ['filed-i', 'low', 'reviewing'],
    ['prescription-b', 'flagged', 'open'],
  ]);
});

test('an override counts as resolved from the first acknowledgement, or once its order waits no longer', () => {
  const events = [
    { id: '1', eventType: 'override', orderId: 'a', timestamp: ago(9) },
    { id: '2', eventType: 'acknowledgement', orderId: 'a', timestamp: ago(2) },
    { id: '3', eventType: 'acknowledgement', orderId: 'a', timestamp: ago(5) },
    { id: '4', eventType: 'override', orderId: 'gone', timestamp: ago(8) },
    { id: '5', eventType: 'dispense', orderId: 'x', timestamp: ago(1) },
  ];
  const states = (knowsAllOrders: boolean) =>
    merged({ events, knowsAllOrders }).map(({ key, status, resolvedAt, autoResolved }) => [
      ...[key, status, resolvedAt, autoResolved],
    ]);
  expect(states(true)).toEqual([
    ['1', 'resolved', ago(5), false],
    ['4', 'resolved', '', true],
  ]);
  // Of a list that was only half read, nobody knows what is missing.
  expect(states(false)[1]).toEqual(['4', 'open', '', false]);
});

test('what carries no time is listed only for all time', () => {
  const issues = [{ _id: 'i' }, { _id: 'j', noticedAt: ago(1) }];
  expect([merged({ issues }).length, merged({ issues }, 'today').map(({ key }) => key)]).toEqual([
    2,
    ['filed-j'],
  ]);
});

test.each([
  [{ level: 'x', name: 'Severe' }, 'critical'],
  ['MODERATE', 'medium'],
  ['', undefined],
])('the severity of %o', (value, severity) => {
  expect(normaliseCdsSeverity(value)).toBe(severity);
});

test('an override without a severity is grave, and nested facts are found', () => {
  const event = {
    action: 'cds_override',
    details: { drugName: 'Warfarin', orderId: 'a' },
    patient: { name: 'Mary' },
  };
  expect(fromAuditEvent(event, 3)).toMatchObject({
    key: 'mi-3',
    severity: 'high',
    drugName: 'Warfarin',
    patientName: 'Mary',
    orderIds: ['a'],
  });
  expect(
    summariseAuditEvent({ ...event, patientMrn: 'M1', userName: 'Joe', actorRole: 'Pharmacist' }),
  ).toEqual({
    type: 'cds_override',
    patient: 'Mary (M1)',
    actor: 'Joe, Pharmacist',
    when: '',
    headline: 'Mary',
  });
});

test.each([
  [0.2, 'just now'],
  [59, '59 min ago'],
  [60, '1 h ago'],
  [95, '1 h 35 m ago'],
  [1440, '1 day ago'],
  [5000, '3 days ago'],
])('%s minutes ago', (minutes, text) => {
  expect(formatTimeAgo(ago(minutes / 60), now)).toBe(text);
});

test('a profile whose list is empty leaves the word to the orders of the patient', () => {
  const medicines = (profile: Fields) => medicationProfileOf(profile, 'p').medicines;
  expect(medicines({ name: 'Mary Kila', activeMedications: [] })).toBeUndefined();
  expect(medicines({ activeMedications: [], currentMedications: [{ name: 'Warfarin' }] })).toHaveLength(1);
});
