/*
 * Runs the appointments page in a real browser against a test world whose records can be read,
 * written and made to fail. Before each test Ada Lowe gets an appointment for today; a test of the
 * page then prepares its records, calls `open`, works the page as the desk would, and looks at the
 * screen, at the server's records or at both. The order matters, because the page loads its lists
 * once it is open. The pager and the calendar hook are mounted alone, without the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { localCache } from '#core/cache/localCache';
import { apiClient } from '#core/http/apiClient';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AppointmentListPagination } from './AppointmentListPagination';
import { AppointmentsPage } from './AppointmentsPage';
import { useCalendar } from './useCalendar';

let world: TestWorld;
/**
 * Rendering is put off until a test calls this, so that records and failures can be in place
 * before the first request.
 */
let open: () => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('frontdesk');
  world = work.world;
  // One moment serves as day, start and time of booking, so Ada is on today's list and not yet
  // overdue.
  const now = new Date().toISOString();
  const ada = { _id: 'ada', id: 'ada', patientName: 'Ada Lowe', doctorName: 'Dr. Moi', status: 'scheduled' };
  await world.put('ehr', 'appointments', [{ ...ada, scheduledDate: now, startTime: now, createdAt: now }]);
  open = () =>
    render(
      <VeltoProvider>
        <AppointmentsPage user={work.user} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
});

