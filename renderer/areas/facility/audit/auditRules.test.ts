/*
 * Pins down how filters become a query, how events are put into words, and which values are
 * hidden. The clock is fixed and dates are built from local parts, so the expectations hold in
 * whatever time zone the tests run.
 */
import { expect, test } from 'vitest';
import { auditChangeRows } from './auditChanges';
import {
  auditAction,
  auditActorName,
  auditSubject,
  buildAuditFilters,
  describeAuditAction,
  endOfId,
  FIRST_FILTER,
  formatAuditValue,
  isSecret,
} from './auditRules';

/**
 * Months count from 0, so this is 30 December, 15:00.
 */
const now = new Date(2026, 11, 30, 15, 0);
/**
 * Lays a few changes over the first filter, so each test names only what it is about.
 */
const asked = (filter: object, more = {}) =>
  buildAuditFilters({ ...FIRST_FILTER, ...filter }, { now, ...more });

test('a period begins at midnight here, and a month never overflows into the next one', () => {
  expect(asked({})).toEqual({
    startDate: new Date(2026, 11, 23).toISOString(),
    endDate: now.toISOString(),
  });
  // 31 March less one month has no day of its own in February 2026 and must become the 28th.
  const march = { now: new Date(2026, 2, 31, 9) };
  expect(asked({ period: 'monthly' }, march).startDate).toBe(new Date(2026, 1, 28).toISOString());
  // Days that are handed in replace the period altogether; without an end, endDate is missing and
  // not set to now.
  expect(asked({ period: 'weekly' }, { days: { from: '2026-12-01' } })).toEqual({
    startDate: new Date(2026, 11, 1).toISOString(),
  });
  expect(asked({ period: 'custom-2026-12-01_2026-12-02' }).endDate).toBe(
    new Date(2026, 11, 2, 23, 59, 59, 999).toISOString(),
  );
});

test('an action may name its module or its resource, and a chosen module wins', () => {
  expect(asked({ action: 'create|outpatient' })).toMatchObject({ action: 'create', module: 'outpatient' });
  expect(asked({ action: 'create|outpatient', module: 'billing' }).module).toBe('billing');
  const careTeam = asked({ action: 'delete|res:Care Team' });
  expect(careTeam).toMatchObject({ action: 'delete', resource: 'Care Team' });
  // The resource must not be sent a second time as a module, not even as an empty one.
  expect(careTeam).not.toHaveProperty('module');
});

test.each([
  [{ action: 'CREATE', module: 'Outpatient' }, 'OPD Visit', 'create'],
  [{ action: 'refer_out' }, 'Refer out', 'pharmacy'],
  [{ action: 'delete', resource: 'Care Team' }, 'Unassigned', 'delete'],
  [
    { resource: 'DepartmentStaff', metadata: '{"departmentStaffAction":"rejected"}' },
    ...(['Declined', 'delete'] as const),
  ],
  [{ action: 'create', metadata: { nurseReachAction: 'break_glass' } }, 'Emergency access', 'breakglass'],
])('%j reads %s', (event, label, kind) => {
  expect(auditAction(event)).toEqual({ label, kind });
});

test('the sentence of an event compares the action as it is stored', () => {
  const events = [
    { action: 'create', resource: 'laboratory' },
    { action: 'CREATE', resource: 'Visit' },
    { action: 'update', resource: 'Unknown' },
    { action: 'breakglass_view' },
    {},
  ];
  // "CREATE" in capitals matches no verb, which leaves the bare resource. An event with neither
  // action nor resource gives the dashes.
  expect(events.map(describeAuditAction)).toEqual([
    ...['Ordered Lab Test', 'Visit', 'Updated', 'Emergency Access', '--'],
  ]);
});

test('whoever did it has a name, also in older events', () => {
  const events = [
    { user: { nurse: { firstName: 'Ruth', lastName: 'Morea' }, name: 'x' } },
    { user: { nurse: {}, username: 'ruth' } },
    { actorName: 'Paul Tau' },
    {},
  ];
  // The nurse's profile outranks the account's own name "x"; an empty profile falls through to the
  // username.
  expect(events.map(auditActorName)).toEqual(['Ruth Morea', 'ruth', 'Paul Tau', '--']);
  const team = { resource: 'Care Team', patient: { firstName: 'Grace', lastName: 'Tamba' } };
  expect(auditSubject(team)).toMatchObject({ name: 'Clinician', detail: 'for Grace Tamba' });
});

test('no form of a change shows a secret', () => {
  const secrets = ['password', 'newPassword', 'signingPin', 'access_token', 'passwordHash', 'API-Key', 'otp'];
  expect(secrets.filter(name => !isSecret(name))).toEqual([]);
  // These contain the letters "pin" or "pa" without having a secret word of their own.
  expect(['opinion', 'shipping', 'pinnedNote', 'company'].filter(isSecret)).toEqual([]);
  // One secret for each route: a list, a pair in a map, a key deeper in a value, a record kept as
  // text, and JSON text as one side of a change.
  const events = [
    { action: 'update', changes: [{ field: 'password', old: 'geheim', new: 'geheim2' }] },
    {
      action: 'update',
      metadata: { diff: { signingPin: ['geheim', '2'], account: { to: { pin: 'geheim' } } } },
    },
    { action: 'create', newValue: '{"name":"Ana","password":"geheim"}' },
    { action: 'update', changes: { account: ['{"token":"geheim"}', 'x'] } },
  ];
  const shown = events.map(auditChangeRows);
  expect(JSON.stringify(shown)).not.toContain('geheim');
  // The created record shows only its name, as a snapshot leaves secrets out; changed secrets keep
  // their row with hidden values.
  expect(shown.map(rows => rows.length)).toEqual([1, 2, 1, 1]);
});

test('changes are read from lists, maps and whole records', () => {
  expect(auditChangeRows({ action: 'update', diff: { status: ['inactive', 'active'] } })).toEqual([
    { field: 'Status', before: 'inactive', after: 'active', mark: 'success' },
  ]);
  // Guards the word boundary: "inactive" contains "active" but is no success.
  expect(auditChangeRows({ action: 'update', diff: { status: ['active', 'inactive'] } })[0]?.mark).toBe(
    undefined,
  );
  const many = Object.fromEntries(Array.from({ length: 20 }, (_, at) => [`field${at}`, at + 1]));
  const rows = auditChangeRows({
    action: 'create',
    newValue: { ...many, ward: { name: 'ICU' }, name: 'Bed 4' },
  });
  // The name moves to the front although it was given last, and 14 of the numbered fields fill the
  // remaining rows.
  expect(rows).toHaveLength(15);
  expect(rows[0]).toEqual({ field: 'Name', before: '-', after: 'Bed 4', mark: 'created' });
  expect(formatAuditValue('2026-12-31T08:05:00')).toBe('Dec 31, 2026, 08:05 AM');
  expect(formatAuditValue('2026-12-31')).toBe('Dec 31, 2026');
});

test('records of one moment are told apart', () => {
  // Both have the same first eight characters and differ only in the very last one, so shortId
  // would show them alike.
  const [one, other] = ['66f1a2b3c4d5e6f708192a3b', '66f1a2b3c4d5e6f708192a3c'].map(endOfId);
  expect(one).not.toBe(other);
  expect(endOfId('MRN000046')).toBe('MRN000046');
});
