/*
 * Runs the settings tabs in a browser against a test world whose servers can be made to fail and
 * heal. Each test starts with a fresh doctor for whom only a temperature unit is stored, so the
 * other units show how defaults fill the gaps. The cases cover the shared footer, saving, failed
 * loading and the choice remembered on the device.
 */
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applyDisplayPreferences, displayPreferences } from '#core/display/preferences';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { applyLastChoice, getClinicalPreferences } from './clinicalPreferences';
import { SettingsTabs } from './SettingsTabs';
import { UnitsFormatsPanel } from './UnitsFormatsPanel';
import { type OnBar, useSettingsBar } from './useSettingsBar';

let world: TestWorld;
let user: string;

beforeEach(async () => {
  const work = await startWork('doctor', { sample: false });
  world = work.world;
  user = work.user.id;
  // Only `temperature` is stored, and with the value that is not its default: '°F' on the screen
  // proves that the record was read, 'cm / kg' that a default filled in.
  await world.put('ehr', 'clinical-preferences', [{ _id: user, temperature: 'F' }]);
});

/**
 * The smallest tab with unsaved changes: the count itself is its `dirty` number, so two clicks
 * make two changes, and discarding returns it to 0.
 */
function Counting({ onBar }: { onBar: OnBar }) {
  const [count, setCount] = useState(0);
  useSettingsBar(onBar, { dirty: count, saving: false, save: () => {}, discard: () => setCount(0) });
  return (
    <button type="button" onClick={() => setCount(count + 1)}>
      Change {count}
    </button>
  );
}

/**
 * The third tab is there to be hidden; the first test therefore expects two tabs out of three.
 */
const tabs = [
  { id: 'units', label: 'Units', render: (tools: { onBar: OnBar }) => <UnitsFormatsPanel {...tools} /> },
  { id: 'count', label: 'Count', render: (tools: { onBar: OnBar }) => <Counting {...tools} /> },
  { id: 'secret', label: 'Secret', visible: false, render: () => null },
];
const open = (initialTab: string) =>
  render(
    <VeltoProvider>
      <SettingsTabs tabs={tabs} initialTab={initialTab} />
    </VeltoProvider>,
  );
const button = (name: string | RegExp) => page.getByRole('button', { name });
const choice = (name: string) => page.getByRole('radio', { name });

test('one footer counts the changes of the tab that is open; leaving the tab asks before it drops them', async () => {
  await open('count');
  expect(page.getByRole('tab').elements()).toHaveLength(2);
  await button('Change 0').click();
  // Matched exactly, since a partial match would also accept the plural '1 unsaved changes'.
  await expect.element(page.getByText('1 unsaved change', { exact: true })).toBeVisible();
  await button('Change 1').click();
  await expect.element(page.getByText('2 unsaved changes')).toBeVisible();
  await button('Discard').click();
  await expect.element(page.getByText(/unsaved/)).not.toBeInTheDocument();
  await button('Change 0').click();
  await page.getByRole('tab', { name: 'Units' }).click();
  await button('Keep editing').click();
  await expect.element(button('Change 1')).toBeVisible();
  await page.getByRole('tab', { name: 'Units' }).click();
  // Looked up inside the dialog, because the footer behind it has a Discard button as well.
  await page.getByRole('dialog').getByRole('button', { name: 'Discard' }).click();
  await expect.element(page.getByText(/unsaved/)).not.toBeInTheDocument();
  await page.getByRole('tab', { name: 'Count' }).click();
  // The count is 0 again because the panel was unmounted on leaving and its state went with it.
  await expect.element(button('Change 0')).toBeVisible();
});

test('units are saved whole, and a failed save keeps the choice', async () => {
  await open('units');
  await expect.element(choice('°F')).toBeChecked();
  await expect.element(choice('cm / kg')).toBeChecked();
  await page.getByText('mg/dL').click();
  // The server goes down after loading, so it is the save that fails and not the first read.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Save changes').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(choice('mg/dL')).toBeChecked();

  await world.heal();
  await button('Save changes').click();
  await expect.element(page.getByText('Preferences saved.')).toBeVisible();
  const [stored] = await world.records('ehr', 'clinical-preferences');
  // Only the blood glucose was changed, yet 'metric' is stored too: the save sends the whole form,
  // defaults included.
  expect(stored).toMatchObject({ temperature: 'F', bloodGlucose: 'mg/dL', heightWeight: 'metric' });
});

test('preferences that could not be loaded cannot be overwritten by the defaults', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await open('units');
  await expect.element(page.getByText('Failed to load preferences.')).toBeVisible();
  // '°F' is merely disabled here; it becomes checked after the retry, when the stored value has
  // arrived.
  await expect.element(choice('°F')).toBeDisabled();
  await world.heal();
  await button('Try again').click();
  await expect.element(choice('°F')).toBeChecked();
  await expect.element(choice('°F')).toBeEnabled();
});

test('a page opens in the units in which its reader saw the last one', async () => {
  await getClinicalPreferences();
  // Sets the display back to nothing chosen. Without this the values applied by the load would
  // still stand, and the test would pass even if `applyLastChoice` did nothing.
  applyDisplayPreferences({});
  applyLastChoice();
  expect(displayPreferences()).toMatchObject({ temperature: 'F', bloodGlucose: 'mmol/L' });
});
