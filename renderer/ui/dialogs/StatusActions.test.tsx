import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SteadyList } from '../table/SteadyList';
import { VeltoProvider } from '../theme/VeltoProvider';
import { StatusActions } from './StatusActions';
import { type StatusAction, statusActionOf } from './statusActions';

interface Booking {
  id: string;
  patient: string;
}

const booking: Booking = { id: 'b1', patient: 'Mary Kila' };
const bookingAction = statusActionOf<Booking>();
const button = (name: string) => page.getByRole('button', { name, exact: true });

const show = (...actions: StatusAction<Booking>[]) =>
  render(
    <VeltoProvider>
      <StatusActions of={booking} actions={actions} about="Mary Kila · appendectomy" />
    </VeltoProvider>,
  );

test('what nothing undoes names the person, and one Enter too many changes nothing', async () => {
  const send = vi.fn(async () => {});
  await show(
    bookingAction({
      label: 'Abort',
      tone: 'critical',
      warn: ({ patient }) => `The operation on ${patient} ends.`,
      send,
    }),
  );
  button('Abort').element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('The operation on Mary Kila ends.')).toBeVisible();
  await expect.element(page.getByText('Mary Kila · appendectomy')).toBeVisible();
  await expect.element(button('Go back')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(send).not.toHaveBeenCalled();
  await button('Abort').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Abort' }).click();
  await expect.poll(() => send.mock.calls).toEqual([[booking, {}]]);
});

test('a refused step keeps what was typed, and is sent again as it stands', async () => {
  const send = vi
    .fn()
    .mockRejectedValueOnce(new Error('The theatre is closed that day.'))
    .mockResolvedValue({});
  await show(
    bookingAction({
      label: 'Postpone',
      warn: false,
      ask: { why: { kind: 'reason', min: 5 }, weeks: { kind: 'number', label: 'Weeks', max: 8 } },
      send: (record, { why, weeks }) => send(record.id, why, weeks),
      done: 'Booking postponed',
    }),
  );
  await button('Postpone').click();
  const dialog = page.getByRole('dialog');
  await page.getByLabelText('Reason').fill('Flu');
  await page.getByLabelText('Weeks').fill('3');
  await dialog.getByRole('button', { name: 'Postpone' }).click();
  await expect.element(page.getByText('Please write at least 5 characters.')).toBeVisible();
  expect(send).not.toHaveBeenCalled();
  await page.getByLabelText('Reason').fill('Flu and fever');
  await dialog.getByRole('button', { name: 'Postpone' }).click();
  await expect.element(page.getByText('The theatre is closed that day.')).toBeVisible();
  await dialog.getByRole('button', { name: 'Postpone' }).click();
  await expect.element(page.getByText('Booking postponed')).toBeVisible();
  expect(send.mock.calls).toEqual([
    ['b1', 'Flu and fever', 3],
    ['b1', 'Flu and fever', 3],
  ]);
});

test('a step that asks nothing runs at once, and says why it could not', async () => {
  await show(
    bookingAction({
      label: 'Start',
      warn: false,
      send: () => Promise.reject(new Error('No theatre is free.')),
    }),
  );
  await button('Start').click();
  await expect.element(page.getByText('No theatre is free.')).toBeVisible();
  await expect.element(button('Start')).toBeEnabled();
});

test('an open dialog follows what others decide meanwhile', async () => {
  const send = vi.fn(async () => {});
  const accept = bookingAction({
    label: 'Accept',
    warn: false,
    show: () => 'The theatre is kept.',
    blocked: ({ patient }) => (patient ? undefined : 'This booking was cancelled.'),
    send,
  });
  const screen = (of: Booking) => (
    <VeltoProvider>
      <StatusActions of={of} actions={[accept]} about="Mary Kila" />
    </VeltoProvider>
  );
  const { rerender } = await render(screen(booking));
  await button('Accept').click();
  const submit = page.getByRole('dialog').getByRole('button', { name: 'Accept' });
  await expect.element(submit).toBeEnabled();
  await rerender(screen({ ...booking, patient: '' }));
  await expect.element(page.getByText('This booking was cancelled.')).toBeVisible();
  await expect.element(submit).toBeDisabled();
});

test('the second press of a double click does not take the step that follows', async () => {
  const start = vi.fn(async () => {});
  const actions = (label: string, send: () => Promise<void>) => (
    <VeltoProvider>
      <StatusActions of={booking} actions={[bookingAction({ label, warn: false, send })]} about="Mary Kila" />
    </VeltoProvider>
  );
  const { rerender } = await render(actions('Check in', async () => {}));
  await rerender(actions('Start', start));
  (button('Start').element() as HTMLElement).click();
  expect(start).not.toHaveBeenCalled();
  await button('Start').click();
  await expect.poll(() => start.mock.calls).toHaveLength(1);
});

test('the second press of a double click does not reach the record that has moved up', async () => {
  const accepted: string[] = [];
  const accept = bookingAction({
    label: 'Accept',
    warn: false,
    send: async ({ id }) => {
      accepted.push(id);
    },
  });
  const list = (...ids: string[]) => (
    <VeltoProvider>
      <SteadyList aria-label="Bookings">
        {ids.map(id => (
          <li key={id}>
            <StatusActions of={{ ...booking, id }} actions={[accept]} about={id} />
          </li>
        ))}
      </SteadyList>
      <p style={{ marginTop: 200 }}>Below</p>
    </VeltoProvider>
  );
  const { rerender } = await render(list('b1', 'b2'));
  // Under the pointer no row would move.
  await page.getByText('Below').hover();
  await rerender(list('b2'));
  (button('Accept').element() as HTMLElement).click();
  expect(accepted).toEqual([]);
  await button('Accept').click();
  await expect.poll(() => accepted).toEqual(['b2']);
});
