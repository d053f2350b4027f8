/*
 * Checks how `compareDecision` finds a value in differently wrapped answers, and which differences
 * in spelling count as a change.
 */
import { expect, test } from 'vitest';
import { compareDecision } from './decidedOn';

test.each([
  ['by itself', (rows: object[]) => rows],
  ['in "data"', (rows: object[]) => ({ data: rows })],
  ['under a name of its own', (rows: object[]) => ({ data: { stock: rows, total: 2 } })],
])('a record without an address is found in its list, sent %s', (_, answer) => {
  const sent = (quantity: number) =>
    answer([
      { _id: 'a', quantity: 3 },
      { _id: 'b', quantity },
    ]);
  // The path picks the entry whose identifier is `b`, then its quantity; entry `a` holds 3, so a
  // wrong pick would show.
  const decision = { read: '/stock?search=gloves', facts: { quantity: [8, 'b.quantity'] as const } };
  expect(compareDecision(decision, sent(8)).changed).toBe('');
  expect(compareDecision(decision, sent(5)).changed).toContain('quantity 5 (before: 8)');
});

// Spaces, hyphens and underscores drop out between words only, so "-5" keeps its sign and differs
// from "5".
test.each([
  ['Checked In', 'checked_in', true],
  ['no-show', 'no_show', true],
  ['noshow', 'no_show', true],
  ['checked_in', 'scheduled', false],
  ['-5', '5', false],
])(
  'of a state that its server calls "%s" and the screen "%s", nothing has changed: %s',
  (sent, shown, isSame) => {
    const decision = { read: '/appointments/a', facts: { status: [shown, 'status'] as const } };
    expect(compareDecision(decision, { _id: 'a', status: sent }).changed === '').toBe(isSame);
  },
);
