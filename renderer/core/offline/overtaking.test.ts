/*
 * Checks what `compare` says an earlier write loses when a later one goes out before it. The table
 * gives both writes as text with their bodies and expects the lost fields, or 'all' where nothing
 * of the earlier write is left to do. The last test adds forms that also carry fields their author
 * left alone.
 */
import { expect, test } from 'vitest';
import { compare } from './overtaking';
import type { SyncOperation } from './store';

/**
 * PATCH and PUT are not listed and fall back to 'update'.
 */
const operations: Record<string, SyncOperation> = { POST: 'create', DELETE: 'delete' };

function write(text: string, data: object, unchanged?: string[]) {
  const [method = '', endpoint = ''] = text.split(' ');
  const target = { method, endpoint, operation: operations[method] ?? 'update', itemId: null };
  return { ...target, data, unchanged, source: 'ehr' as const };
}

test.each([
  // what a colleague has not sent yet; what is changed now; what of the first is lost by that
  ['PATCH /patients/7', { phone: '1', town: 'Lae' }, 'PATCH /patients/7', { phone: '2' }, ['phone']],
  ['PATCH /patients/7', { phone: '1' }, 'PATCH /patients/7', { phone: '2' }, 'all'],
  ['PATCH /patients/7', { phone: '1' }, 'PATCH /patients/7', { phone: '1', town: 'Lae' }, []],
  ['PATCH /emergency/7/status', { status: 'a' }, 'PATCH /emergency/7/status', { status: 'b' }, 'all'],
  ['PATCH /emergency/7/status', { status: 'a' }, 'PATCH /emergency/7/doctor', { doctorId: 'b' }, []],
  ['DELETE /patients/7', {}, 'PATCH /patients/7', { phone: '2' }, 'all'],
  ['PATCH /patients/7', { phone: '1' }, 'DELETE /patients/7', {}, []],
  // Both doses were given, and both readings were taken.
  [
    'POST /medications/orders/7/administer',
    { dose: 5 },
    'POST /medications/orders/7/administer',
    { dose: 10 },
    [],
  ],
  ['POST /patient-vitals/7/heart-rate', { rate: 60 }, 'POST /patient-vitals/7/heart-rate', { rate: 90 }, []],
  ['PATCH /medications/orders/7', { note: 'a' }, 'POST /medications/orders/7/sign', { note: 'b' }, []],
])('%s %o, then %s %o', (older, before, newer, after, lost) => {
  // In the first row the phone differs but the town is not in the later body, so one of two
  // entered fields is lost; in the second it is one of one, which makes it whole.
  const overtaken = compare(write(older, before), write(newer, after));
  expect(overtaken.isWhole ? 'all' : overtaken.lost).toEqual(lost);
});

// The later form did not change the phone, so "1" against "2" does not count. The town does
// differ, "Lae" against "Wau", but the earlier author had not changed it: it is in `fields` and
// not in `lost`.
test('what only came along with a whole form is nobody’s word', () => {
  const form = { phone: '1', town: 'Lae' };
  const older = write('PUT /patients/7', { ...form, phone: '2' }, ['town']);
  expect(compare(older, write('PUT /patients/7', { ...form, town: 'Wau' }, ['phone']))).toEqual({
    fields: ['town'],
    lost: [],
    isWhole: false,
  });
});
