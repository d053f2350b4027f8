import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { BirthDialog } from './births/registration/BirthDialog';
import { DeathDialog } from './deaths/registration/DeathDialog';

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const nothing = () => {};

const women = async (world: TestWorld): Promise<Fields[]> =>
  (await world.records('ehr', 'patients')).filter(
    ({ gender, dateOfBirth, isDeceased }) =>
      /^f/i.test(String(gender)) && String(dateOfBirth) < '2000' && !isDeceased,
  );

const birth = (mother?: Fields) => <BirthDialog desk="frontdesk" mother={mother} onClose={nothing} />;
const rights = { isNurse: false, mayRegister: true, mayChange: true, mayIssue: true, isAdmin: false };
const death = (patient?: Fields) => (
  <DeathDialog
    rights={rights}
    staff={[]}
    deceased={patient && { patient }}
    onRegistered={nothing}
    onClose={nothing}
  />
);

test.each([
  ['a birth', 'registering a birth to', birth, 'Father’s name', 'Complications'],
  ['a death', 'registering the death of', death, 'Witness', 'Clinical notes'],
])('of %s, what the end of a session cut off comes back for that patient alone', async (...given) => {
  const [, doing, dialog, short, long] = given;
  const { world } = await startWork('admin');
  const [one, other] = await women(world);
  const open = (patient?: Fields) => render(<VeltoProvider>{dialog(patient)}</VeltoProvider>);
  const first = await open(one);
  await field(short).fill('Peni Vea');
  await field(long).fill('Bled for ten minutes');
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();

  const next = await open(other);
  await expect.element(field(short)).toHaveValue('');
  await next.unmount();

  await open();
  await expect
    .element(page.getByText(`You were ${doing} ${one!.fullName} when`, { exact: false }))
    .toBeVisible();
  await button('Go on with it').click();
  await expect.element(field(short)).toHaveValue('Peni Vea');
  await expect.element(field(long)).toHaveValue('Bled for ten minutes');
});

test('whoever was entering the second twin goes on with the second', async () => {
  const { world } = await startWork('admin');
  const [mother] = await women(world);
  const first = await render(<VeltoProvider>{birth(mother)}</VeltoProvider>);
  await page.getByText('Twins', { exact: true }).click();
  await button('Begin here').click();
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();
  await render(<VeltoProvider>{birth(mother)}</VeltoProvider>);
  await expect.element(button('Register baby 2')).toBeVisible();
});

test.each([
  ['birth', birth],
  ['death', death],
])('the time of a %s tells whose clock counts where this computer has another one', async (_, dialog) => {
  const { world, facilityId } = await startWork('admin');
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  const [patient] = await women(world);
  await render(<VeltoProvider>{dialog(patient)}</VeltoProvider>);
  await expect.element(page.getByText(/^By the facility's clock/)).toBeVisible();
});
