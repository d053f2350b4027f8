import { expect, test } from 'vitest';
import { patientIdentityPairOf } from '../services/patientIdentityPair';
import { surveillanceAuditLogOf } from '../services/surveillanceAuditLog';
import {
  auditActionText,
  auditCsv,
  auditStamp,
  chosenVersion,
  classifyAuditAction,
  payloadText,
  readableKey,
  readableResource,
  reprocessedText,
} from './auditRules';

const entry = (fields: object) => surveillanceAuditLogOf({ id: '1', ...fields });

test.each([
  ['REPORT_EXPORTED', 'Read'],
  ['PATIENT_VIEWED', 'Read'],
  ['ALERT_ACKNOWLEDGED', 'Update'],
  ['BREACH_RESOLVED', 'Update'],
  ['SESSION_REVOKED', 'Authentication'],
  ['ADDRESS_CHECK', 'Create'],
  ['TWO_FA_ENABLED', '—'],
  ['WEBHOOK_RECEIVED', '—'],
  ['login_success', 'Authentication'],
  ['', '—'],
])('%s is of the type %s', (action, type) => {
  expect(classifyAuditAction(entry({ action }))).toBe(type);
});

test('what the server says of an act goes before what its code says', () => {
  expect(classifyAuditAction(entry({ action: 'LOGOUT', actionType: 'Other' }))).toBe('Other');
  const described = entry({ action: 'LOGOUT', actionDescription: 'Left the building' });
  expect([classifyAuditAction(described), auditActionText(described)]).toEqual(
    Array(2).fill('Left the building'),
  );
  expect(auditActionText(entry({ action: 'CUSTOM_STEP_DONE' }))).toBe('custom step done');
});

test('the file holds each cell in quotes, and misses nothing where the actor has no name', () => {
  const rows = [
    entry({ action: 'LOGIN_FAILED', timestamp: '2026-12-31', payloadJson: { email: '=cmd("x")' } }),
  ];
  expect(auditCsv(rows)).toBe(
    '"Date","Action","Module","Action Type","Facility","Facility Type","Performed By","Patient","IP Address","Session ID"\n' +
      `"2026-12-31","LOGIN_FAILED","","Authentication","","","'=cmd(""x"")","","",""`,
  );
});

test.each([
  [{ datesProcessed: 1, alertsCreated: 1 }, '✓ Reprocessed 1 day · 1 alert generated'],
  [{ data: { processedDates: ['a', 'b'] } }, '✓ Reprocessed 2 days · 0 alerts generated'],
  [{}, '✓ Reprocessed ? days · 0 alerts generated'],
])('%j reads %s', (answer, text) => {
  expect(reprocessedText(answer)).toBe(text);
});

test('payloads are read in words', () => {
  expect(['sessionId', 'ip_address', 'Name'].map(readableKey)).toEqual(['Session Id', 'Ip address', 'Name']);
  expect([true, null, ['a', 2], { a: 1, b: false }].map(value => payloadText(value, true))).toEqual([
    'Yes',
    'N/A',
    'a, 2',
    'a: 1 · b: false',
  ]);
  expect(payloadText(true, false)).toBe('true');
  expect(readableResource('SurveillancePmiReview')).toBe('Pmi Review');
});

test('a version without label and identifier is told by its place', () => {
  const [version] = patientIdentityPairOf({ versions: [{}] }).versions;
  expect(chosenVersion(version!, 0)).toEqual({
    chosenVersion: '0',
    resolutionNote: 'Manually resolved — version "Version 1" chosen',
  });
  expect(auditStamp(entry({}))).toEqual({ day: 'N/A', time: '' });
});
