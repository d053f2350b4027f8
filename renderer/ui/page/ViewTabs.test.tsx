/*
 * Draws tabs first without their number and then with the outcome, and checks that the tab to the
 * right has not moved.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ViewTabs } from './ViewTabs';

test.each([[null], [12]])('tabs stay where they are when their number comes: %s', async count => {
  const view = (known?: number | null) => (
    <VeltoProvider>
      <ViewTabs
        label="Status"
        value="pending"
        onChange={() => {}}
        options={[
          { value: 'pending', label: 'Pending', count: known },
          { value: 'resolved', label: 'Resolved' },
        ]}
      />
    </VeltoProvider>
  );
  // `count` is there but undefined, which counts as loading. The tab is remembered as counted from
  // this first drawing, so its room stays even when null follows.
  const { rerender } = await render(view());
  const left = () => page.getByText('Resolved').element().getBoundingClientRect().left;
  // Another font is as wide otherwise.
  await document.fonts.ready;
  const before = left();
  await rerender(view(count));
  expect(left()).toBe(before);
});
