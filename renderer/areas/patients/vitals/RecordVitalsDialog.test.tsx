/*
 * Drives the vitals dialog by keyboard and mouse in a browser, against a test server and the app's
 * own offline queue. Before each test a nurse is signed in and the dialog is opened for one
 * patient with an active visit. The tests compare what the tabs and alerts say with what the
 * server has stored. Among them are half failed saves, numbers that can be read in two ways,
 * readings taken back, a change of patient and a lost connection.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { db } from '#core/offline/database';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import { sessionStore } from '#core/session/sessionStore';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { watchRefusedVitals } from '../shared/refusedVitals';
import { AddVitalsModal } from '../shared/vitals/AddVitalsModal';

let world: TestWorld;
/**
 * Shared by all the tests, so beforeEach clears their calls. Otherwise a call from an earlier test
 * would satisfy a later wait.
 */
const onSaved = vi.fn();
const onClose = vi.fn();

/**
 * A function and not a constant, so that a test can render the same dialog again for another
 * patient.
 */
const dialogOf = (patient: { _id: string; name: string }) => (
  <VeltoProvider>
    <AddVitalsModal patient={patient} type="bp" onSaved={onSaved} onClose={onClose} />
  </VeltoProvider>
);
let screen: Awaited<ReturnType<typeof render>>;

beforeEach(async () => {
  // Emptied before the sign-in, which would otherwise start from what the last test left behind.
  localStorage.clear();
  onSaved.mockClear();
  onClose.mockClear();
  sessionStore.setSessionScope('admin');
  // The world and its settings have to stand before the login, which goes to that server.
  world = await openWorld();
  applySettings(world.settings);
  const { user, facilityId } = await sessionStore
    .loginWithPassword({ emailOrUsername: 'nurse', password: 'Hospital1!' })
    .then(() => world.signIn('nurse'));
  const here = { facilityId, currentFacilityIds: [facilityId], isActive: true };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', ...here }]);
  // The visit belongs to p1. The patient p2, used further down, has no record of any kind.
  await world.put('ehr', 'encounters', [
    { _id: 'v1', patientId: 'p1', status: 'active', doctorId: user.id, facilityId },
  ]);
  screen = await render(dialogOf({ _id: 'p1', name: 'Ada Low' }));
});
afterEach(() => world.close());

const tab = (name: string) => page.getByRole('tab', { name });
/**
 * A locator looks the button up each time it is used, so one constant serves every render.
 */
const save = page.getByRole('button', { name: 'Save vitals' });
/**
 * Sorted pairs of kind and value, so the order in which the readings arrived does not matter.
 */
const stored = async () =>
  (await world.records('ehr', 'patient-vitals')).map(({ kind, value }) => [kind, value]).sort();

test('what the server took is not sent again after a failure', async () => {
  // The focus waits on the first pressure: the numbers can simply be typed.
  await expect.element(page.getByRole('button', { name: /^Systolic: not entered/ })).toHaveFocus();
  // The first digit opens the field and Enter moves on, so both pressures are entered without a
  // click, and the second Enter leads to the next tab.
  await userEvent.keyboard('128{Enter}80{Enter}');
  await expect.element(tab('Blood pressure')).toHaveTextContent('128/80');
  await expect.element(tab('Blood pressure')).toHaveAttribute('aria-selected', 'false');
  // So it does after choosing another vital.
  await tab('SpO₂').click();
  // Typed and then deleted again: this shows that the keys reach the field, and leaves SpO₂ empty.
  // It must not turn up among the stored readings.
  await userEvent.keyboard('9');
  await tab('SpO₂').click();
  await userEvent.keyboard('{Backspace}');
  await tab('Heart rate').click();
  await page.getByRole('textbox', { name: 'Heart Rate (bpm)' }).fill('72');
  // Enter confirms a value; saving a part of the set by it would lose the rest.
  await userEvent.keyboard('{Enter}');
  await expect.element(tab('Heart rate')).toHaveAttribute('aria-selected', 'false');
  await expect.element(tab('Blood pressure')).toHaveTextContent('128/80');
  expect(await seriousFindings()).toEqual([]);

  // One request fails, the one for the heart rate. The blood pressure of the same save gets
  // through.
  await world.fail({ mode: 'status', status: 500, path: '/heart-rate', times: 1 });
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to save vitals: ');
  await expect.element(tab('Blood pressure')).toHaveTextContent('Saved');
  await expect.element(tab('Heart rate')).toHaveTextContent('72');
  // The dialog has to stay open, since the heart rate is still to be saved.
  expect(onClose).not.toHaveBeenCalled();

  await save.click();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // A single blood pressure, although Save was pressed twice.
  expect(await stored()).toEqual([
    ['blood-pressure', '128/80'],
    ['heart-rate', 72],
  ]);
  // Each reading is reported once, when it is stored. The second save does not report the pressure
  // again.
  expect(onSaved.mock.calls.map(([reading]) => [reading.type, reading.patientId])).toEqual([
    ['bp', 'p1'],
    ['heartRate', 'p1'],
  ]);
});

