import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { NoticeRoom } from './NoticeRoom';
import { Row, Rows } from './Rows';

test('an alarm pushes no patient away from under the pointer, and takes its room once that has left', async () => {
  const view = (alarm = '') => (
    <VeltoProvider>
      <NoticeRoom name="alarms" awaited={false}>
        {alarm && <p>{alarm}</p>}
      </NoticeRoom>
      <h1>Patients</h1>
      <Rows label="Patients" rows={['Grace Tamba', 'Peter Kaupa']}>
        {name => <Row key={name} title={name} />}
      </Rows>
    </VeltoProvider>
  );
  const { rerender } = await render(view());
  const patient = page.getByText('Peter Kaupa');
  const top = () => patient.element().getBoundingClientRect().top;
  await patient.hover();
  const before = top();
  await rerender(view('SpO₂ 82 %'));
  await expect.element(page.getByText('SpO₂ 82 %')).toBeVisible();
  expect(top()).toBe(before);
  await page.getByRole('heading').hover();
  await expect.poll(top).toBeGreaterThan(before);
});
