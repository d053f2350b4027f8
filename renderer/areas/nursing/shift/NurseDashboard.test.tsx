/*
 * Runs the nurse's dashboard in a browser against a test world whose records the tests read,
 * change or make fail. startWork gives the world and the signed-in nurse before each test, and
 * open() then renders the screen for her. What must already be true at the first read is arranged
 * before open(); what has to happen to a running screen comes after it. Many tests turn on the
 * difference between "none" and "not known", so they first wait for a sign that loading has come
 * to its end and only then check that something is absent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { emitDataChanged } from '#core/events/dataChanged';
import { db } from '#core/offline/database';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseDashboard } from './NurseDashboard';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startWork('nurse'));
});

/**
 * Reads user when it is called, so it works only after beforeEach has run. Both callbacks are
 * empty mocks: a navigation changes nothing on the page, and the dashboard stays mounted.
 */
const open = () =>
  render(
    <VeltoProvider>
      <NurseDashboard user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );

test('without a line a handover has reached nobody: the shift goes on, and she hands over in person', async () => {
  const screen = await open();
  const button = (name: string | RegExp) => screen.getByRole('button', { name });
  await expect.element(screen.getByRole('heading', { name: 'Medical Ward' })).toBeVisible();
  await button('Hand over shift').click();
  await button('Continue').click();
  // A locator looks its element up each time it is used. That is why the same constant still
  // serves when the dialog is opened a second time further down.
  const submit = button(/^Hand over \d+ patients and end shift/);
  await expect.element(submit).toBeEnabled();
  // The server goes down only now, because the dialog needs it to get as far as an enabled button.
  // What fails is the sending alone.
  await world.fail({ server: 'ehr', mode: 'down' });
  const isTold = () =>
    expect.element(screen.getByText('Nobody has received this handover yet')).toBeVisible();
  await submit.click();
  await screen.getByRole('button', { name: 'End my shift now' }).click();
  await isTold();
  await button('I will hand over in person').click();
  // Tried again, it waits once.
  await button('Hand over shift').click();
  await button('Continue').click();
  await submit.click();
  await screen.getByRole('button', { name: 'End my shift now' }).click();
  await isTold();
  await button('I will hand over in person').click();
  // Two attempts were made and one entry may be waiting. A second entry would hand the same shift
  // over twice as soon as the line is back.
  const queued = await db.syncQueue.toArray();
  expect(queued.filter(({ endpoint }) => endpoint.startsWith('/handover'))).toHaveLength(1);
  await expect.element(screen.getByRole('heading', { name: 'Medical Ward' })).toBeVisible();
  // Not one assignment may carry an end: the nurse was told that nobody received the handover, so
  // she is still responsible for her beds.
  const covers = await world.records('ehr', 'nurse-ward-assignments');
  expect(covers.some(each => each.endedAt)).toBe(false);
});

test('what could not be read is no empty ward', async () => {
  // Set before open(), so that the very first reads fail and no earlier answer can stand in for
  // them.
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  const screen = await open();
  await expect.element(screen.getByText('The patient list could not be loaded.')).toBeVisible();
  await expect.element(screen.getByText('Your shift could not be looked up.')).toBeVisible();
  // elements() looks once and does not wait. It has to follow the two awaited messages, since on a
  // page still loading the sentence would be absent anyway.
  expect(screen.getByText('You have no beds in this shift.').elements()).toEqual([]);
});

