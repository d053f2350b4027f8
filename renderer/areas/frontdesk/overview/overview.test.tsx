/*
 * Drives the whole front desk dashboard in a browser against a test world, and checks both what is
 * shown and what the server has recorded afterwards. Before each test a fresh start of work
 * supplies the world and the user, while rendering is left to the test through open. That order
 * lets a test first put records or failures in place and then render, so the first load already
 * meets them. Cards are found by their accessible region names, which keeps equal button names in
 * different cards apart.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getFacilityId } from '#core/session/sessionStore';
import type { StoredSessionUser } from '#core/session/sessionUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { HospitalOverviewDashboard } from './HospitalOverviewDashboard';

let world: TestWorld;
let user: StoredSessionUser;
const onNavigate = vi.fn();
let open: () => Promise<unknown>;

beforeEach(async () => {
  onNavigate.mockClear();
  ({ world, user } = await startWork('frontdesk'));
  const person = { ...user, name: 'Maria Toua', role: 'receptionist' };
  // Kept as a function, so that nothing is loaded until the test has arranged its server.
  open = () =>
    render(
      <VeltoProvider>
        <HospitalOverviewDashboard user={person} onNavigate={onNavigate} onLogout={() => {}} />
      </VeltoProvider>,
    );
});

const region = (name: string) => page.getByRole('region', { name });
const button = (name: string | RegExp) => page.getByRole('button', { name });

// Three reads fail at once, and each card has to say so itself. The two reassuring empty texts are
// checked as absent, because a failed read must not pass for an empty one.
test('nothing that failed looks like a quiet day', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/dashboard/hospital-summary' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/census' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/referrals/inbox' });
  await open();
  await expect.element(page.getByText('Failed to load hospital summary data')).toBeVisible();
  await expect.element(page.getByText('The patient alerts could not be loaded.')).toBeVisible();
  await expect.element(page.getByText('The referrals could not be loaded.')).toBeInTheDocument();
  expect(page.getByText('All patients are stable').elements()).toEqual([]);
  expect(page.getByText('No incoming referrals').elements()).toEqual([]);

  const again = region('Patient alerts').getByRole('button', { name: 'Try again' });
  // The button is awaited before the server heals; afterwards it may be gone at any moment.
  await expect.element(again).toBeVisible();
  await world.heal();
  // The card may have looked again by itself in the meantime.
  (again.query() as HTMLElement | null)?.click();
  const critical = region('Patient alerts')
    .getByRole('button', { name: /Critical$|Critical / })
    .first();
  // Polled, because the styled button appears some time after the new load. The inset shadow is
  // read from the computed style, so this fails too when the stylesheet no longer reaches the
  // button.
  await expect.poll(() => getComputedStyle(critical.element()).boxShadow).toContain('inset');
  await critical.click();
  expect(onNavigate).toHaveBeenCalledWith(
    'patientDetails',
    expect.objectContaining({ _alertLevel: 'critical' }),
  );
});

test('a patient is looked at and sent home from the worklist', async () => {
  const stays = await world.records('ehr', 'encounters');
  // The patient must be on the ward now, so the admission form is picked by way of the active IPD
  // stays. The sample decides which one it is, and the test then gives that patient a known name.
  const present = stays.filter(each => each.type === 'IPD' && each.status === 'active').map(each => each._id);
  const forms = await world.records('ehr', 'custom-form-entries');
  const admission = forms.find(
    each => each.touchpoint === 'ipd.admission' && present.includes(String(each.encounterId)),
  )!;
  // The stay's id is renamed to _id here, ready to be used as the key of the encounter that is
  // changed below.
  const { patientId, encounterId: _id } = admission;
  // A required form is missing, which is asked about too.
  await world.put('ehr', 'custom-form-entries', [{ _id: admission._id, status: 'entered_in_error' }]);
  const name = 'Ada Lowther';
  await world.put('ehr', 'patients', [
    { _id: patientId, firstName: 'Ada', lastName: 'Lowther', fullName: name, condition: 'critical' },
  ]);
  await world.put('ehr', 'encounters', [{ _id, startedAt: new Date().toISOString() }]);
  // Nobody has taken note of it, which is asked about.
  await world.put('ehr', 'critical-results', [
    { _id: 'k', patientId, testName: 'Potassium', value: 6.9, facilityId: getFacilityId() },
  ]);
  await open();
  const list = page.getByRole('grid', { name: 'Worklist' });
  await expect.element(list).toBeVisible();
  await expect.element(page.getByRole('grid', { name: 'Recent appointments' })).toBeInTheDocument();
  // The front desk must not be offered this action. The check comes after the lists are there, as
  // an absent button proves nothing on an empty page.
  await expect.element(button('Delegate')).not.toBeInTheDocument();
  expect(await seriousFindings()).toEqual([]);

  await list.getByRole('button', { name: `View ${name}` }).click();
  const drawer = page.getByRole('dialog', { name });
  await expect.element(drawer.getByText('Current medicines')).toBeVisible();
  await drawer.getByRole('button', { name: 'Discharge…' }).click();
  await page.getByRole('textbox', { name: 'Discharge summary' }).fill('Well again');
  // Each attempt answers two questions after the first click, one for the missing form and one for
  // the result nobody has noted. A rule that stopped asking would leave one of these clicks
  // without its button.
  const discharge = async () => {
    await page.getByRole('button', { name: 'Discharge', exact: true }).click();
    await button('Discharge anyway').click();
    await button('Continue anyway').click();
  };
  // With times set to 1 the first attempt is refused and the second gets through.
  await world.fail({
    server: 'ehr',
    mode: 'status',
    status: 422,
    path: '/discharge',
    method: 'PATCH',
    times: 1,
  });
  await discharge();
  await expect
    .element(page.getByRole('dialog').getByRole('alert'))
    .toHaveTextContent('Made to fail with 422');
  // The summary is not typed again, so this attempt also shows that the dialog kept its text after
  // the refusal.
  await discharge();
  await expect.element(page.getByText(`${name} was discharged`)).toBeVisible();
  await expect.element(list.getByRole('button', { name: `View ${name}` })).not.toBeInTheDocument();
  const ended = await world.records('ehr', 'encounters');
  // Exactly one stay may carry the summary: none would mean that the discharge was not stored, two
  // that it reached another stay as well.
  expect(ended.filter(each => each.dischargeSummary === 'Well again')).toHaveLength(1);
});

test('the worklist of a year keeps apart the visits of one person', async () => {
  // React reports duplicate keys through console.error and goes on rendering, so the spy is the
  // way to notice them. It is set before rendering to catch the first complaint too.
  const complaints = vi.spyOn(console, 'error');
  await open();
  await page.getByLabelText('Period').selectOptions('Yearly');
  // Waits for a total of at least three digits, which shows that the longer period has been loaded
  // before the complaints are looked at.
  await expect.element(region('Worklist').getByText(/ of \d{3,}/)).toBeVisible();
  // Other errors on the console are left out of account; the test is about keys alone.
  expect(complaints.mock.calls.filter(([text]) => String(text).includes('same key'))).toEqual([]);
  complaints.mockRestore();
});

test('tasks and referrals are decided on where they stand', async () => {
  const { user, facilityId } = await world.signIn('frontdesk');
  const own = { assigneeId: user.id, status: 'pending', facilityId };
  // A day has 86,400,000 ms, so -1/24 of a day is 3,600,000 ms, or one hour, in the past.
  const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
  await world.put('ehr', 'clinical-tasks', [
    // An hour late: what nobody has begun for longer counts as missed.
    { _id: 'late', title: 'Ring the ward back', dueAt: inDays(-1 / 24), ...own },
    { _id: 'later', title: 'Next week', dueAt: inDays(7), ...own },
  ]);
  await open();
  await region('Tasks')
    .getByRole('button', { name: /Ring the ward back/ })
    .click();
  await region('Tasks').getByRole('button', { name: 'Accept' }).click();
  // Reads the server's record and not the card, so the polls below prove that the decision was
  // stored.
  const late = async () =>
    (await world.records('ehr', 'clinical-tasks')).find(each => each._id === 'late')?.status;
  await expect.poll(late).toBe('acknowledged');
  // A task due in seven days is kept out of the card, even though it has the same assignee and
  // status.
  expect(region('Tasks').getByText('Next week').elements()).toEqual([]);
  // An accepted task can still be declined, but this asks for a reason in a dialog first.
  await region('Tasks').getByRole('button', { name: 'Decline' }).click();
  await page.getByRole('dialog').getByRole('textbox').fill('Belongs to the ward clerk');
  await page.getByRole('dialog').getByRole('button', { name: 'Decline' }).click();
  await expect.poll(late).toBe('declined');
  await region('Tasks')
    .getByRole('button', { name: /Confirm insurance/ })
    .click();
  await region('Tasks').getByRole('button', { name: 'Accept' }).click();
  // Comparing the full list of titles also shows that no other event was accepted along with this
  // one.
  await expect
    .poll(async () =>
      (await world.records('ehr', 'schedule-events'))
        .filter(each => each.status === 'accepted')
        .map(each => each.title),
    )
    .toEqual(['Confirm insurance']);

  const referrals = region('Incoming referrals');
  await referrals.getByRole('button', { name: /Emergency Transfer/ }).click();
  await referrals.getByRole('button', { name: 'Delegate' }).click();
  await button(/^Select /)
    .first()
    .click();
  // Which doctor comes first depends on the sample, so the name is read from the page and then
  // expected in the prepared note.
  const chosen = document.querySelector('.rf-doctor[data-chosen] b')?.textContent;
  await expect.element(page.getByRole('textbox', { name: 'Notes' })).toHaveValue(`Delegating to ${chosen}`);
  await button('Confirm Delegation').click();
  await expect.element(page.getByText('Referral delegated')).toBeVisible();
  // Once delegated, the referral is no longer open to the same decision.
  await expect.element(referrals.getByRole('button', { name: 'Delegate' })).not.toBeInTheDocument();
});
