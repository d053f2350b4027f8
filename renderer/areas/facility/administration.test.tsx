/*
 * Runs the administration screens in a real browser against a test world of servers, and checks
 * both what the page shows and what was sent. Before each test startWork supplies a new world and
 * user, which the tests share through two variables. Several tests put a fault or a colleague's
 * change into the world at a chosen moment, then act on the page as a person would. Requests are
 * counted after the page has shown the outcome or by polling, since a click returns before its
 * request is answered.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { levelAuthorityService } from '#core/access/policyServices';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PersonAccess } from './access/PersonAccess';
import { SyncConflictLog } from './audit/SyncConflictLog';
import { FacilityDepartmentsPanel } from './departments/FacilityDepartmentsPanel';
import { FacilityFeaturesPage } from './features/FacilityFeaturesPage';
import { LevelAuthorityConsole } from './levels/LevelAuthorityConsole';
import { ClinicalFormsSettingsPanel } from './settings/ClinicalFormsSettingsPanel';
import { FacilityBillingPanel } from './settings/FacilityBillingPanel';
import { ReferralSharingCard } from './settings/ReferralSharingCard';

/**
 * Assigned in beforeEach, and once more by the tests that work as 'platform', so neither has a
 * value while the tests are being registered.
 */
let world: TestWorld;
let user: StoredSessionUser;
beforeEach(async () => {
  ({ world, user } = await startWork('superadmin'));
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const control = (name: string | RegExp) => page.getByRole('switch', { name });

test('one half of somebody’s rights that could not be read is locked, and the other one is saved alone', async () => {
  const nurse = (await world.records('ehr', 'accounts')).find(each => each.username === 'nurse')!;
  const person = { userId: nurse._id, name: 'Anna Wari', email: '', roles: ['nurse'] };
  // The path names the operations of this one account, so the permissions still load. The failed
  // list leaves ofOperations without data, which is the half that has to be locked.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: `${nurse._id}/operations` });
  await render(
    <VeltoProvider>
      <PersonAccess person={person} />
    </VeltoProvider>,
  );
  await button(/^Beds & Wards/).click();
  await expect.element(control(/Publish rosters/)).toBeDisabled();
  // The event is dispatched on the element itself, so neither pointer position nor scrolling plays
  // a part.
  control('Access to Appointments')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // changesInWords gives this title whether the right is given or taken, so it shows that a change
  // is pending, not its direction.
  await expect.element(page.getByText('Open Appointments')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await button('Save 1 change').click();
  // The edits are emptied after the PUT was answered, so waiting for this text makes the list of
  // requests below complete.
  await expect.element(page.getByText('Nothing is changed.')).toBeVisible();
  const asked = (await world.requests()).filter(({ method }) => method === 'PUT').map(({ path }) => path);
  // No operation was touched, so hasNew.operations is false and save() skips saveOperations. A
  // second PUT here would mean that a list nobody could read had been replaced.
  expect(asked).toEqual([`/access-control/staff/${nurse._id}/permissions`]);
});

test('a conflict that changed meanwhile is shown anew, and nothing is decided about the old one', async () => {
  await render(
    <VeltoProvider>
      <SyncConflictLog onSettled={() => {}} />
    </VeltoProvider>,
  );
  const row = page.getByRole('row').filter({ hasText: 'MRN' }).first();
  await row.getByRole('button', { name: 'Resolve' }).click();
  const dialog = page.getByRole('dialog', { name: /Conflict Log Details/ });
  await expect.element(dialog.getByText('Phone Number')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  // Found by its own conditions and not through the row, so the first pending patient conflict has
  // to be the one in the first row with 'MRN'.
  const conflict = (await world.records('ehr', 'offline-sync/conflicts')).find(
    each => each.entityType === 'Patient' && each.status === 'PENDING',
  )!;
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === conflict.entityId)!;
  // Written to the server while the dialog is open, so what it shows is out of date when the first
  // choice is made.
  await world.put('ehr', 'patients', [{ ...patient, phoneNumber: '70009999' }]);
  await dialog.getByRole('button', { name: 'Choose the server’s version' }).click();
  // The first press brings the new number instead of a decision; the dialog closes after the
  // second.
  await expect.element(dialog.getByText('70009999').first()).toBeVisible();
  await dialog.getByRole('button', { name: 'Choose the server’s version' }).click();
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(row.getByText('Resolved')).toBeVisible();
});

test('a module in use is not switched off, and closing the question changes nothing', async () => {
  await render(
    <VeltoProvider>
      <FacilityFeaturesPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  const setOff = async () => {
    await page.getByRole('combobox', { name: 'Set Beds and wards' }).click();
    await page.getByRole('option', { name: 'Off' }).click();
  };
  await setOff();
  expect(await seriousFindings()).toEqual([]);
  // Leaves the question unanswered, which must send nothing; the same choice is then made again.
  await button('Close').click();
  await setOff();
  await button('Skip reason').click();
  await expect.element(page.getByText(/\(\d+ admitted patients\)/)).toBeVisible();
  const asked = (await world.requests()).filter(({ method }) => method === 'PUT');
  // 'Off' was chosen twice, yet one PUT went out: the one after the skipped reason, whose body
  // holds no reason.
  expect(asked.map(({ body }) => body)).toEqual([{ state: 'disabled' }]);
});

test('a module that is set is said to be, whatever else the answer holds; a late preview belongs to its own level', async () => {
  await render(
    <VeltoProvider>
      <FacilityFeaturesPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  // One PUT is answered with a body that names neither module nor state, so the message has to be
  // built from what was chosen.
  await world.fail({ mode: 'status', status: 200, body: { success: true }, method: 'PUT', times: 1 });
  await page.getByRole('combobox', { name: 'Set Research' }).click();
  await page.getByRole('option', { name: 'Read-only' }).click();
  await button('Skip reason').click();
  await expect.element(page.getByText('"Research" is now read-only.')).toBeVisible();

  await button('Request level change').click();
  const choose = async (level: string) => {
    await page.getByRole('combobox', { name: 'New level' }).click();
    await page.getByRole('option', { name: level }).click();
  };
  await choose('L3 — Health centre');
  // Keeps the preview for L3 under way while the level is changed to L4.
  await world.fail({ mode: 'slow', path: '/level-requests/preview' });
  await button('Preview').click();
  await choose('L4 — District hospital');
  await world.heal();
  // Waited for first, because query() looks once and does not retry.
  await expect.element(button('Preview')).toBeEnabled();
  expect(page.getByText(/^Loses/).query()).toBeNull();
  await button('Preview').click();
  // The preview for L4 does show this text, which proves that the pattern looked for above can
  // match.
  await expect.element(page.getByText(/^Loses/)).toBeVisible();
});

test('settings are saved line by line, and a refused form goes back to what the server holds', async () => {
  const view = await render(
    <VeltoProvider>
      <FacilityBillingPanel />
    </VeltoProvider>,
  );
  const limit = page.getByRole('textbox', { name: 'Discount limit' });
  await expect.element(limit).toBeEnabled();
  // A decimal comma, a space and a percent sign have to be read as 7.5.
  await limit.fill('7,5 %');
  await limit.element().closest('form')?.requestSubmit();
  await expect.element(page.getByText('Discounts above 7.5% now need admin approval.')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  // Takes the first panel off the page, so that the queries below meet the second one alone.
  await view.unmount();

  // The panel hands its save function out through onBar, and the latest one is kept here.
  let save: (() => void) | undefined;
  await render(
    <VeltoProvider>
      <ClinicalFormsSettingsPanel onBar={bar => (save = bar?.onSave)} />
    </VeltoProvider>,
  );
  const sheet = page.getByRole('checkbox', { name: 'Continuation sheet' });
  const triage = page.getByRole('checkbox', { name: 'Emergency triage record' });
  await sheet.click();
  await triage.click();
  // Two forms are switched off and one is refused: the continuation sheet has to be checked again,
  // while the triage record stays unchecked.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/settings/CONTINUATION_SHEET' });
  save?.();
  await expect.element(page.getByText('CONTINUATION_SHEET: Made to fail with 422')).toBeVisible();
  await expect.element(sheet).toBeChecked();
  await expect.element(triage).not.toBeChecked();
});

test('a day that nobody can read does not make an exception stay for good', async () => {
  ({ world, user } = await startWork('platform'));
  const { rows } = await levelAuthorityService.listFacilities({ search: 'Waigani' });
  await render(
    <VeltoProvider>
      <FacilityDepartmentsPanel facility={rows[0]!} user={user} setError={() => {}} setNotice={() => {}} />
    </VeltoProvider>,
  );
  await page.getByPlaceholder(/^Search all departments/).fill('paed');
  await button(/^Override… Paediatrics/).click();
  await page.getByRole('combobox', { name: 'Override' }).click();
  await page.getByRole('option', { name: 'Force enable (exception)' }).click();
  await page.getByLabelText('Reason').fill('A paediatrician works here until March');
  // Day, month and year without separators: 31 February 2099, which no calendar has. The later
  // 31032099 is 31 March.
  await page.getByLabelText('Until (optional)').fill('31022099');
  await button('Apply').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  const writes = async () => (await world.requests()).filter(({ method }) => method === 'PUT').length;
  // The alert is already visible here, so a count of 0 means refused, not merely not sent yet.
  expect(await writes()).toBe(0);
  await page.getByLabelText('Until (optional)').fill('31032099');
  await button('Apply').click();
  // Polled because the click returns before the PUT has gone out.
  await expect.poll(writes).toBe(1);
  // Whoever looks at it in a year asks why.
  await expect.element(page.getByText('A paediatrician works here until March')).toBeVisible();
});

test('days of sharing that nobody can read are not saved as none', async () => {
  await render(
    <VeltoProvider>
      <ReferralSharingCard />
    </VeltoProvider>,
  );
  const days = page.getByRole('textbox', { name: /^Keep sharing new results/ });
  // The second character is the letter o. A lenient parser such as parseInt would take this for 4.
  await days.fill('4o');
  await button('Save').click();
  await expect.element(page.getByText('Not a number')).toBeVisible();
  await days.fill('45');
  await button('Save').click();
  await expect.element(page.getByText('Saved.')).toBeVisible();
  const sent = (await world.requests()).filter(({ method }) => method !== 'GET').map(({ body }) => body);
  // toMatchObject allows further fields in the body but not further entries in the list, so
  // exactly one write was sent.
  expect(sent).toMatchObject([{ liveShareDaysAfterClose: 45 }]);
});

test('changes of the policy are asked about before another list, part or tab takes their place', async () => {
  ({ world, user } = await startWork('platform'));
  await render(
    <VeltoProvider>
      <LevelAuthorityConsole user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  const part = (name: string) => page.getByText(name, { exact: true });
  const question = page.getByRole('dialog', { name: 'Discard your changes?' });
  await button('Departments').click();
  await part('Policy matrix').click();
  const mark = page.getByRole('combobox', { name: /at Tier 1$/ }).first();
  await expect.element(mark).toBeEnabled();
  const now = (mark.element() as HTMLSelectElement).value;
  // The other value is picked by what is set now, since choosing the same one again would leave
  // nothing unsaved: 'optional' becomes 'included', anything else 'optional'.
  await mark.selectOptions(now === 'optional' ? 'included' : 'optional');
  // Kept as functions, so that each way of leaving starts in its own round of the loop.
  const ways = [
    () => button('Schemes').click(),
    () => part('Reconcile').click(),
    async () => {
      await page.getByRole('combobox', { name: 'Facility type' }).click();
      await page.getByRole('option', { name: 'Hospitals' }).click();
    },
  ];
  for (const leave of ways) {
    await leave();
    await question.getByRole('button', { name: 'Keep editing' }).click();
    // The change has to survive each refusal to leave, or the next round would have nothing to ask
    // about.
    await expect.element(page.getByText('1 unsaved change')).toBeVisible();
  }
  await button('Schemes').click();
  // After the three refusals this one lets go, and the tab that was asked for opens.
  await question.getByRole('button', { name: 'Discard' }).click();
  await expect.element(button('New scheme')).toBeVisible();
});
