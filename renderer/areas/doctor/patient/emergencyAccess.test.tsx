/*
 * Walks the emergency access screen through its whole path: the record answers 403, a
 * justification is typed, the first attempt to log it fails, and a second one succeeds. The
 * children of the gate appear only once the reason has been noted, and the stored entry carries
 * both the break-glass flag and the typed words.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientAccess } from '../shared/PatientAccess';

test('a record that is closed to the doctor opens for a reason that the audit trail has', async () => {
  const { world } = await startWork('doctor');
  const [patient] = await world.records('ehr', 'patients');
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: `/patients/${patient!._id}` });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/activity-log', times: 1 });
  await render(
    <VeltoProvider>
      <PatientAccess patient={patient!} onBack={() => {}}>
        <p>The record</p>
      </PatientAccess>
    </VeltoProvider>,
  );
  const confirm = page.getByRole('button', { name: 'Confirm Emergency Access' });
  const reason = page.getByRole('textbox', { name: 'Clinical justification' });
  // "Too short" is nine characters once its trailing blanks are dropped, so one more is asked for:
  // padding with spaces does not reach the minimum of ten.
  await reason.fill('Too short   ');
  await expect.element(page.getByText('1 more character required')).toBeVisible();
  await expect.element(confirm).toBeDisabled();
  await reason.fill('Unconscious, nobody else here');
  // Nobody has noted it: the record stays closed, and the reason is still there.
  await confirm.click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(page.getByText('The record')).not.toBeInTheDocument();
  await world.heal();
  await confirm.click();
  await expect.element(page.getByText('The record')).toBeVisible();
  // Opening the record is not proof enough; the entry itself must hold the same reason that
  // survived the failed attempt.
  await expect
    .poll(() => world.records('ehr', 'activity-log'))
    .toContainEqual(expect.objectContaining({ isBreakglass: true, reason: 'Unconscious, nobody else here' }));
});
