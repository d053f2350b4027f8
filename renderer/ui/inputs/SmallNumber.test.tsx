/*
 * Mounts a form with a single narrow number cell and follows one entry from refusal to sending.
 * The cell marks a number outside its limits as unread and shows the reason only while it is wrong
 * and has the focus.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useDraft } from '../dialogs/useDraft';
import { VeltoProvider } from '../theme/VeltoProvider';
import { SmallNumber } from './SmallNumber';

test('whoever sends a form with an impossible number in a narrow cell reads what can stand there', async () => {
  const save = vi.fn(async () => {});
  function Form() {
    const [level, setLevel] = useState('');
    const draft = useDraft({ first: {}, save });
    return (
      <form onSubmit={draft.submit}>
        <SmallNumber label="Level" min={-10} max={120} value={level} onChange={setLevel} />
        <button type="submit">Save</button>
      </form>
    );
  }
  await render(
    <VeltoProvider>
      <Form />
    </VeltoProvider>,
  );
  const reason = page.getByText('A whole number from -10 to 120');
  await page.getByRole('textbox', { name: 'Level' }).fill('300');
  await page.getByRole('button', { name: 'Save' }).click();
  // The click on Save took the focus out of the cell, so the reason can only show once the refused
  // form has led back to it.
  await expect.element(reason).toBeVisible();
  await page.getByRole('textbox', { name: 'Level' }).fill('30');
  await expect.element(reason).not.toBeInTheDocument();
  await page.getByRole('button', { name: 'Save' }).click();
  // Covers both clicks: a count of one means that the first, with 300 in the cell, saved nothing.
  await expect.poll(() => save.mock.calls.length).toBe(1);
});