test('a temperature beyond the scale is kept as typed, an impossible one is refused, and Escape keeps the old one', async () => {
  await tab('Temperature').click();
  // Chooses the tab anew each time, because Enter may have led to another one, then empties the
  // field so that the keys do not add to the old value.
  const type = async (keys: string) => {
    await tab('Temperature').click();
    await page.getByTitle('Click to edit').click();
    await page.getByRole('textbox', { name: 'Temperature', exact: true }).fill('');
    await userEvent.keyboard(keys);
  };
  await type('345{Enter}');
  // The value stays as typed with the possible range beside it. It is not pulled down to 46.
  await expect.element(page.getByText('From 20 to 46')).toBeVisible();
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('between 20 and 46 °C');
  // Read in two ways, it waits for a word and is not saved.
  await type('37,250{Enter}');
  // The comma may part thousands or decimals, so the field asks instead of choosing one.
  await expect.element(page.getByText('37250 or 37.25?')).toBeVisible();
  // Going to another tab must not drop the open question, or the unread number would be lost
  // without a word.
  await tab('SpO₂').click();
  await expect.element(page.getByText('37250 or 37.25?')).toBeVisible();
  await page.getByRole('textbox', { name: 'Temperature', exact: true }).fill('');
  // With one digit after it the comma can only be a decimal one, so 34,2 is taken as 34.2.
  await userEvent.keyboard('34,2{Enter}');
  await expect.element(tab('Temperature')).toHaveTextContent('34.2°');
  await type('34{Enter}');
  // Escape drops the 38 that was being typed, and the 34 confirmed before it stands.
  await type('38{Escape}');
  await expect.element(tab('Temperature')).toHaveTextContent('34°');
  // The ruler ends above it; a step further down must not raise it.
  (page.getByRole('slider', { name: 'Temperature' }).element() as HTMLElement).focus();
  // Had the ruler pulled 34 up to its own lowest mark, the value in Fahrenheit below would be
  // higher.
  await userEvent.keyboard('{ArrowLeft}');
  await page.getByRole('button', { name: 'Celsius (°C)' }).click();
  await page.getByText('Fahrenheit (°F)').click();
  // The entered value is converted with the unit: 34 × 1.8 + 32 is 93.2.
  await expect.element(tab('Temperature')).toHaveTextContent('93.2°');
  await save.click();
  // Stored in the unit that was chosen last, not turned back into Celsius.
  await vi.waitFor(async () => expect(await stored()).toEqual([['temperature', 93.2]]));
});

test('a systolic pressure alone is asked about before it is saved', async () => {
  await userEvent.keyboard('84{Enter}');
  await save.click();
  // This answer leads back to the form, so nothing may be stored yet.
  await page.getByRole('button', { name: 'Enter the diastolic' }).click();
  expect(await stored()).toEqual([]);
  // The question comes again, as the diastolic is still missing. Only the other answer saves the
  // systolic alone.
  await save.click();
  await page.getByRole('button', { name: 'Save 84 alone' }).click();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(await stored()).toHaveLength(1);
});

