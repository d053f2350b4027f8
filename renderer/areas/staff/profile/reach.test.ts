/*
 * Checks that events of the audit trail become a list of reaches, newest first, without doubles
 * and without events that are none.
 */
import { expect, test } from 'vitest';
import { reachesOf } from './reach';

test('a take-over that was noted twice stands once with its reason, and ordinary care is none', () => {
  // The two take-overs differ only after the second, .100 and .700, so they share a key; the later
  // one brings the reason.
  const when = '2026-03-01T10:00:00';
  const takeOver = {
    createdAt: `${when}.100Z`,
    resourceId: 'p1',
    metadata: '{"nurseReachAction":"take_over"}',
  };
  const found = reachesOf([
    takeOver,
    { ...takeOver, createdAt: `${when}.700Z`, reason: ' Colleague fell ill ' },
    { createdAt: when, resourceId: 'p1', metadata: { patientName: 'Mary Kila' } },
    { createdAt: '2026-03-02T10:00:00Z', resourceId: 'p2', action: 'BREAKGLASS_VIEW', metadata: 'no json' },
  ]);
  expect(found.map(({ kind, patientId, reason }) => [kind, patientId, reason])).toEqual([
    ['break_glass', 'p2', ''],
    ['take_over', 'p1', 'Colleague fell ill'],
  ]);
});
