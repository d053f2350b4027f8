/*
 * Checks the two hints that the charge dialog gives before money lands in the wrong place: one
 * about an account that isn't the present visit, one about a charge that is already there. Both
 * tests store the encounters first and then render the dialog alone, with a patient built by hand.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { billingPatientOf } from '../services/facilityPatients';
import { PostChargeModal } from './PostChargeModal';

test('an account left behind in the emergency room tells that the patient lies in a ward now', async () => {
  const { world } = await startWork('admin');
  // Any active inpatient stay will do as the present visit. Its patient and facility are reused
  // for the old emergency visit, so both belong to one person.
  const stay = (await world.records<Fields>('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active',
  )!;
  const { patientId, facilityId } = stay;
  const former = { _id: 'former-visit', id: 'former-visit', type: 'ED', status: 'completed' };
  await world.put('ehr', 'encounters', [{ ...former, patientId, facilityId }]);
  // Points at the completed emergency visit on purpose, though the same patient has an active
  // stay.
  const patient = billingPatientOf({
    patientId,
    patientName: 'Mary Kila',
    encounterId: 'former-visit',
    encounterType: 'emergency',
  });
  await render(
    <VeltoProvider>
      <PostChargeModal patient={patient} onClose={() => {}} onSuccess={() => {}} />
    </VeltoProvider>,
  );
  const hint = page.getByText(/This goes to an account \(Emergency\) beside that of the present visit/);
  await expect.element(hint).toBeVisible();
  // Moves the charge to the active stay. The hint has to vanish, as the target is now the present
  // visit.
  await page.getByRole('button', { name: 'Charge the present visit' }).click();
  await expect.element(hint).not.toBeInTheDocument();
  await page.getByLabelText('Description').fill('Dressing');
  await page.getByLabelText('Unit Price').fill('20');
  await page.getByRole('button', { name: 'Post Charge' }).click();
  const posted = async () =>
    (await world.records<Fields>('ehr', 'charge-items')).find(each => each.description === 'Dressing');
  // The stored item proves the switch: both the encounter id and the type must be those of the
  // stay, not 'former-visit' and 'emergency'.
  await expect.poll(posted).toMatchObject({ encounterId: stay._id, encounterType: 'inpatient' });
});

test('whoever charges an operation by hand sees that it stands on the account already', async () => {
  const { world } = await startWork('billing', { sample: false });
  const { facilityId } = (await world.records('ehr', 'staff'))[0]!;
  await world.put('ehr', 'encounters', [
    { _id: 'stay', type: 'IPD', status: 'active', patientId: 'p1', facilityId, startedAt: '2026-12-30' },
  ]);
  const own = {
    encounterId: 'stay',
    patientId: 'p1',
    facilityId,
    status: 'posted',
    serviceDate: '2026-12-31',
  };
  // Two descriptions that begin alike, so that the hint has to tell a real match from a mere
  // likeness.
  await world.put('ehr', 'charge-items', [
    { ...own, _id: 'one', description: 'Hernia repair, left', netAmount: 1180 },
    { ...own, _id: 'two', description: 'Hernial X-ray', netAmount: 60 },
  ]);
  const patient = billingPatientOf({ patientId: 'p1', patientName: 'Mary Kila', encounterId: 'stay' });
  await render(
    <VeltoProvider>
      <PostChargeModal patient={patient} onClose={() => {}} onSuccess={() => {}} />
    </VeltoProvider>,
  );
  // Typed without the side, it still has to find "Hernia repair, left" and show its amount, 1180
  // written as 1,180.
  await page.getByLabelText('Description').fill('Hernia repair');
  const hint = page.getByText('On this account already: ', { exact: false });
  await expect.element(hint).toHaveTextContent(/Hernia repair, left, .*1,180/);
  // Cut short to "Hernia re", the text no longer matches, although both stored descriptions start
  // with the same letters. A half-typed word must not raise the hint.
  await page.getByLabelText('Description').fill('Hernia re');
  await expect.element(hint).not.toBeInTheDocument();
});
