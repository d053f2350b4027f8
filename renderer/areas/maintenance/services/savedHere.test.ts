import { expect, test } from 'vitest';
import type { WaitingChange } from '#core/http/waitingChanges';
import { inspection, workOrder } from './maintenanceRecords';
import { withSteps } from './savedHere';

const waits = (fields: object, refused = false) =>
  ({ id: 'w1', kind: 'changed', fields, refused }) as unknown as WaitingChange;

test('a job that was started without a connection is started, until the server says otherwise', () => {
  const order = workOrder({ id: 'w1', status: 'open', title: 'Fit a tap' });
  const started = waits({ savedHere: 'started', at: '2026-03-02T08:00:00Z' });
  expect(withSteps(order, [started], workOrder)).toMatchObject({
    startedAt: '2026-03-02T08:00:00Z',
    title: 'Fit a tap',
    status: 'open',
  });
  expect(withSteps(order, [{ ...started, refused: true }], workOrder)).toBe(order);
  expect(withSteps(order, [{ ...started, id: 'another' }], workOrder)).toBe(order);
});

test('a report that waits reads as it was typed', () => {
  const pending = inspection({ id: 'w1', status: 'pending', inspectorName: 'Tom Aihi' });
  const recorded = waits({ savedHere: 'completed', findings: 'Worn out', outcome: 'work_order' });
  expect(withSteps(pending, [recorded], inspection)).toMatchObject({
    savedHere: 'completed',
    findings: 'Worn out',
    inspectorName: 'Tom Aihi',
  });
});
