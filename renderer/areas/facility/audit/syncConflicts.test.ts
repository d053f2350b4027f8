/*
 * Pins down how a raw conflict from the server is read and put into words. Each test passes plain
 * objects through syncConflict first, so the reader and the helpers are checked together. The
 * allergy conflict is shared by the first two tests and is not changed by them.
 */
import { expect, test } from 'vitest';
import {
  conflictKind,
  conflictState,
  lostValues,
  newerVersion,
  strategyWords,
  syncConflict,
  versionRows,
  whoseRecord,
} from './syncConflicts';

/**
 * The count is a number on one side and text on the other, the password is held by the server
 * alone and the comment by the device alone.
 */
const allergy = syncConflict({
  id: 'c1',
  entityType: 'Allergy',
  serverData: { substance: 'penicillin', reaction: 'anaphylaxis', count: 5, password: 'x' },
  clientData: { substance: 'penicillin', reaction: 'rash', count: '5', comment: 'as a child' },
  serverTimestamp: '2026-12-31T08:31:00Z',
  clientTimestamp: '2026-12-30T22:10:00Z',
});

test('both versions are compared as text, and whoever chooses reads what is lost', () => {
  const rows = versionRows(allergy);
  expect(rows.map(row => [row.name, row.isChanged])).toEqual([
    ['Substance', false],
    ['Reaction', true],
    ['Count', false],
    ['Password', true],
    ['Comment', true],
  ]);
  // The substance and the count are unchanged and drop out. The password counts as lost although
  // the device sent none, because a secret field reads "(hidden)" whatever its value.
  expect(lostValues(rows, 'device')).toBe('rash, (hidden), as a child');
  expect(newerVersion(allergy)).toBe('server');
  // Equal values still count as changed when the server names the field itself.
  const named = syncConflict({
    conflictingFields: ['count'],
    serverData: { count: 5 },
    clientData: { count: 5 },
  });
  expect(versionRows(named)[0]?.isChanged).toBe(true);
});

test('a conflict says how it stands, and how it was settled', () => {
  const deleted = syncConflict({
    operation: 'DELETE',
    status: 'RESOLVED',
    resolutionStrategy: 'CLIENT_WINS',
  });
  expect(conflictState(deleted)).toBe('Resolved');
  expect(strategyWords(deleted)).toEqual({ by: 'by', label: 'deleting it' });
  expect(strategyWords(syncConflict({ resolved: true }))).toEqual({
    by: 'with',
    label: 'the chosen version',
  });
  // Only the first letter is raised after lowercasing, so the underscore stays.
  expect(conflictState(syncConflict({ status: 'IN_REVIEW' }))).toBe('In_review');
  expect(conflictState(syncConflict({}))).toBe('Pending');
  // The allergy has neither a kind nor a score, so nothing is claimed about its match.
  expect(
    [syncConflict({ score: 64 }), syncConflict({ score: 0 }), allergy].map(each => conflictKind(each)?.kind),
  ).toEqual(['partial', 'none', undefined]);
});

test('whose record it is follows from whatever the server sends', () => {
  const rows = [
    { entityType: 'Patient', entityId: 'p1', patient: { firstName: 'Grace', lastName: 'Tamba' } },
    { collection: 'appointments', entityId: 'a1', serverData: { patientId: 'p2', patientName: 'Rose Kila' } },
    { collection: 'wards', entityId: 'w1' },
  ].map(syncConflict);
  // The first row has no patientId, so its entityId serves, as its type is Patient. A ward belongs
  // to nobody, and its own id must not pass for a patient's.
  expect(rows.map(row => [row.patientId, whoseRecord(row)])).toEqual([
    ['p1', 'Grace Tamba'],
    ['p2', 'Rose Kila'],
    ['', ''],
  ]);
});
