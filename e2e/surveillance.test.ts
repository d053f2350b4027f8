/*
 * Follows one officer through the surveillance dashboard in a single run, from the risk list to
 * the map, then the forecast and at last another country. The steps share one page and depend on
 * each other's outcome, so their order matters. What the officer saves is checked in the stored
 * records, the rest by the text on screen. `problems` gathers over the whole run and is compared
 * once, at the end.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin } from './kit';

test('an officer follows an outbreak down to a facility, corrects its place, reads the forecast and changes the country', {
  timeout: 300_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'surveillance', as: 'surveillance' });
  // A string must match the whole name, while a pattern may match a part of it. `first()` settles
  // for one button where several carry the same name, which Playwright would otherwise refuse to
  // click.
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: typeof name === 'string' }).first();
  // Reads the table anew at each call, so it tells what was saved and not what the page shows.
  const held = async (name: string) =>
    (await world.records<Fields>('surveillance', 'facilities')).find(facility => facility.name === name);

  // Dengue rises in Morobe.
  const risk = page.getByRole('region', { name: 'Outbreak Risk by District' });
  await risk.getByText('Morobe').waitFor();
  expect(await risk.innerText()).toMatch(/Morobe\s+Dengue/);

  // On the map it is the district with the most cases; one of its facilities stands in the wrong place.
  await button('Expand map').click();
  const areas = page.getByRole('region', { name: 'Cases by district', exact: true });
  await areas.getByText(/of 22 reported/).waitFor();
  // `first()` is the check on the order here: Morobe has to head the list, not merely be in it.
  expect(await areas.getByRole('button').first().innerText()).toContain('Morobe');
  expect(await areas.getByRole('button', { name: /^Manus/ }).innerText()).toContain('no report');
  await page.locator('.map-view[data-drawn]').last().waitFor();
  await areas.getByRole('button', { name: /^Morobe/ }).click();
  await button(/^Lae General Hospital/).click();
  await button('Correct position').click();
  const dialog = page.getByRole('dialog', { name: 'Set Coordinates' });
  // The first point lies in another district on purpose. The line about the district has to change
  // with the second point, which shows that it follows the coordinates typed.
  await dialog.getByLabel('Latitude').fill('-9.45');
  await dialog.getByLabel('Longitude').fill('147.19');
  await dialog.getByText('This point lies in National Capital District.').waitFor();
  await dialog.getByLabel('Latitude').fill('-6.7');
  await dialog.getByLabel('Longitude').fill('146.95');
  await dialog.getByText('This point lies in Morobe.').waitFor();
  await dialog.getByRole('button', { name: 'Save' }).click();
  // The record is read after the dialog has gone, because the click on Save returns before the
  // saving is over.
  await dialog.waitFor({ state: 'detached' });
  expect(await held('Lae General Hospital')).toMatchObject({
    latitude: -6.7,
    longitude: 146.95,
    districtCode: 'MPL',
  });

  // What is to be expected there.
  await button('Facilities & Analytics').click();
  await button('View Full Predictive Analytics').click();
  await button('Back to Facilities').waitFor();
  await page.getByRole('combobox', { name: 'Region' }).click();
  await page.getByRole('option', { name: 'Momase' }).click();
  // The list of districts grows when those of the region come.
  await page.getByText(/^Patient Demand forecast/).waitFor();
  await page.getByRole('combobox', { name: 'District', exact: true }).click();
  await page.getByRole('option', { name: 'Morobe' }).click();
  await page.getByText(/^Patient Demand forecast/).waitFor();
  await page.getByText('DENGUE — Morobe').waitFor();

  // The other country has districts of its own.
  await page.getByRole('combobox', { name: 'Country' }).click();
  await page.getByRole('option', { name: 'Samoa' }).click();
  await button('Overview').click();
  await button('Expand map').click();
  // `areas` is a locator and is looked up again at each use, so it finds the panel of the newly
  // opened map as well.
  await areas.getByText('11 of 11 reported').waitFor();
  expect(await areas.getByRole('button', { name: /^Morobe/ }).count()).toBe(0);
  expect(problems).toEqual([]);
});