test('weight and height are entered from here too, and Escape leads back to the vitals', async () => {
  await page.getByRole('button', { name: 'Weight & height' }).click();
  await expect.element(page.getByLabelText('Weight', { exact: true })).toHaveFocus();
  // Escape closes the inner dialog alone. The vitals dialog under it has to remain.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByLabelText('Weight', { exact: true })).not.toBeInTheDocument();
  await expect.element(save).toBeVisible();
});

test('what was recorded for the wrong patient is taken back, and can still be read as that', async () => {
  await tab('SpO₂').click();
  await page.getByRole('textbox', { name: 'Oxygen Saturation (%)' }).fill('98');
  await save.click();
  // The close handler is a mock that removes nothing, so the dialog is still there for the next
  // click.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  await page.getByRole('button', { name: 'Take back a reading' }).click();
  await page.getByRole('button', { name: 'Take back', exact: true }).click();
  // Both the list and the question have a button named "Take back". Searching inside the question
  // picks the right one.
  const question = page.getByRole('dialog', { name: /^Take back Oxygen saturation 98/ });
  await question.getByLabelText('What was wrong').fill('Of the next bed');
  await question.getByRole('button', { name: 'Take back', exact: true }).click();
  await expect.element(page.getByText(/taken back .+: Of the next bed$/)).toBeVisible();
  // The reading is gone from the stored vitals, while the dialog still shows it with the reason.
  expect(await stored()).toEqual([]);
});

test('what was typed for one patient does not stand in the form of the next', async () => {
  await tab('Heart rate').click();
  await page.getByRole('textbox', { name: 'Heart Rate (bpm)' }).fill('72');
  await expect.element(tab('Heart rate')).toHaveTextContent('72');
  // The dialog is rendered again in place and not mounted by the test anew, so it has to drop the
  // typed values itself when the patient changes.
  await screen.rerender(dialogOf({ _id: 'p2', name: 'Ben Low' }));
  await expect.element(page.getByText('Ben Low').first()).toBeVisible();
  await expect.element(tab('Heart rate')).not.toHaveTextContent('72');
});

test('a critical value that nobody else can hear of yet says whom to tell', async () => {
  await tab('SpO₂').click();
  await page.getByRole('textbox', { name: 'Oxygen Saturation (%)' }).fill('78');
  // With the line cut the reading cannot reach the server, so no one else can be warned by it.
  await world.fail({ mode: 'cut' });
  await save.click();
  const told = page.getByText(/SpO₂ 78 of Ada Low is critical.* Tell the doctor yourself/);
  await expect.element(told).toBeVisible();
  // Refused for want of a visit, it is recorded anew while the line is dead again.
  await world.failOnly({ mode: 'status', status: 404, path: 'patient-vitals' });
  // Forced, so that the queue is worked through now.
  const sendAll = () => processSyncQueue({ force: true });
  // Repeats the sending until the 404 has moved the reading from the queue to the refused writes.
  await expect.poll(() => sendAll().then(() => getRefusedWrites().length)).toBe(1);
  // Cut again before the watcher starts, so that the reading recorded anew has to wait in the
  // queue as well.
  await world.failOnly({ mode: 'cut' });
  watchRefusedVitals();
  await expect.poll(() => getRefusedWrites().length).toBe(0);
  // The reading has left the refused writes and waits in the queue: it moved and was not lost.
  expect(await db.syncQueue.count()).toBe(1);
  // The server still does not have the value, so the warning has to stay.
  await expect.element(told).toBeVisible();
  await world.heal();
  // Once the line is back the queue empties, and with that the warning may go.
  await expect.poll(() => sendAll().then(() => db.syncQueue.count())).toBe(0);
  await expect.element(told).not.toBeInTheDocument();
});
