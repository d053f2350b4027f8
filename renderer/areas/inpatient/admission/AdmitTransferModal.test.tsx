/*
 * Drives the admission dialog in a real browser page against a test world whose servers can be
 * made slow or failing. A shared start puts one patient, one ward, one bed and one active
 * emergency visit in place, and each test then sets its fault before it renders, because the
 * lookups it concerns belong to the opened dialog. From there the tests press the same buttons
 * that a person would, and they read the outcome from the screen or from the stored encounters. A
 * dialog named "Set up care for Ada Low" is the sign that an admission went through.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdmitTransferModal } from './AdmitTransferModal';

/**
 * Used both for the stored bed row and for the bed handed to the dialog, so the two agree on ward
 * and number.
 */
const bed = { wardId: 'w1', wardName: 'Ward One', bedNumber: 'A1' };

/** Ada Low waits in the emergency department, and one bed is free. */
async function start(ward: Fields = {}) {
  const { world, facilityId } = await startWork('headnurse', { sample: false });
  const visit = {
    type: 'ED',
    patientId: 'p1',
    startedAt: '2026-01-01',
    status: 'active',
    edStatus: 'triaged',
  };
  await world.put('ehr', 'patients', [
    { _id: 'p1', firstName: 'Ada', lastName: 'Low', gender: 'female', facilityId },
  ]);
  // The caller's fields are spread last, so a test can add to the ward or override it, as with a
  // gender policy.
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId, ...ward }]);
  await world.put('ehr', 'beds', [{ _id: 'b1', status: 'available', facilityId, ...bed }]);
  await world.put('ehr', 'encounters', [{ _id: 'e1', ...visit, facilityId }]);
  return world;
}

const open = () =>
  render(
    <VeltoProvider>
      <AdmitTransferModal
        patient={{ _id: 'p1', name: 'Ada Low', gender: 'female' }}
        mode="ed-to-ipd"
        bed={{ ...bed, bedId: 'b1' }}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );

test('pressed while the open visit is still looked up, "Admit" takes the patient out of the emergency department', async () => {
  const world = await start();
  // The answer is held back until heal, so the click below falls while the dialog does not know
  // the visit e1 yet.
  await world.fail({ server: 'ehr', mode: 'slow', path: 'patient-admission-summary' });
  await open();
  await page.getByRole('button', { name: 'Admit' }).click();
  await world.heal();
  await expect.element(page.getByRole('dialog', { name: /^Set up care for Ada Low/ })).toBeVisible();
  const [left] = await world.records<Fields>('ehr', 'encounters');
  expect(left).toMatchObject({ _id: 'e1', edStatus: 'admitted' });
});

test('whoever is admitted already is not offered another bed where nobody could look that up', async () => {
  const world = await start();
  const { facilityId } = (await world.records<Fields>('ehr', 'beds'))[0]!;
  const stay = { patientId: 'p1', type: 'IPD', status: 'active', ward: 'Ward Two', bedNumber: 'B7' };
  // The emergency visit from start is closed and a stay in Ward Two takes its place, so the
  // patient's one active encounter is a stay in another bed.
  await world.put('ehr', 'encounters', [
    { _id: 'e1', status: 'completed' },
    { _id: 's1', ...stay, startedAt: '2026-01-01', facilityId },
  ]);
  // Only GET requests fail here, so writes still reach the server while the lookups get a 500.
  for (const path of ['patient-admission-summary', '/inpatient/admissions', '/emergency'])
    await world.fail({ server: 'ehr', mode: 'status', status: 500, method: 'GET', path });
  // Rendered here and not through open, because this case needs another mode and a doctor:
  // problemWith stops an "emergency-admit" that has neither a doctor nor a chief complaint.
  await render(
    <VeltoProvider>
      <AdmitTransferModal
        patient={{ _id: 'p1', name: 'Ada Low', gender: 'female', doctorId: 'd1', doctorName: 'Dan Okuk' }}
        mode="emergency-admit"
        bed={{ ...bed, bedId: 'b1' }}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/could not be checked/)).toBeVisible();
  await page.getByRole('textbox', { name: 'Chief complaint' }).fill('Fever');
  await page.getByRole('button', { name: 'Admit' }).click();
  await expect.element(page.getByText('is admitted already: bed B7, Ward Two')).toBeVisible();
});

test('pressed while the wards are still to come, "Admit" puts no woman into a ward for men', async () => {
  const world = await start({ genderPolicy: 'male_only' });
  await world.fail({ server: 'ehr', mode: 'slow', path: '/bed-management/wards' });
  await open();
  await page.getByRole('button', { name: 'Admit' }).click();
  await world.heal();
  // The first press ends in this warning and not in an admission. After it is acknowledged,
  // "Admit" has to be pressed again.
  await expect.element(page.getByText(/^Ward One is Male Only\. Please acknowledge/)).toBeVisible();
  await page.getByRole('button', { name: 'Go on anyway' }).click();
  await page.getByRole('button', { name: 'Admit' }).click();
  await expect.element(page.getByRole('dialog', { name: /^Set up care for Ada Low/ })).toBeVisible();
});

test('what could not be checked is said once, and then keeps nobody from a bed', async () => {
  const world = await start();
  // Never healed, so the wards stay unknown for the whole test.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/bed-management/wards' });
  await open();
  await expect.element(page.getByText(/only men or only women could not be checked/)).toBeVisible();
  // One press is enough here, unlike with a known mismatch, which has to be acknowledged first.
  await page.getByRole('button', { name: 'Admit' }).click();
  await expect.element(page.getByRole('dialog', { name: /^Set up care for Ada Low/ })).toBeVisible();
});
