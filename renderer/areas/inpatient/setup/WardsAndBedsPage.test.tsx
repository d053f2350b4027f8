/*
 * Signs in as a head nurse in a real browser page, opens the ward setup from the bed screen and
 * checks which buttons she gets.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NurseApp } from '#dashboards/nurse/NurseApp';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';

test('a head nurse sets up wards from her own dashboard; the morgue is the administrators’', async () => {
  await startPage();
  await render(
    <VeltoProvider>
      <NurseApp />
    </VeltoProvider>,
  );
  await page.getByLabelText('Email or username').fill('headnurse');
  await page.getByLabelText('Password', { exact: true }).fill('Hospital1!');
  await userEvent.keyboard('{Enter}');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Beds').click();
  await button('Ward and bed setup').click();
  await expect.element(page.getByRole('heading', { name: 'Wards & Beds setup' })).toBeVisible();
  await expect.element(button('Add ward')).toBeVisible();
  // `elements()` does not wait, so an absence proves something only once the header is drawn. The
  // awaited check for "Add ward" just before makes sure of that.
  expect(button('Morgue bays').elements()).toEqual([]);
});
