/*
 * Runs the medicine round in a browser against simulated servers and checks what the nurse sees
 * when the line fails, beds change or doses are ordered and recorded. The tests share one world,
 * which holds the servers' records and can make them fail, and the nurse who works in it; both are
 * renewed before each test. What is changed in the world before the round is drawn is met by its
 * first load, while a later change to the records is followed by an emitted data change, so that
 * the open screen asks again. Expectations poll, since answers arrive at their own pace.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { loadActiveShift } from '../services/activeShift';
import { formerShift, getCurrentShift } from '../services/shifts';
import { NurseDashboard } from '../shift/NurseDashboard';
import { MedicineRound } from './MedicineRound';
import { stopsOf } from './round';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startWork('nurse'));
});

/**
 * Draws the round with the servers as they are at that moment, so a failure set before this call
 * meets even the first load.
 */
const open = () =>
  render(
    <VeltoProvider>
      <MedicineRound user={user} onAll={vi.fn()} />
    </VeltoProvider>,
  );

test('a round that is under way stays in sight while the server fails, and says of when it is', async () => {
  const screen = await open();
  const round = screen.getByRole('navigation', { name: 'Medicine round' });
  const patients = () => round.getByRole('button').elements().length;
  // Waits until the list is filled: a count taken earlier could be zero, and the comparison at the
  // end would then prove nothing.
  await expect.poll(patients).toBeGreaterThan(3);
  const before = patients();
  // Only paths with /nurses/ fail, and only after the list has loaded. The event then makes the
  // round ask again, so old data and a new error stand together.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/nurses/' });
  emitDataChanged('beds', 'update');
  await expect.element(screen.getByText(/^Could not be refreshed\. Shown as of/)).toBeVisible();
  expect(patients()).toBe(before);
});

test('where nobody says who is hers now, she still finds the patients of her former shift', async () => {
  const former = formerShift(getCurrentShift());
  // Has to come before the failure: it asks for the same nurse and shift as the round does when it
  // falls back, and that answer must already lie on the device once the server is down.
  const { beds } = await loadActiveShift(user.id, former);
  const [first] = beds.filter(bed => bed.patientId);
  await world.fail({ server: 'ehr', mode: 'down' });
  const screen = await open();
  await expect.element(screen.getByText(/^Who is in your beds now could not be looked up/)).toBeVisible();
  const round = screen.getByRole('navigation', { name: 'Medicine round' });
  await expect.element(round.getByText(first!.patientName)).toBeVisible();
});

