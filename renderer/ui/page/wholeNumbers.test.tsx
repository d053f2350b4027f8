import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { SidePanel } from './SidePanel';

test('however narrow a panel is, the number of its patient stands in one line', async () => {
  const widths = Array.from({ length: 20 }, (_, at) => 180 + at * 13);
  await render(
    <VeltoProvider>
      {widths.map(width => (
        <div key={width} style={{ width }}>
          <SidePanel title="Referral" sub="Linda Korua · 11 Oct 1970 (56 y) · VEL-100226" onClose={() => {}}>
            {null}
          </SidePanel>
        </div>
      ))}
    </VeltoProvider>,
  );
  const numbers = page.getByText('VEL-100226', { exact: true });
  await expect.poll(() => numbers.elements().length).toBe(widths.length);
  expect(numbers.elements().map(each => each.getClientRects().length)).toEqual(widths.map(() => 1));
});
