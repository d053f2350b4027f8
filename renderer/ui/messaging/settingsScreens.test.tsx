/*
 * Operates two settings screens in a real browser against a test server: a person's notification
 * channels and a facility's e-mail switches. The tests compare what the screen shows with what the
 * server stored, and make the server fail in between to see what is kept. `world` and `work` are
 * made anew before each test, but within a test the steps build on one another, so their order
 * matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { type Locator, page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { SettingsTabs } from '../settings/SettingsTabs';
import { seriousFindings } from '../testing/accessibility';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { EmailNotificationSettingsPage } from './emails/EmailNotificationSettingsPage';
import { NotificationPreferencesPanel } from './preferences/NotificationPreferencesPanel';

let world: TestWorld;
let work: Awaited<ReturnType<typeof startWork>>;

beforeEach(async () => {
  work = await startWork('admin');
  world = work.world;
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const preferences = () =>
  render(
    <VeltoProvider>
      <SettingsTabs
        tabs={[{ id: 'notifications', label: 'Notifications', render: NotificationPreferencesPanel }]}
      />
    </VeltoProvider>,
  );
const emails = () =>
  render(
    <VeltoProvider>
      <EmailNotificationSettingsPage user={work.user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );

test('people choose their channels; critical results stay on', async () => {
  await preferences();
  const box = (name: string) => page.getByRole('checkbox', { name });
  await expect.element(box('Critical results: SMS')).toBeDisabled();
  await expect.element(box('Critical results: Email')).toBeEnabled();
  expect(await seriousFindings()).toEqual([]);
  // Two clicks bring the box back to its stored value, and the page must then count no change. The
  // third click below leaves exactly one to save.
  await box('Administrative: SMS').click();
  await box('Administrative: SMS').click();
  await expect.element(page.getByText(/unsaved change/)).not.toBeInTheDocument();
  await box('Administrative: SMS').click();

  // The refusal's own message must reach the screen, and the choice must survive it: after `heal`
  // the second save sends it without another click on the box.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, body: { message: 'No phone number' } });
  await button('Save changes').click();
  await expect.element(page.getByText('No phone number')).toBeVisible();
  await world.heal();
  await button('Save changes').click();
  await expect.element(page.getByText('Notification preferences saved.')).toBeVisible();
  const [stored] = await world.records('ehr', 'notification-matrix');
  // The locked channel is stored as on too, next to the one that was clicked.
  expect(stored?.categories).toMatchObject({ administrative: { sms: true }, criticalResults: { sms: true } });
});

test('preferences that could not be read are not shown as off, nor saved so', async () => {
  // The request succeeds with status 200 but holds no preferences, so success alone must not pass
  // for a loaded matrix.
  await world.fail({ server: 'ehr', mode: 'status', status: 200, body: { data: {} } });
  await preferences();
  await expect.element(page.getByText('Failed to load notification preferences.')).toBeVisible();
  await expect.element(page.getByRole('checkbox', { name: 'Administrative: SMS' })).toBeDisabled();
});

test('a facility switches its e-mails, also while its server is out of reach', async () => {
  await emails();
  const kind = (label: string) => page.getByRole('switch', { name: `Toggle ${label}` });
  const master = page.getByRole('switch', { name: 'Master email toggle' });
  // The input lies under its drawn track.
  const flip = (toggle: Locator) => toggle.click({ force: true });
  await flip(kind('Daily census'));
  await button('Save changes').click();
  await expect.element(page.getByText('Saved.')).toBeVisible();
  // Reads the facility's record on the server, past anything the page may only be showing.
  const own = async () => {
    const held = await world.records('ehr', 'facilities');
    return held.find(({ _id }) => _id === work.facilityId)?.emailSettings;
  };
  // Just the switched kind is stored. The other kinds are absent, which counts as on, since only
  // `false` turns one off.
  expect(await own()).toEqual({ masterEnabled: true, types: { dailyCensus: false } });
  expect(await seriousFindings()).toEqual([]);

  // The master switch locks the single kinds without changing them: after off and on again, the
  // census is still off, and nothing is left unsaved.
  await flip(master);
  await expect.element(kind('Stock running low')).toBeDisabled();
  await flip(master);
  await expect.element(kind('Daily census')).not.toBeChecked();
  await expect.element(page.getByText('Unsaved changes')).not.toBeInTheDocument();

  // The page's button and the dialog's carry the same name, so the second click is looked up
  // inside the dialog.
  const reset = async () => {
    await button('Reset to defaults').click();
    await page.getByRole('dialog').getByRole('button', { name: 'Reset to defaults' }).click();
  };
  await reset();
  await expect.element(page.getByText('Settings reset to defaults.')).toBeVisible();
  await expect.element(kind('Daily census')).toBeChecked();
  // Stores the census as off once more, so that the part without a server starts from a value that
  // differs from the defaults.
  await flip(kind('Daily census'));
  await button('Save changes').click();
  await expect.element(page.getByText('Saved.')).toBeVisible();

  // From here on the server is down: the save and the reset below can only be kept on the device.
  await world.fail({ server: 'ehr', mode: 'down' });
  await flip(kind('Stock running low'));
  await button('Save changes').click();
  await expect.element(page.getByText(/^Saved on this device only/)).toBeVisible();
  // The device answers with the sent change alone.
  await expect.element(kind('Daily census')).not.toBeChecked();
  await expect.element(kind('Stock running low')).not.toBeChecked();

  // It waits behind the change that waits: nothing was reset yet but here.
  await reset();
  await expect.element(kind('Daily census')).toBeChecked();
  // This message is for a reset the server has carried out; a waiting one must not claim it,
  // though the switches already show the defaults.
  await expect.element(page.getByText('Settings reset to defaults.')).not.toBeInTheDocument();
});
