import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DateInput } from '../inputs/DateInput';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ChangePreview } from './ChangePreview';

test('only what was looked at can be applied, and after a refusal it is looked at again', async () => {
  let hospitals = 2;
  const apply = vi
    .fn()
    .mockRejectedValueOnce(new Error('Somebody else has changed it.'))
    .mockResolvedValue({});
  function Level() {
    const [tier, setTier] = useState(2);
    return (
      <VeltoProvider>
        <button type="button" onClick={() => setTier(tier + 1)}>
          Raise
        </button>
        <ChangePreview
          of={{ tier }}
          check={async change => `Tier ${change.tier} changes ${hospitals} hospitals`}
          apply={(change, { reason }) => apply(change.tier, reason)}
          submit="Move"
        >
          {found => <p>{found}</p>}
        </ChangePreview>
      </VeltoProvider>
    );
  }
  await render(<Level />);
  const button = (name: string) => page.getByRole('button', { name });
  await button('Preview').click();
  await expect.element(page.getByText('Tier 2 changes 2 hospitals')).toBeVisible();
  await button('Raise').click();
  await expect.element(button('Move')).not.toBeInTheDocument();
  await button('Preview').click();
  await button('Move').click();
  await expect.element(page.getByText('Please give a reason.')).toBeVisible();
  await page.getByLabelText('Reason').fill('Circular 12');
  hospitals = 3;
  await button('Move').click();
  await expect.element(page.getByText('Somebody else has changed it.')).toBeVisible();
  await expect.element(page.getByText('Tier 3 changes 3 hospitals')).toBeVisible();
  await button('Move').click();
  await expect
    .poll(() => apply.mock.calls)
    .toEqual([
      [3, 'Circular 12'],
      [3, 'Circular 12'],
    ]);
});

test('a change for a day that nobody can read is not applied at once', async () => {
  const apply = vi.fn().mockResolvedValue({});
  await render(
    <VeltoProvider>
      <ChangePreview of={{}} check={async () => ''} apply={apply} ask={{}} submit="Move">
        {() => <DateInput aria-label="From" max="" value="" />}
      </ChangePreview>
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Preview' }).click();
  await page.getByLabelText('From').fill('31022099');
  await page.getByRole('button', { name: 'Move' }).click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(apply).not.toHaveBeenCalled();
});
