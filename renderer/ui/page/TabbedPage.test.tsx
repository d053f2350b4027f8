/*
 * Draws the page and its toolbar in a browser and compares where their texts really land, since
 * both rules are about layout and not about markup.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { PageHeader } from './PageHeader';
import { TabbedPage } from './TabbedPage';
import { SearchBox, Toolbar } from './Toolbar';

const topOf = (text: string) => page.getByText(text, { exact: true }).element().getBoundingClientRect().top;

test('the title of a part stands above the tabs, which stay where they are pressed', async () => {
  const drawn = (part: string, detail?: string) => (
    <VeltoProvider>
      <TabbedPage tabs={<button type="button">Suppliers</button>}>
        <PageHeader title={part} detail={detail} />
        <p>Rows</p>
      </TabbedPage>
    </VeltoProvider>
  );
  const screen = await render(drawn('Inventory'));
  const tabs = topOf('Suppliers');
  expect(topOf('Inventory')).toBeLessThan(tabs);
  expect(tabs).toBeLessThan(topOf('Rows'));
  // The second drawing has a longer title and a line under it. Both must fit in the height kept
  // above the tabs, so the position taken before is compared exactly.
  await screen.rerender(drawn('Who delivers', 'With their last order'));
  await expect.element(page.getByRole('heading')).toHaveTextContent('Who delivers');
  expect(topOf('Suppliers')).toBe(tabs);
});

test('a search gives way before a filter goes below it', async () => {
  await render(
    <VeltoProvider>
      <div style={{ width: 600 }}>
        <Toolbar>
          <SearchBox value="" onChange={() => {}} placeholder="Patient" />
          <div style={{ width: 340 }}>Filter</div>
        </Toolbar>
      </div>
    </VeltoProvider>,
  );
  // The search would like 300px, and with the filter's 340px that exceeds the 600px row. It has to
  // shrink to stay beside it, yet remain wider than 150px.
  const search = page.getByRole('searchbox').element().getBoundingClientRect();
  expect(topOf('Filter')).toBeLessThan(search.bottom);
  expect(search.width).toBeGreaterThan(150);
});
