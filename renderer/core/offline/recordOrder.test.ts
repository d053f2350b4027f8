import { expect, test } from 'vitest';
import { Line } from './line';
import { concernedBy } from './recordOrder';
import type { SyncOperation, SyncQueueRow } from './store';

const P = '0b7cfa1e-0000-4000-8000-000000000001';
const operations: Record<string, SyncOperation> = { POST: 'create', DELETE: 'delete' };

let written = 0;

function write(text: string, userId: string | null, more: Partial<SyncQueueRow> = {}): SyncQueueRow {
  const [method = '', endpoint = ''] = text.split(' ');
  const operation = operations[method] ?? 'update';
  const itemId = operation === 'create' ? `local_${++written}` : null;
  const target = { method, endpoint, operation, itemId, userId, collection: '', facilityId: null };
  return { ...target, id: 0, data: {}, source: 'ehr', retries: 0, timestamp: 0, idempotencyKey: '', ...more };
}

/** Those that may go side by side now. */
function ready(line: Line): string[] {
  const next = line.next('ehr');
  return next ? [next.row.endpoint, ...ready(line)] : [];
}

test.each([
  // first, then; waits behind the same person's write, behind somebody's who is not named
  [`PUT /patients/${P}`, `PATCH /patients/${P}`, true],
  [`PUT /patients/${P}`, `POST /patients/${P}/notes`, true],
  [`POST /patients/${P}/notes`, `POST /patients/${P}/vitals`, true],
  ['POST /appointments/7/cancel', 'PUT /appointments/7', true],
  ['PUT /appointments/7', 'PUT /invoices/7', false],
  ['PUT /settings/currency', 'PUT /settings/currency', true],
  ['POST /patients', 'POST /patients', false],
  ['PUT /patients/local_1234567890', `PUT /patients/${P}`, true],
])('behind %s: %s', (first, next, waits) => {
  const ids = new Map([['local_1234567890', P]]);
  const inLine = (...authors: (string | null)[]) =>
    ready(new Line([write(first, authors[0]!), write(`${next}`, authors[1]!)], ids)).length;
  expect(inLine('nurse', 'nurse')).toBe(waits ? 1 : 2);
  expect(inLine(null, 'nurse')).toBe(waits ? 1 : 2);
  expect(inLine('doctor', 'nurse')).toBe(2);
});

test('what stays behind keeps back its own record, and a patient what belongs to her, wherever they stand', () => {
  const note = write('POST /patients/local_ana/notes', 'doctor');
  const change = write(`PUT /patients/${P}`, 'nurse');
  const later = write(`POST /patients/${P}/notes`, 'nurse');
  const ana = write('POST /patients', 'nurse', { itemId: 'local_ana' });
  const line = new Line([note, change, later, ana], new Map());
  expect(ready(line)).toEqual(['/patients', `/patients/${P}`]);
  line.done(change, true);
  expect(line.next('ehr')).toMatchObject({ row: later, isHeld: true });
  line.done(ana, false);
  expect(line.next('ehr')).toMatchObject({ row: note, isHeld: false });
});

test('the next dose of a medicine does not take the place of the one before', () => {
  const [first, second] = ['doctor', 'nurse'].map(author =>
    concernedBy(write(`POST /medications/orders/${P}/administer`, author)),
  );
  expect(first!.changes.filter(key => second!.changes.includes(key))).toEqual([]);
  expect(first!.touches).toContain(`ehr:${P}`);
});

test('one that was tried before goes after those that were not', () => {
  const failing = write('PUT /beds/1', 'nurse', { retries: 3 });
  const line = new Line([failing, write('PUT /beds/2', 'nurse'), write('PUT /beds/3', 'nurse')], new Map());
  expect(ready(line)).toEqual(['/beds/2', '/beds/3', '/beds/1']);
});
