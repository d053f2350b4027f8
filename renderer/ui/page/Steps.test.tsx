/*
 * Walks through Steps as a user would: forward, by the list of steps, and to the end. The steps
 * keep no entries themselves, so the tests hold the values outside and pass in a problem for as
 * long as something is missing. Checked are where a refused move leads, when the submit is called,
 * and what is in sight after a move.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DateTimeInput } from '../inputs/DateTimeInput';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Steps } from './Steps';

const button = (name: string) => page.getByRole('button', { name });

test('the end leads back to what is missing, and sends only when nothing is', async () => {
  const send = vi.fn();
  // Both values live here, above Steps, so they survive when a step's content is taken away and
  // when free changes.
  function Referral({ free }: { free?: boolean }) {
    const [reason, setReason] = useState('');
    const [place, setPlace] = useState('');
    const field = (label: string, value: string, set: (text: string) => void) => (
      <TextInput label={label} value={value} onChange={event => set(event.currentTarget.value)} />
    );
    return (
      <VeltoProvider>
        <Steps
          free={free}
          submit="Send referral"
          onSubmit={() => send(reason, place)}
          steps={[
            {
              id: 'reason',
              label: 'Reason',
              content: field('Why', reason, setReason),
              problem: reason ? undefined : 'Please enter the reason for referral.',
            },
            {
              id: 'place',
              label: 'Destination',
              content: field('Where', place, setPlace),
              problem: place ? undefined : 'Choose where to.',
            },
          ]}
        />
      </VeltoProvider>
    );
  }
  const { rerender } = await render(<Referral />);
  // The problem is not shown until somebody tries to leave the step.
  await button('Next').click();
  await expect.element(page.getByText('Please enter the reason for referral.')).toBeVisible();
  await rerender(<Referral free />);
  // With free set, the step opens although the reason is still missing.
  await button('Destination').click();
  await page.getByLabelText('Where').fill('Lae');
  // The end asks all steps even so: the first with a problem is the reason, so it is opened and
  // send is not called.
  await button('Send referral').click();
  await expect.element(page.getByText('Please enter the reason for referral.')).toBeVisible();
  await page.getByLabelText('Why').fill('Fracture');
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  // Lae was typed before the way back, and is still there.
  await button('Next').click();
  await expect.element(page.getByLabelText('Where')).toHaveValue('Lae');
  expect(send).not.toHaveBeenCalled();
  await button('Send referral').click();
  expect(send).toHaveBeenCalledExactlyOnceWith('Fracture', 'Lae');
});

test('a time that was left half typed is seen before its step goes', async () => {
  await render(
    <VeltoProvider>
      <Steps
        submit="Send referral"
        onSubmit={() => {}}
        steps={[
          { id: 'way', label: 'Transfer', content: <DateTimeInput label="Left at" value="" /> },
          { id: 'end', label: 'Review', content: <p>All of it</p> },
        ]}
      />
    </VeltoProvider>,
  );
  // The value given stays empty, so the half typed text is known to the box alone. The step has no
  // problem of its own to stop the move.
  await page.getByRole('textbox', { name: 'Left at' }).fill('0504');
  await button('Next').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  // A second press must not get through either, as the box still holds what it refused.
  await button('Next').click();
  await expect.element(page.getByText('All of it')).not.toBeInTheDocument();
  await page.getByRole('textbox', { name: 'Left at' }).fill('');
  await button('Next').click();
  await expect.element(page.getByText('All of it')).toBeVisible();
});

test('what is missing, and the next step, are in sight when a long step is left from its foot', async () => {
  const long = <div style={{ height: 1500 }}>Long</div>;
  const shown = (problem?: string) => (
    <VeltoProvider>
      <div data-testid="scroller" style={{ height: 500, overflow: 'auto' }}>
        <Steps
          steps={[
            { id: 'reason', label: 'Reason', content: long, problem },
            { id: 'transfer', label: 'Transfer', content: <>Spoke to {long}</> },
          ]}
        />
      </div>
    </VeltoProvider>
  );
  const { rerender } = await render(shown('Please enter the reason.'));
  // More than there is to scroll, so it ends at the very foot.
  const toFoot = () => page.getByTestId('scroller').element().scrollTo({ top: 2000 });
  toFoot();
  // The step stays the same here, so the scroll up has to come from the refusal and not from a
  // change of step.
  await button('Next').click();
  await expect.element(page.getByRole('alert')).toBeInViewport();
  await rerender(shown());
  toFoot();
  await button('Next').click();
  await expect.element(page.getByText('Spoke to')).toBeInViewport();
});
