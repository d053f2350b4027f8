import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Row, Rows } from '../page/Rows';
import { VeltoProvider } from '../theme/VeltoProvider';
import { keepRowsStill } from './keepRowsStill';

test('what becomes overdue, or is done by others, above a list moves none of its rows from under the pointer', async () => {
  const end = keepRowsStill();
  let notice = '';
  const view = (...overdue: string[]) => (
    <VeltoProvider>
      <main data-shell-main style={{ height: 300, overflow: 'auto' }}>
        <h1>Tasks</h1>
        {notice && <p className="ui-oldness">{notice}</p>}
        <Rows label="Overdue" rows={overdue}>
          {name => <Row key={name} title={name} />}
        </Rows>
        <Rows label="Later" rows={['Wound of Grace', 'Drip of Peter', 'Weight of Ana', 'Diet of Tom']}>
          {name => <Row key={name} title={name} detail="Medical Ward" />}
        </Rows>
      </main>
      <button type="button">Help</button>
    </VeltoProvider>
  );
  const { rerender } = await render(view('Sugar', 'Pulse'));
  const task = page.getByText('Drip of Peter');
  const top = () => Math.round(task.element().getBoundingClientRect().top);
  await task.hover();
  const before = top();
  await rerender(view('Sugar'));
  await expect.element(page.getByText('Pulse')).not.toBeInTheDocument();
  expect(top()).toBe(before);
  await rerender(view('Sugar', 'Pulse', 'Bed rails', 'Mouth care'));
  await expect.element(page.getByText('Mouth care')).toBeInTheDocument();
  await expect.poll(top).toBe(before);
  await rerender(view('Sugar'));
  await expect.element(page.getByText('Mouth care')).not.toBeInTheDocument();
  expect(top()).toBe(before);
  await page.getByRole('heading').hover();
  await expect.poll(top).toBeLessThan(before);

  await task.hover();
  const still = top();
  notice = 'No connection';
  await rerender(view('Sugar'));
  await expect.element(page.getByText('No connection')).toBeInTheDocument();
  await expect.poll(top).toBe(still);
  notice = '';
  await rerender(view('Sugar'));
  await expect.element(page.getByText('No connection')).not.toBeInTheDocument();
  await expect.poll(top).toBe(still);
  await page.getByRole('heading').hover();

  await task.hover();
  await rerender(view('Sugar', 'Pulse', 'Bed rails'));
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBeGreaterThan(0);
  await page.getByRole('button', { name: 'Help' }).hover();
  // What came above is in sight.
  await expect.poll(() => document.querySelector('main')?.scrollTop).toBe(0);
  end();
});