test('whoever has only seen her list takes the medicines along when the line is lost', async () => {
  await render(
    <VeltoProvider>
      <NurseDashboard user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  const { beds } = await loadActiveShift(user.id);
  const held = beds.filter(bed => bed.patientId).length;
  // Counts different paths, not requests: a patient whose medicines were asked for twice still
  // counts once. Failed answers don't count, since they leave nothing to take along.
  const answered = async (end: RegExp) => {
    const asked = (await world.requests('ehr')).filter(
      ({ path, status }) => end.test(path) && status === 200,
    );
    return new Set(asked.map(({ path }) => path)).size;
  };
  // Both the record of doses and the orders must have arrived for each occupied bed before the
  // line is cut, else the round would lack some of them for reasons of timing alone.
  await expect.poll(() => answered(/\/mar$/)).toBe(held);
  await expect.poll(() => answered(/orders\/patient\/[^/]+$/)).toBe(held);
  await world.fail({ server: 'ehr', mode: 'down' });
  const screen = await open();
  const round = screen.getByRole('navigation', { name: 'Medicine round' });
  // The hour of the test decides which of these texts a patient shows, so any of them will do.
  // What matters is that as many patients have one as there are occupied beds.
  const known = round.getByRole('button', {
    name: /to give|at the pharmacy|all recorded|done|nothing in this shift|next at/,
  });
  await expect.poll(() => known.elements().length).toBe(held);
});

test('who is open stays open when somebody discharges them, and it is said', async () => {
  const { beds } = await loadActiveShift(user.id);
  const [first] = stopsOf(beds);
  const screen = await open();
  const administered = screen.getByRole('heading', { name: first!.patient.name });
  await expect.element(administered).toBeVisible();
  // Looked up by patient before the bed is emptied, as afterwards no bed leads to them.
  const bed = (await world.records('ehr', 'beds')).find(each => each.patientId === first!.patient._id)!;
  await world.put('ehr', 'beds', [{ ...bed, patientId: null, patientName: null, status: 'available' }]);
  emitDataChanged('beds', 'update');
  // The round keeps the chosen patient and the last stop seen for them, so the heading stays
  // although the bed has left the list.
  await expect.element(screen.getByRole('alert')).toHaveTextContent(/is no longer in your beds/);
  await expect.element(administered).toBeVisible();
});

test('a patient whose dose the server has not confirmed is not done', async () => {
  // Whatever the hour, one dose of one medicine is due.
  const { beds } = await loadActiveShift(user.id);
  const { patientId, patientName } = beds.find(bed => bed.patientId)!;
  const orders = (await world.records('ehr', 'orders')).filter(
    order => order.patientId === patientId && order.kind === 'medication',
  );
  const due = { status: 'dispensed', isDispensed: true, doseTimes: [new Date().toISOString()] };
  // The other medicines get no dose times, so that the count on the stop is exactly 1.
  await world.put(
    'ehr',
    'orders',
    orders.map(({ _id }, place) => ({ _id, ...(place === 0 ? due : { doseTimes: [] }) })),
  );
  const screen = await open();
  const round = screen.getByRole('navigation', { name: 'Medicine round' });
  const stop = round.getByRole('button', { name: patientName });
  await expect.element(stop).toHaveTextContent('1 to give');
  await stop.click();
  await screen
    .getByRole('region', { name: 'To give now' })
    .getByRole('button', { name: /^Administer/ })
    .click();
  await screen.getByText('Missed', { exact: true }).click();
  await screen.getByRole('combobox', { name: 'Reason' }).click();
  await screen.getByRole('option', { name: 'Refused' }).click();
  // Fails only now, when the form is filled in: the round and the reasons load normally, and it is
  // the recording that meets the error.
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await screen.getByRole('button', { name: 'Record as missed' }).click();
  await expect.element(stop).toHaveTextContent('1 not confirmed');
});

test('a patient whose only medicine is a patch asks nobody before its day', async () => {
  const { beds } = await loadActiveShift(user.id);
  const { patientId, patientName } = beds.find(bed => bed.patientId)!;
  const [first, ...others] = (await world.records('ehr', 'orders')).filter(
    order => order.patientId === patientId && order.kind === 'medication',
  );
  // From home: nobody here knows when the last one was changed.
  const fromHome = { createdAt: '2020-01-01T00:00:00Z', startDate: '2020-01-01', duration: null };
  // None that somebody operated on today has had in theatre, too.
  const patch = {
    medicationName: 'buprenorphine',
    frequency: 'every 72 hours',
    status: 'dispensed',
    ...fromHome,
  };
  const ended = { status: 'discontinued', discontinuedAt: '2020-01-01T00:00:00Z' };
  // The patch copies the first order, which gives it the patient and the kind, under an identifier
  // of its own. The originals, the first among them, are then ended, so the patch is all that is
  // left.
  await world.put('ehr', 'orders', [
    { ...first!, ...patch, _id: 'patch' },
    ...[first!, ...others].map(({ _id }) => ({ _id, ...ended })),
  ]);
  const screen = await open();
  const stop = screen
    .getByRole('navigation', { name: 'Medicine round' })
    .getByRole('button', { name: patientName });
  await expect.element(stop).toHaveTextContent('times not planned');
  const given = { _id: 'given', medicationOrderId: 'patch', patientId, status: 'given' };
  // 24 hours ago: with a patch every 72 hours the next one is due in 48, beyond this shift.
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  await world.put('ehr', 'medication-administrations', [{ ...given, actualTime: yesterday }]);
  emitDataChanged('medication-administrations', 'create');
  await expect.element(stop).toHaveTextContent(/nothing in this shift|all recorded/);
});

test('a round begins with whoever waits for a dose at once, and opens them', async () => {
  const { beds } = await loadActiveShift(user.id);
  // The last of the list, so that standing first later on comes from the urgent dose and not from
  // the order of beds.
  const { patient } = stopsOf(beds).at(-1)!;
  const former = await open();
  // The list must have loaded before this round goes: it leaves behind the older answer that the
  // second round has to distrust.
  await expect.element(former.getByRole('navigation', { name: 'Medicine round' })).toBeVisible();
  await former.unmount();
  const now = new Date().toISOString();
  const stat = { kind: 'medication', status: 'pending', frequency: 'stat', priority: 'stat' };
  const times = { createdAt: now, prescribedAt: now, startDate: now };
  await world.put('ehr', 'orders', [
    { _id: 'now', medicationName: 'Glucose', patientId: patient._id, ...stat, ...times },
  ]);
  // Her list is of a minute ago by then.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  // Only the date is moved, by 60 seconds against the 3 that the round accepts as just now; real
  // timers keep the polling alive. The clock is set back even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const screen = await open();
  const first = screen.getByRole('navigation', { name: 'Medicine round' }).getByRole('button').first();
  await expect.element(first).toHaveTextContent('STAT');
  // Being first is not enough: the medicines shown beside the list must be this patient's, too.
  await expect.element(first).toHaveAttribute('aria-current', 'true');
});
