/*
 * Runs the patient registry in a real browser against a simulated world of servers and records.
 * The first test walks the whole path of somebody already known, from search to the use of their
 * record; the second has the server refuse the review queue.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientRegistrySection } from './PatientRegistrySection';

test('only who was looked for is registered, and nobody twice', async () => {
  const { world, user } = await startWork('admin');
  const patients = await world.records('ehr', 'patients');
  // The test picks "Female" in the list further down, so the known patient has to be a woman for
  // the search to fit.
  const known = patients.find(each => each.gender === 'female' && !each.isDeceased)!;
  await render(
    <VeltoProvider>
      <PatientRegistrySection user={user} />
    </VeltoProvider>,
  );
  const field = (name: string) => page.getByRole('textbox', { name });
  const register = page.getByRole('button', { name: 'Register (server decides)' });
  await field('First name').fill(String(known.firstName));
  await field('Last name').fill(String(known.lastName));
  // The date field is typed into as day, month, year without separators: 1980-05-12 becomes
  // 12051980.
  const [year, month, day] = String(known.dateOfBirth).slice(0, 10).split('-');
  await field('Date of birth').fill(`${day}${month}${year}`);
  await page.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female' }).click();
  await field('Phone number').fill(String(known.phoneNumber));
  // Complete details are not enough; without a search the button stays locked.
  await expect.element(register).toBeDisabled();

  await page.getByRole('button', { name: 'Search MPI' }).click();
  const result = page.getByRole('region', { name: 'Match result' });
  await expect.element(result).toHaveTextContent(String(known.fullName));
  expect(await seriousFindings()).toEqual([]);
  // What was found for another name says nothing about this one.
  await field('First name').fill('Somebody');
  await expect.element(result).not.toBeInTheDocument();
  await expect.element(register).toBeDisabled();

  // The search is repeated for the restored name, so the registration rests on a fresh answer.
  await field('First name').fill(String(known.firstName));
  await page.getByRole('button', { name: 'Search MPI' }).click();
  await register.click();
  await page.getByRole('button', { name: 'It is the same person' }).click();
  await expect.element(page.getByText(/^→ Used existing patient/)).toBeVisible();
  // The gender is empty again because the form was mounted anew after the registration.
  await expect.element(page.getByRole('combobox', { name: 'Gender' })).toHaveValue('');
  // As many patients as at the start: the known record was used and none was added.
  expect(await world.records('ehr', 'patients')).toHaveLength(patients.length);
});

test('who has no right to decide about double records sees no review, instead of an empty one', async () => {
  const { world, user } = await startWork('admin');
  // The user is an administrator, so the role alone would show the tab. Only the refused request
  // can take it away.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/mpi/dedup-review' });
  await render(
    <VeltoProvider>
      <PatientRegistrySection user={user} />
    </VeltoProvider>,
  );
  // Until the refusal arrives the tab may still be there; expect.element repeats the check until
  // it holds or time runs out.
  await expect.element(page.getByText('Dedup Review')).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Search MPI' })).toBeVisible();
});
