/*
 * Drives the measuring hook and its fields together in a form for two people, with a fake `send`
 * in place of the server. The tests follow values from typing through the limits to one write per
 * person, then check what is cleared, kept, sent again or announced when one write fails or waits
 * on the device.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { MeasureField } from '#core/clinical/measureRules';
import { noteQueuedWrite } from '#core/offline/queuedWrites';
import { ActionError } from '../data/ActionError';
import { VeltoProvider } from '../theme/VeltoProvider';
import { MeasureFields } from './MeasureFields';
import { useMeasures } from './useMeasures';

/**
 * A value outside `hard` stops the save, while one outside `typical` just brings a hint.
 */
const fields: MeasureField[] = [
  { key: 'heartRate', label: 'Heart rate', unit: 'bpm', typical: [60, 100], hard: [10, 300] },
  { key: 'spo2', label: 'SpO₂', unit: '%', typical: [94, 100], hard: [20, 100] },
];
const people = [
  { id: 'a', name: 'Ada' },
  { id: 'b', name: 'Ben' },
];

function Round({ send }: { send: (id: string, reading: object) => Promise<unknown> }) {
  const measures = useMeasures({
    fields,
    people,
    // An empty string means not critical. A missing value becomes NaN, which is not below 80
    // either.
    criticalOf: ({ name }, { spo2 }) => ({ name, critical: Number(spo2) < 80 ? `SpO₂ ${spo2} %` : '' }),
    writes: ({ id }, values, recordedAt) => [
      { keys: Object.keys(values), send: () => send(id, { ...values, recordedAt }) },
    ],
  });
  return (
    <form
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        measures.submit();
      }}
    >
      <ActionError of={measures} />
      {people.map(person => (
        <MeasureFields key={person.id} {...measures.of(person)} person={person.name} />
      ))}
      <output>{measures.status}</output>
      <button type="submit">Save</button>
    </form>
  );
}

test('one press saves several people; what failed stays, with its time, and only that is sent again', async () => {
  // The running call is already counted: Ben's first try is call 2 and fails, his second is call 3
  // and passes.
  const send = vi.fn((id: string, _reading: object) =>
    id === 'b' && send.mock.calls.length < 3 ? Promise.reject(new Error('Bed is closed')) : Promise.resolve(),
  );
  await render(
    <VeltoProvider>
      <Round send={send} />
    </VeltoProvider>,
  );
  const field = (name: string) => page.getByLabelText(name, { exact: true });
  await expect.element(page.getByText('Enter at least one value')).toBeVisible();

  // One above the hard limit of 300, so Enter must send nothing.
  await field('Heart rate, Ada').fill('301');
  await expect.element(page.getByText('Must be 10–300')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  expect(send).not.toHaveBeenCalled();

  // The leading zeros must be gone when it is sent, as the number 72.
  await field('Heart rate, Ada').fill('0072');
  // Below the typical 94 but inside the hard 20 to 100: it warns and is still sent.
  await field('SpO₂, Ben').fill('88');
  await expect.element(page.getByText('Outside typical 94–100')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('1 of 2 saved');
  await expect.element(field('Heart rate, Ada')).toHaveValue('');
  await expect.element(field('SpO₂, Ben')).toHaveValue('88');

  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(field('SpO₂, Ben')).toHaveValue('');
  expect(send.mock.calls.map(([id]) => id)).toEqual(['a', 'b', 'b']);
  expect(send.mock.calls[0]![1]).toMatchObject({ heartRate: 72 });
  // Equal as a whole, `recordedAt` included: the retry keeps the time of the first attempt.
  expect(send.mock.calls[2]![1]).toEqual(send.mock.calls[1]![1]);
});

test('a critical value that waits on this device is told at once, also where that of another person failed', async () => {
  const send = async (id: string) => {
    if (id === 'b') throw new Error('Bed is closed');
    // Marks the write as queued before `send` resolves, so Ada's value counts as waiting on the
    // device and not as failed.
    noteQueuedWrite();
  };
  await render(
    <VeltoProvider>
      <Round send={send} />
    </VeltoProvider>,
  );
  await page.getByLabelText('SpO₂, Ada').fill('71');
  await page.getByLabelText('SpO₂, Ben').fill('72');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByText(/^SpO₂ 71 % of Ada is critical/)).toBeVisible();
  // 72 is below 80 too, but Ben's write failed. This query does not wait, so it has to come after
  // Ada's message has appeared.
  expect(page.getByText(/of Ben is critical/).query()).toBeNull();
});
