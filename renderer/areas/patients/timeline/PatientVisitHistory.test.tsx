import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientVisitHistory } from './PatientVisitHistory';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  const people = ['ana', 'ben'];
  await world.put(
    'ehr',
    'patients',
    people.map(_id => ({ _id, firstName: _id, facilityId })),
  );
  await world.put(
    'ehr',
    'patient-notes',
    people.map(patientId => ({
      _id: `n-${patientId}`,
      patientId,
      type: 'note',
      note: `Seen: ${patientId}`,
      facilityId,
    })),
  );
  await world.put('ehr', 'lab-results', [
    {
      _id: 'r1',
      patientId: 'ana',
      testName: 'Potassium',
      value: 7.1,
      referenceRange: '3.5–5.1',
      isCritical: true,
    },
  ]);
});

const view = (patientId: string, clinical = {}) => (
  <VeltoProvider>
    <main>
      <PatientVisitHistory patientId={patientId} patient={{ _id: patientId, clinical }} />
    </main>
  </VeltoProvider>
);
const show = (part: string) => page.getByText(part, { exact: true }).click();

test('the parts come after the latest vitals, which take a line or two', async () => {
  await world.fail({ mode: 'slow', path: '/vital' });
  await render(view('ana'));
  const part = page.getByText('Results', { exact: true });
  await expect.element(part).toBeInTheDocument();
  await expect.element(part).not.toBeVisible();
  await world.heal();
  await expect.element(part).toBeVisible();
});

test('each part speaks for itself: one that failed is no empty one, and a critical value stands out', async () => {
  await world.fail({ mode: 'status', status: 500, path: '/referrals' });
  await world.fail({ mode: 'status', status: 500, path: '/patients/ana/notes' });
  const screen = await render(view('ana'));
  await show('Results');
  await expect.element(page.getByText('Critical high')).toBeVisible();
  await expect.element(page.getByText('Critical value.')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await show('Referrals');
  await expect.element(page.getByText('The referrals could not be loaded.')).toBeVisible();
  await show('Notes');
  await expect.element(page.getByText('Some of the notes could not be loaded.')).toBeVisible();
  await page.getByRole('button', { name: 'Try again' }).click();
  await world.heal();
  // The list also looks again by itself, and may take the button away first.
  const again = page.getByRole('button', { name: 'Try again' });
  await expect
    .poll(() => {
      const button = again.query();
      if (button instanceof HTMLButtonElement) button.click();
      return document.body.textContent;
    })
    .toContain('Seen: ana');

  await world.fail({ mode: 'status', status: 500, path: '/patient-medical-history/ben/notes' });
  await screen.rerender(view('ben'));
  await show('Notes');
  await expect.element(page.getByText('Seen: ben')).toBeVisible();
  expect(document.body.textContent).not.toContain('Seen: ana');
  await page.getByRole('button', { name: 'Print notes' }).click();
  await expect.element(page.getByText('There may be more notes: not all could be loaded.')).toBeVisible();
});

test('vitals that are still to come are not shown as none, though the list in which the patient stood had none', async () => {
  await world.fail({ mode: 'slow', path: '/patient-vitals/ana' });
  await render(view('ana', { vitals: '--' }));
  await show('Notes');
  await expect.element(page.getByText('Seen: ana')).toBeVisible();
  expect(page.getByText('Latest vitals').element().parentElement?.textContent).toBe('Latest vitals …');
});
