/*
 * Sorts the example list in a real browser, first by keyboard and then by pointer, and reads the
 * order from the list items after each.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { OperationsInOrder } from '../examples/SortableRows.example';
import { VeltoProvider } from '../theme/VeltoProvider';

test('a list is put in order by keyboard and by dragging', async () => {
  const page = await render(
    <VeltoProvider>
      <OperationsInOrder />
    </VeltoProvider>,
  );
  const order = () =>
    page
      .getByRole('listitem')
      .elements()
      .map(each => each.textContent);
  const handle = page.getByRole('button', { name: 'Move Hernia' });
  (handle.element() as HTMLElement).focus();
  await userEvent.keyboard(' ');
  // The next key is pressed only once the announcement shows that the last one has taken effect.
  await expect.element(page.getByText('Hernia picked up.'), { timeout: 3000 }).toBeInTheDocument();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByText('On Appendix.'), { timeout: 3000 }).toBeInTheDocument();
  await userEvent.keyboard(' ');
  await expect.poll(order, { timeout: 3000 }).toEqual(['Appendix', 'Hernia', 'Gall bladder']);

  // The last row is put on the first, a move from 2 to 0. The exact text keeps announcements that
  // also mention Appendix from matching.
  await userEvent.dragAndDrop(
    page.getByRole('button', { name: 'Move Gall bladder' }),
    page.getByText('Appendix', { exact: true }),
    { steps: 10 },
  );
  await expect.poll(order, { timeout: 3000 }).toEqual(['Gall bladder', 'Appendix', 'Hernia']);
});