test('a patient who is moved out of her beds leaves her list at once, not with the next look', async () => {
  const screen = await open();
  const beds = await world.records('ehr', 'beds');
  // Both beds are picked by what they are, not by id. The first must have a patient in it and the
  // second must be free in another ward, otherwise the transfer would not take her off this list.
  const [bed, free] = [
    beds.find(each => each.bedNumber === 'MW-01')!,
    beds.find(each => each.wardName === 'Orthopaedic Ward' && each.status === 'available')!,
  ];
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === bed.patientId)!;
  const row = screen.getByRole('row').filter({ hasText: String(patient.mrn) });
  await expect.element(row).toBeVisible();
  // Under a pointer that rests on them, rows keep their places for a while.
  await screen.getByRole('heading', { name: 'Medical Ward' }).hover();
  // Somebody else makes the transfer, straight at the server. Nothing in this page announces it,
  // so the row can only go because the page learns of it from outside. The limit of 30 seconds
  // stays below the regular look, which therefore cannot make the test pass.
  const { token } = await world.signIn('headnurse');
  const move = { admissionId: bed.encounterId, toWardId: free.wardId, toBedId: free._id, reason: 'Bone' };
  await fetch(`${world.settings.apiBaseUrl}/inpatient/transfers`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ ...move, isRequest: false }),
  });
  // Looking again by itself would take 45 seconds.
  await expect.element(row, { timeout: 30_000 }).not.toBeInTheDocument();
});

test('an unanswered critical result stands in the row of its patient, before the earlier word', async () => {
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-01')!;
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === bed.patientId)!;
  const { _id: patientId, facilityId } = patient;
  // A calm condition is set on purpose: the row then has something else to say about the patient,
  // and the critical result has to come before it.
  await world.put('ehr', 'patients', [{ ...patient, condition: 'stable' }]);
  const result = { testName: 'Potassium', value: '7.4 mmol/L', resultedAt: new Date().toISOString() };
  await world.put('ehr', 'critical-results', [{ _id: 'c1', patientId, facilityId, ...result }]);
  const screen = await open();
  const row = screen.getByRole('row').filter({ hasText: String(patient.mrn) });
  // The title has to hold the name and the value together. The dot is escaped, so only "7.4" fits
  // and not, say, "7x4".
  await expect.element(row.getByTitle(/Potassium 7\.4 mmol\/L/)).toBeVisible();
});

test('who waits for the laboratory has a tab of their own', async () => {
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-01')!;
  const { patientId, encounterId, facilityId } = bed;
  const createdAt = new Date().toISOString();
  // The sample is taken and no result is there, which is the state of somebody who waits for the
  // laboratory. The order also carries the patient and the encounter of the bed, to tie it to a
  // row in the list.
  const order = { _id: 'k', kind: 'laboratory', status: 'sample_collected', createdAt };
  await world.put('ehr', 'orders', [{ ...order, patientId, encounterId, facilityId }]);
  const screen = await open();
  // Only the beginning of the label is matched, because the tab may stand there with its number or
  // still without it.
  await screen.getByText(/^Pending labs/).click();
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === patientId)!;
  await expect.element(screen.getByRole('row').filter({ hasText: String(patient.mrn) })).toBeVisible();
});

test('how many may go home comes after the patients and moves no tab', async () => {
  // Only this one path is slow. The beds arrive as usual, which opens the gap between the patients
  // and the number that the test is about.
  await world.fail({ server: 'ehr', mode: 'slow', path: '/patients/active' });
  const screen = await open();
  const labs = screen.getByText(/^Pending labs/);
  await expect.element(screen.getByRole('row').filter({ hasText: 'MW-01' })).toBeVisible();
  // "Pending labs" stands directly after "Discharge", so its left edge would shift if that tab
  // were added late or grew wider with its number. It is measured while the number is still
  // missing and compared once it is there.
  const { left } = labs.element().getBoundingClientRect();
  expect(screen.getByText('Discharge (0)').elements()).toEqual([]);
  await world.heal();
  await expect.element(screen.getByText(/^Discharge \(\d+\)/)).toBeVisible();
  expect(labs.element().getBoundingClientRect().left).toBe(left);
});

