/*
 * Compares two ways of counting the same children. Six patients, two active stays and one critical
 * result are stored, then a bare readout of the figure is rendered beside the register. The marked
 * rows must carry the expected reasons, and their number must equal the figure.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useChildrenCounts } from '#areas/patients/shared/useChildrenCounts';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ChildrenView } from './ChildrenView';

const Figure = () => (
  <output aria-label="Needs Attention">{useChildrenCounts().counts?.needsAttention}</output>
);

test('the children whom "Needs Attention" counts are marked with the reason, and no others', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const startedAt = new Date().toISOString();
  const child = (_id: string, more: object) => ({
    _id,
    fullName: _id,
    patientType: 'child',
    facilityId,
    ...more,
  });
  // Ana is stable and Dan deceased, so neither may be marked. Eli and Finn get their reasons just
  // from the records stored below.
  await world.put('ehr', 'patients', [
    child('Ana', { condition: 'stable' }),
    child('Ben', { condition: 'warning' }),
    child('Cara', { condition: 'critical' }),
    child('Dan', { condition: 'critical', isDeceased: true }),
    child('Eli', { condition: 'stable' }),
    child('Finn', {}),
  ]);
  const stay = { facilityId, status: 'active', startedAt };
  await world.put('ehr', 'encounters', [
    { ...stay, _id: 'e1', patientId: 'Eli', type: 'IPD' },
    { ...stay, _id: 'e2', patientId: 'Finn', type: 'ED', edStatus: 'triaged', priority: 'level_2' },
  ]);
  const potassium = { testName: 'Potassium', value: '7.1 mmol/L', resultedAt: startedAt };
  await world.put('ehr', 'critical-results', [{ _id: 'r1', patientId: 'Eli', facilityId, ...potassium }]);
  const { container } = await render(
    <VeltoProvider>
      <Figure />
      <ChildrenView onOpen={vi.fn()} />
    </VeltoProvider>,
  );
  // The rows are read once below, without retrying, so the table has to be filled by then.
  await expect.element(page.getByText('Finn', { exact: true })).toBeVisible();
  const marks = [...container.querySelectorAll<HTMLElement>('tr[data-mark]')].map(row => [
    row.dataset.mark,
    row.querySelector('.pt-condition')?.textContent?.replaceAll('\u00a0', ' '),
  ]);
  // Sorted, so that the order of the rows does not matter.
  expect(marks.toSorted()).toEqual([
    ['critical', 'Critical'],
    ['critical', 'Potassium 7.1 mmol/L'],
    ['urgent', 'Triage 2'],
    ['warning', 'Warning'],
  ]);
  // Four marks here, so the figure has to read 4.
  await expect.element(page.getByLabelText('Needs Attention')).toHaveTextContent(String(marks.length));
});
