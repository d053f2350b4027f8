/*
 * Measures in a real browser that what stands below a `NoticeRoom` stays in place while the
 * pointer is busy, and moves only after it has left. Each test notes a top edge, rerenders with a
 * changed notice and compares the edge before and after the pointer moves away.
 */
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
  // The alarm is visible by now and has still moved the row by nothing.
  expect(top()).toBe(before);
  await page.getByRole('heading').hover();
  // Polled, because the room need not grow in the same moment as the pointer leaves.
  await expect.poll(top).toBeGreaterThan(before);
});

test('a second click on the last notice meets nothing that stood below it', async () => {
  const view = (notice = '') => (
    <VeltoProvider>
      <NoticeRoom name="notices" awaited={false}>
        {notice && <p>{notice}</p>}
      </NoticeRoom>
      <h1>Patients</h1>
    </VeltoProvider>
  );
  const { rerender } = await render(view('Potassium 6.8'));
  const heading = page.getByRole('heading');
  const top = () => heading.element().getBoundingClientRect().top;
  const before = top();
  // The pointer rests on the notice itself, as it does after a click that closes it.
  await page.getByText('Potassium 6.8').hover();
  await rerender(view());
  await new Promise(requestAnimationFrame);
  // Rooms are kept in whole pixels.
  expect(top()).toBeCloseTo(before, 0);
  await heading.hover();
  // A smaller top means that the heading has risen into the room given up.
  await expect.poll(top).toBeLessThan(before);
});
