/*
 * Takes a surveillance officer through one long session in the browser, clicking as a person would
 * and reading the outcome back from the records of the test world. The parts form a chain: the
 * rule saved first raises the alert that is then walked to its resolution, and a tally, a code
 * mapping and a change to a medicine follow on the same page. The order therefore matters, since
 * the alert exists only once the rule has been saved and evaluated. What the page shows is waited
 * for before the stored record is trusted to be final.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { begin } from './kit';

test('an officer makes a rule that fires, follows its alert, adds a tally, and maps a code', {
  timeout: 300_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'surveillance', as: 'surveillance' });
  // A string must match the whole name, while a pattern may match a part of it. The first match on
  // the page wins, whether or not it lies in a dialog.
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: typeof name === 'string' }).first();
  const dialog = page.getByRole('dialog');
  const held = (table: string) => world.records<Fields>('surveillance', table);
  // The combobox is sought in the dialog but its options on the whole page, so the list may be
  // drawn outside the dialog.
  const choose = async (field: string | RegExp, option: string | RegExp) => {
    await dialog.getByRole('combobox', { name: field }).click();
    await page.getByRole('option', { name: option, exact: typeof option === 'string' }).click();
  };

  // One consultation a day is enough for this rule, and the editor says how often that would have been.
  await button('Alerts').click();
  await button('Alert rules').click();
  await button('New Rule').click();
  await choose('Programme', 'Non-communicable diseases');
  await choose('Indicator', 'Consultations');
  await choose('Level', 'District');
  await choose('District', 'Morobe');
  await dialog.getByText('So many cases').click();
  await dialog.getByLabel('Threshold').fill('1');
  await dialog.getByText('Alerts from 1 case a day').waitFor();
  // Switched on only to see the warning and off again before saving, as the rule has to raise an
  // alert further down.
  await dialog.getByRole('switch', { name: 'Suppress for a planned event' }).click();
  await dialog.getByText('Nobody is warned from now on, without an end.').waitFor();
  await dialog.getByRole('switch', { name: 'Suppress for a planned event' }).click();
  await button('Save rule').click();
  await page.getByRole('complementary', { name: 'Consultations' }).waitFor();
  await button('Evaluate Now').click();
  await page.getByText(/alert\(s\) generated/).waitFor();

  // Its alert stands in the inbox behind; each step is there for everybody, and the last one asks.
  await button('Back to Alerts').click();
  // A locator is resolved anew at each use, so this one follows the alert while its status and
  // buttons change.
  const alert = page.getByRole('listitem').filter({ hasText: 'Consultations above threshold' });
  const state = async () =>
    (await held('alerts')).find(({ title }) => title === 'Consultations above threshold')?.status;
  const step = (name: string) => alert.getByRole('button', { name, exact: true });
  await step('Acknowledge').click();
  await expect.poll(state).toBe('acknowledged');
  // The record can change before the page does. Waiting for the old button to go makes sure that
  // the next step is pressed on a list that has caught up.
  await step('Acknowledge').waitFor({ state: 'detached' });
  await step('Investigate').click();
  await expect.poll(state).toBe('investigating');
  await step('Investigate').waitFor({ state: 'detached' });
  await step('Resolve').click();
  await dialog.getByText(/Consultations above threshold · Morobe/).waitFor();
  // Opening the dialog must change nothing yet; only the button inside it resolves the alert.
  expect(await state()).toBe('investigating');
  await dialog.getByRole('button', { name: 'Resolve', exact: true }).click();
  await expect.poll(state).toBe('resolved');

  // A practice that has sent its tally of today is asked before more is added. After midnight none has, yet.
  const captures = await held('gp-captures');
  // The dates are sorted as text, which puts the newest last only because the year comes first in
  // them.
  const newest = captures
    .map(({ eventDate }) => String(eventDate))
    .sort()
    .at(-1);
  // Every capture of the newest day is moved to today, so the practice chosen below has a tally
  // for today at whatever hour the test runs.
  const sent = captures.filter(({ eventDate }) => eventDate === newest);
  await world.put(
    'surveillance',
    'gp-captures',
    sent.map(({ _id }) => ({ _id, eventDate: today() })),
  );
  await button('New GP Capture').click();
  const practice = await dialog.getByRole('article').last().locator('b').innerText();
  await button('New capture').click();
  await choose('Facility', practice);
  await dialog.getByText(/This day has .*already/).waitFor();
  // One click counts one case of dengue and the field adds two injuries: 1 + 2 = 3, the number on
  // both buttons and in the stored countValue.
  await dialog.getByRole('button', { name: 'One more: Suspected Dengue' }).click();
  await dialog.getByRole('textbox', { name: 'Injury' }).fill('2');
  await button('Send 3 cases').click();
  await button('Add 3 cases').click();
  await dialog.getByText('GP CAPTURE Added').waitFor();
  const capture = (await held('gp-captures')).find(
    ({ countValue, submittedBy }) => submittedBy && countValue === 3,
  );
  expect(capture).toMatchObject({
    facilityName: practice,
    tallies: { 'Suspected Dengue': 1, Injury: 2 },
    programCode: 'GP_CAPTURE',
  });
  await button('Done').click();

  // From a code that nobody counts to its mapping.
  await button('Event Mapping').click();
  await page.getByText('Unmapped / Failed').click();
  await button('Create Mapping for A27.9').click();
  await dialog.getByRole('textbox', { name: 'ICD Code' }).waitFor();
  await choose(/^Programme/, 'Communicable diseases (COMMUNICABLE)');
  await choose(/^Indicator/, 'Acute febrile illness (FEBRILE)');
  await button('Save').click();
  await page.getByRole('row', { name: /A27\.9/ }).waitFor();
  // All matches are kept instead of the first, because the comparison with a list of one also
  // fails when the mapping was stored twice.
  const codes = (await held('syndrome-mappings')).filter(
    ({ icd10Code, countryCode }) => icd10Code === 'A27.9' && countryCode === 'PG',
  );
  expect(codes).toMatchObject([{ status: 'active', programCode: 'COMMUNICABLE', indicatorCode: 'FEBRILE' }]);

  // A reorder level says nothing of the class of a medicine: morphine stays on the register.
  await button('Pharmacy').click();
  await page.getByText('Stock Inventory', { exact: true }).click();
  await button(/^Edit drug details of Morphine/).click();
  await dialog.getByLabel('Reorder Level').fill('25');
  await button('Save Changes').click();
  await dialog.waitFor({ state: 'detached' });
  // Found by the new level, so finding it also proves that the change was stored.
  const morphine = (await held('pharmacy-stock')).find(({ reorderLevel }) => reorderLevel === 25);
  expect(morphine).toMatchObject({ drugName: 'Morphine sulfate', isControlled: true });
  // toMatchObject ignores additional fields, so the absence of this one needs its own check.
  expect(morphine).not.toHaveProperty('scheduleClass');
  expect(problems).toEqual([]);
});
