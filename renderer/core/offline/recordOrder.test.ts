import { expect, test } from 'vitest';
import { HeldWrites } from './recordOrder';
import type { SyncOperation } from './store';

const P = '0b7cfa1e-0000-4000-8000-000000000001';
const operations: Record<string, SyncOperation> = { POST: 'create', DELETE: 'delete' };

function write(text: string, userId: string) {
  const [method = '', endpoint = ''] = text.split(' ');
  const operation = operations[method] ?? 'update';
  const itemId = operation === 'create' ? `local_${text}` : null;
  return { method, endpoint, operation, itemId, userId, data: {}, source: 'ehr' as const };
}

test.each([
  // held back, then; waits behind the same person's write, behind somebody else's
  [`PUT /patients/${P}`, `PATCH /patients/${P}`, true, true],
  [`PUT /patients/${P}`, `POST /patients/${P}/notes`, true, false],
  [`POST /patients/${P}/notes`, `POST /patients/${P}/vitals`, true, false],
  ['POST /appointments/7/cancel', 'PUT /appointments/7', true, true],
  ['PUT /appointments/7', 'PUT /invoices/7', false, false],
  ['PUT /settings/currency', 'PUT /settings/currency', true, true],
  ['POST /patients', 'POST /patients', false, false],
  [`PUT /patients/local_1234567890`, `PUT /patients/${P}`, true, true],
])('behind %s: %s', (held, next, sameAuthor, otherAuthor) => {
  const waiting = new HeldWrites(new Map([['local_1234567890', P]]));
  waiting.add(write(held, 'nurse'));
  expect(waiting.blocks(write(`${next}`, 'nurse'))).toBe(sameAuthor);
  expect(waiting.blocks(write(`${next}`, 'doctor'))).toBe(otherAuthor);
});