test('nobody knows how many may go home where that could not be read: it is not "0"', async () => {
  const read = vi.spyOn(dashboardAnalyticsService, 'getActivePatients').mockRejectedValue(new Error());
  const screen = await open();
  await expect.element(screen.getByRole('row').filter({ hasText: 'MW-01' })).toBeVisible();
  // Waits until the call has really been rejected. Before that the number would be missing only
  // because the answer was pending, and the check for "0" would prove nothing.
  await expect.poll(() => read.mock.settledResults[0]?.type).toBe('rejected');
  await screen.getByText(/^IPD \(\d+\)/).click();
  await expect.element(screen.getByText('Discharge')).toBeVisible();
  expect(screen.getByText('Discharge (0)').elements()).toEqual([]);
  await screen.getByText('Discharge').click();
  await expect.element(screen.getByText('The patient list could not be loaded.')).toBeVisible();
  const again = screen.getByRole('button', { name: 'Try again' });
  await expect.element(again).toBeVisible();
  // At once: the list is also read by itself, and the button would be gone.
  read.mockRestore();
  // The element's own click() runs in the same turn as the restore above. A locator's click waits
  // first, and a reload could slip in between.
  (again.element() as HTMLElement).click();
  await expect.element(screen.getByText(/^Discharge \(\d+\)/)).toBeVisible();
  await expect.element(screen.getByText('The patient list could not be loaded.')).not.toBeInTheDocument();
});

test('an earlier "0" does not stay where the list could not be read again', async () => {
  const read = vi.spyOn(dashboardAnalyticsService, 'getActivePatients');
  read.mockResolvedValue({ rows: [], total: 0 });
  const screen = await open();
  await expect.element(screen.getByText('Discharge (0)')).toBeVisible();
  // The failure has to be in place before the change is announced, or the reload would get the
  // empty list again and "0" would rightly stay.
  read.mockRejectedValue(new Error());
  emitDataChanged(['patients'], 'update');
  await expect.element(screen.getByText('Discharge (0)')).not.toBeInTheDocument();
  await screen.getByText('Discharge').click();
  await expect.element(screen.getByText('The patient list could not be loaded.')).toBeVisible();
  read.mockRestore();
});

test('whoever may go home and could not be read is missing in words, not in silence', async () => {
  // Without a value of its own the spy passes calls on to the real service, so the first load
  // succeeds. Only from mockRejectedValue on does reading fail.
  const read = vi.spyOn(dashboardAnalyticsService, 'getActivePatients');
  const screen = await open();
  // Asks for a number that does not begin with 0: "Pending labs (2)" fits, "Pending labs (0)" does
  // not. The test needs at least one row that can stay behind after the failure.
  const tab = screen.getByText(/^Pending labs \([1-9]/);
  await expect.element(tab).toBeVisible();
  await tab.click();
  const rows = screen.getByRole('row').filter({ hasText: 'MW-' });
  await expect.element(rows.first()).toBeVisible();
  read.mockRejectedValue(new Error());
  emitDataChanged(['patients'], 'update');
  await expect.element(screen.getByText(/so some may be missing/)).toBeVisible();
  await expect.element(rows.first()).toBeVisible();
  // With exact, "Pending labs (2)" no longer fits: the number has to be gone while the rows that
  // are known stay.
  await expect.element(screen.getByText('Pending labs', { exact: true })).toBeVisible();
  read.mockRestore();
});

test('a long task and how many more are due, which come later than their patient, make the row no higher', async () => {
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-02')!;
  const { patientId, facilityId } = bed;
  const title = 'Change the dressing of the left lower leg and note what the wound looks like';
  // Due the given number of hours ago, at 3,600,000 milliseconds each. The long title is 23 hours
  // late against 2 and 1, so it is the one named in the row, and the other two are the "more".
  const task = (name: string, hours: number) => {
    const dueAt = new Date(Date.now() - hours * 3_600_000).toISOString();
    const known = { type: 'custom', status: 'in_progress', assigneeId: user.id, patientId, facilityId };
    return { ...known, _id: name, title: name, dueAt };
  };
  await world.put('ehr', 'clinical-tasks', [task(title, 23), task('Weigh', 2), task('Turn', 1)]);
  const screen = await open();
  const button = screen.getByRole('button', { name: title });
  await expect.element(button).toBeVisible();
  const row = button.element().closest('tr')!;
  const height = row.offsetHeight;
  // Hiding takes the button out of the layout, and reading offsetHeight again measures the row
  // without it. Were the row 60 high with it and 48 without, it would have grown under the pointer
  // when the task arrived.
  (button.element() as HTMLElement).style.display = 'none';
  expect(height).toBe(row.offsetHeight);
});