// One test below sets the clock to a fixed day; left in place, it would reach the tests after it.
afterEach(() => {
  vi.useRealTimers();
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const show = (choice: string) => page.getByText(choice, { exact: true }).click();
/**
 * Reads the server's record and not the screen, so a test can tell what was only shown from what
 * has arrived. It gives `undefined` once the record is gone.
 */
const held = async (id: string) => (await world.records('ehr', 'appointments')).find(row => row._id === id);

/**
 * Marks all appointments but Ada's as completed today. Finished rows are not overdue, so the page
 * has no one to mark as missed while a test is running, and Ada is the only one still expected.
 */
async function othersHaveBeen() {
  // Local midnight of today, as UTC text: `setHours` returns the changed time in milliseconds,
  // which the outer `Date` takes.
  const scheduledDate = new Date(new Date().setHours(0, 0, 0, 0)).toISOString();
  const others = (await world.records('ehr', 'appointments')).filter(({ _id }) => _id !== 'ada');
  await world.put(
    'ehr',
    'appointments',
    others.map(({ _id }) => ({ _id, status: 'completed', scheduledDate, startTime: scheduledDate })),
  );
}

test('a check-in without the server shows, stays, and arrives once the server is back', async () => {
  // More than a page of them, and all before her: she is the one who is still expected.
  await othersHaveBeen();
  await open();
  await show('Day');
  const row = page.getByRole('row').filter({ hasText: 'Ada Lowe' });
  await expect.element(row).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  // The server goes down only now, after the list has been loaded, so the check-in meets a page
  // that already shows Ada.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Check In Ada Lowe').click();
  await expect.element(row).toHaveTextContent('Checked In');
  // The device's old copy of the list must not take it back.
  await expect.element(page.getByText(/No connection: this is the copy/).first()).toBeVisible();
  await expect.element(row).toHaveTextContent('Not sent yet');
  await expect.element(row).toHaveTextContent('Checked In');
  // The screen says 'Checked In' while the server still has the old status: until it is sent, the
  // change exists only on the device.
  expect((await held('ada'))?.status).toBe('scheduled');

  await world.heal();
  // Sends what is waiting now, so the test need not wait for the page to try again by itself. The
  // record is then asked for repeatedly until it has changed.
  await apiClient.syncPending({ force: true });
  await vi.waitFor(async () => expect((await held('ada'))?.status).toBe('checked_in'));
});

test('a list that cannot be loaded says so and is no empty day; who comes second sees what a colleague did', async () => {
  // Whatever is overdue would be marked as missed meanwhile, and the list then loads anew.
  await othersHaveBeen();
  // Only the path of the list fails; the rest of the server goes on answering.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/appointments/all/list' });
  await open();
  await expect.element(page.getByText('Could not load appointments')).toBeVisible();
  // A failed load must not look like a day without bookings, so the text for an empty list may not
  // stand beside the error.
  expect(page.getByText(/^No appointments/).elements()).toEqual([]);
  await world.heal();
  // More than one part of the page may offer to try again, so the first button is taken.
  await button('Try again').first().click();
  await show('Queue');
  const row = page.getByRole('list', { name: 'Queue' }).getByRole('listitem').filter({ hasText: 'Ada Lowe' });
  await expect.element(row).toHaveTextContent('Scheduled');
  expect(await seriousFindings()).toEqual([]);

  // A colleague's change, written straight into the server's records. The page still shows
  // 'Scheduled' and therefore offers 'No Show', which the server then refuses. Afterwards the row
  // must show the colleague's 'In Progress', neither the old status nor the refused one. Only the
  // status is given here; the test counts on the other fields of the record staying.
  await world.put('ehr', 'appointments', [{ _id: 'ada', status: 'in_progress' }]);
  await row.getByRole('button', { name: 'No Show: Ada Lowe' }).click();
  await button('Mark as no-show').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Ada Lowe. Could not mark as no-show: /);
  await expect.element(row).toHaveTextContent('In Progress');
});

test('marking who did not come moves no row of those who did, neither in the list nor under the pointer', async () => {
  await othersHaveBeen();
  // Goes back by one calendar day before setting the hour, so the result is right on the first of
  // a month too.
  const yesterday = (hour: number) => {
    const day = new Date();
    day.setDate(day.getDate() - 1);
    return new Date(day.setHours(hour, 0, 0, 0)).toISOString();
  };
  const booking = (patientName: string, status: string, hour: number) => {
    const at = yesterday(hour);
    return { _id: patientName, patientName, status, scheduledDate: at, startTime: at, createdAt: at };
  };
  // Ben was due yesterday at one and never came, so he is overdue at whatever hour this runs. Cleo
  // was due an hour after him and has checked in.
  const both = [booking('Ben Missed', 'scheduled', 1), booking('Cleo Here', 'checked_in', 2)];
  await world.put('ehr', 'appointments', both);
  // Slows the request that marks Ben as missed, which leaves time to look at the rows before the
  // mark arrives.
  await world.fail({ server: 'ehr', mode: 'slow', path: '/no-show' });
  await open();
  await show('Day');
  await button('Previous day').click();
  // Reads the rows that are there at this moment and does not wait for them. That is why the first
  // use is polled while the list loads; the later ones follow a step that has already waited for a
  // row.
  const names = (role: 'row' | 'listitem') =>
    page
      .getByRole(role)
      .filter({ hasText: /Ben Missed|Cleo Here/ })
      .elements()
      .map(({ textContent }) => /Ben|Cleo/.exec(textContent)?.[0]);
  await expect.poll(() => names('row')).toEqual(['Cleo', 'Ben']);

  await show('Queue');
  const queue = page.getByRole('list', { name: 'Queue' }).getByRole('listitem');
  // The pointer rests on Cleo's row while Ben's status changes. As a missed booking he would
  // belong behind her in the queue, but then her row would move away under the pointer and a click
  // would hit somebody else. The order must therefore be the same before and after.
  await queue.filter({ hasText: 'Cleo Here' }).hover();
  expect(names('listitem')).toEqual(['Ben', 'Cleo']);
  await world.heal();
  await expect.element(queue.filter({ hasText: 'Ben Missed' })).not.toHaveTextContent('Scheduled');
  expect(names('listitem')).toEqual(['Ben', 'Cleo']);
});

test('the desk sends nobody home unasked whose last reading was dangerous', async () => {
  // Whoever is in the hospital at present is passed over, and so are the dead, so that the warning
  // comes from the reading alone. The records must hold at least one other patient, or taking the
  // fields apart below fails.
  const inHospital = (await world.records('ehr', 'encounters')).filter(({ status }) => status === 'active');
  const { _id: patientId, fullName } = (await world.records('ehr', 'patients')).find(
    ({ _id, isDeceased }) => !isDeceased && !inHospital.some(each => each.patientId === _id),
  )!;
  const low = { kind: 'oxygen-saturation', value: 82, saturation: 82, unit: '%' };
  const recordedAt = new Date().toISOString();
  // The reading belongs to the patient and not to the appointment, so Ada's booking is given that
  // patient's id and name next.
  await world.put('ehr', 'patient-vitals', [{ ...low, _id: 'low', patientId, recordedAt }]);
  await world.put('ehr', 'appointments', [
    { _id: 'ada', patientId, patientName: fullName, status: 'in_progress' },
  ]);
  await open();
  await show('Day');
  await page.getByRole('searchbox').fill(String(fullName));
  // On some days the same person is booked a second time.
  await page.getByRole('row').filter({ hasText: 'Dr. Moi' }).click();
  await page.getByRole('button', { name: 'Complete', exact: true }).click();
  await expect.element(page.getByRole('dialog').getByText(/SpO₂ 82 %/)).toBeVisible();
  // Answering the warning does not finish the appointment by itself: right after the click the
  // record still says 'in_progress'.
  await button('Go on with it').click();
  expect((await held('ada'))?.status).toBe('in_progress');
});

test('a man who gets a bed in the women’s ward does so with a word about it', async () => {
  const inHospital = (await world.records('ehr', 'encounters')).filter(({ status }) => status === 'active');
  // The patient must be recorded as male for the note about the ward to appear; as in the test
  // before, nobody dead or already in the hospital is taken.
  const { _id: patientId, fullName } = (await world.records('ehr', 'patients')).find(
    ({ _id, gender, isDeceased }) =>
      gender === 'male' && !isDeceased && !inHospital.some(each => each.patientId === _id),
  )!;
  await world.put('ehr', 'appointments', [{ _id: 'ada', patientId, patientName: fullName }]);
  await open();
  await show('Day');
  await page.getByRole('searchbox').fill(String(fullName));
  // On some days the same person is booked a second time.
  await page.getByRole('row').filter({ hasText: 'Dr. Moi' }).click();
  await button('Assign Bed').click();
  await page.getByRole('combobox', { name: 'Ward' }).click();
  await page.getByRole('option', { name: /^Women/ }).click();
  await expect.element(page.getByRole('status').filter({ hasText: 'recorded as male' })).toBeVisible();

  // Beds that are not free are disabled buttons, so the first enabled one is the first that can be
  // given.
  await page.getByRole('group', { name: 'Beds' }).getByRole('button', { disabled: false }).first().click();
  // This is the panel's own button now; it bears the same name as the one that opened the panel.
  await button('Assign Bed').click();
  await expect.element(page.getByText(/has bed .* in Women/)).toBeVisible();
  // The message on the page has been waited for, so a single look at the record is enough. It has
  // to carry the ward's name as well, because the row shows the bed from the appointment.
  expect(await held('ada')).toMatchObject({ assignedBed: { wardName: expect.stringMatching(/^Women/) } });
  await expect.element(page.getByRole('row').filter({ hasText: 'Dr. Moi' })).toHaveTextContent(/Bed W/);
});

test('an appointment whose doctor has left gets another one', async () => {
  // Name and both ids are emptied; a name left behind would still count as a doctor.
  await world.put('ehr', 'appointments', [{ _id: 'ada', doctorName: '', providerId: '', doctorId: '' }]);
  const doctor = (await world.records('ehr', 'staff')).find(each => each.role === 'Doctor')!;
  await open();
  await show('Day');
  await page.getByRole('searchbox').fill('Ada Lowe');
  await page.getByRole('row').filter({ hasText: 'Ada Lowe' }).click();
  await button('Assign doctor').click();
  await page.getByPlaceholder('Search staff by name').fill(String(doctor.name));
  await page.getByRole('option', { name: String(doctor.name) }).click();
  // The button that opened the choice has the same name, so the last one on the page is taken to
  // confirm it.
  await button('Assign doctor').last().click();
  // The appointment refers to the doctor by `userId`, not by the `_id` of the staff record.
  await vi.waitFor(async () => expect((await held('ada'))?.providerId).toBe(doctor.userId));
});

test('a booking that the server refused says why, stands in nobody’s queue, and can be cleared away', async () => {
  const now = new Date().toISOString();
  // A booking made on this device that the server turned down: it has a local id, the mark of a
  // failed sending, and the reason in `_syncError`, which the dialog must show.
  const refused = {
    _id: 'local_1',
    id: 'local_1',
    _isLocal: true,
    _syncFailed: true,
    _syncError: 'On leave',
  };
  // It goes into the device's own copy before the page opens, because the server has no record of
  // it.
  localCache.saveCollection('appointments', [
    { ...refused, patientName: 'Ben Vele', status: 'scheduled', scheduledDate: now, startTime: now },
  ]);
  await open();
  await show('Queue');
  const row = page.getByRole('listitem').filter({ hasText: 'Ben Vele' });
  // A dash stands where the place in the queue would be: a booking that does not exist for the
  // server must not push anybody back.
  await expect.element(row).toHaveTextContent(/^—Ben Vele.*Not booked$/);
  await row.getByRole('button').click();
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('On leave');
  await expect.element(button('Book again')).toBeVisible();
  await button('Delete').click();
  await button('Yes, Delete').click();
  await expect.element(row).not.toBeInTheDocument();
  // It has to leave the device's copy as well; gone from the screen alone, it would return when
  // the page is next opened.
  expect(localCache.getCollection('appointments').map(each => each._id)).not.toContain('local_1');
});

test('a page that is gone gives way to the last one', async () => {
  const onChange = vi.fn();
  const top = { current: null };
  // 40 rows at 20 a page make two pages, so page 3 does not exist and the pager asks for page 2.
  // It must ask exactly once: a repeated call would make the parent load again each time.
  await render(
    <VeltoProvider>
      <AppointmentListPagination page={3} size={20} total={40} onChange={onChange} top={top} />
    </VeltoProvider>,
  );
  expect(onChange).toHaveBeenCalledExactlyOnceWith({ page: 2, size: 20 });
});

test('whoever looks at today does so after midnight too; another day stays', async () => {
  // Ten seconds before midnight on 5 March (months count from 0). Only the date and intervals are
  // faked; other timers stay real, so that rendering can go on.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 23, 59, 50), toFake: ['Date', 'setInterval'] });
  const { result, act } = await renderHook(useCalendar);
  // A second calendar with a day of its own: one looks at today, the other at a day somebody
  // picked.
  const other = await renderHook(useCalendar);
  await other.act(() => other.result.current.setDay('2026-03-04'));
  expect(result.current.day).toBe('2026-03-05');
  // 31 seconds lead to 00:00:21 of the next day and give the interval time to notice it. The
  // calendar on today moves along to the 6th, the picked 4th stays.
  await act(() => void vi.advanceTimersByTime(31_000));
  expect([result.current.day, other.result.current.day]).toEqual(['2026-03-06', '2026-03-04']);
});

test('a caller becomes a patient; a deleted appointment leaves the schedule', async () => {
  // Alone in her hour: of a crowded one the schedule shows only the queue.
  const caller = (await world.records('ehr', 'appointments')).find(
    row => row.patientName === 'Naomi Wartovo',
  );
  // A doctor nobody else is booked with gives her a column of her own, so her card can be clicked.
  const lua = { providerId: 'lua', doctorId: 'lua', doctorName: 'Dr. Lua' };
  await world.put('ehr', 'appointments', [{ _id: String(caller?._id), ...lua }]);
  await open();
  await show('Grid');
  await button(/Naomi Wartovo/).click();
  expect(await seriousFindings()).toEqual([]);
  // The desk may have booked her as somebody new who has been here before.
  const known = { firstName: 'Naomi', lastName: 'Wartovo', gender: 'female', dateOfBirth: '1988-07-19' };
  // A patient of the same name is already known, so 'Create Patient' first asks whether it is the
  // same person.
  await world.put('ehr', 'patients', [{ ...known, _id: 'naomi', fullName: 'Naomi Wartovo', isActive: true }]);
  await button('Create Patient').click();
  const question = page.getByRole('dialog', { name: 'Is this the same person?' });
  // Going back must leave the booking as it was, still provisional; only the second round answers
  // that she is somebody new.
  await question.getByRole('button', { name: 'Go back' }).click();
  expect(await held(String(caller?._id))).toMatchObject({ isProvisional: true });
  await button('Create Patient').click();
  await question.getByRole('button', { name: 'Create patient' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // Read anew, because `caller` still holds the record from before the patient was created.
  const [naomi] = (await world.records('ehr', 'appointments')).filter(
    row => row.patientName === 'Naomi Wartovo',
  );
  expect(naomi).toMatchObject({ isProvisional: false, patientId: expect.stringMatching(/.+/) });

  // Deletion is checked twice: the card leaves the grid, and the server no longer has the record.
  await button(/Ada Lowe/).click();
  await button('Delete').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Yes, Delete' }).click();
  await expect.element(button(/Ada Lowe/)).not.toBeInTheDocument();
  expect(await held('ada')).toBeUndefined();
});
