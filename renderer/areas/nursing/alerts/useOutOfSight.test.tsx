/*
 * Runs the hook in a real browser page, because it judges by layout and hit-testing whether an
 * alert can be seen. One list goes through a chain of scrolls, covers and rerenders, and each step
 * builds on which alerts the earlier ones left as seen. Toasts are polled, since the hook looks
 * only every 500 ms.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type DashboardAlert, dashboardAlertOf } from '../services/dashboardAlerts';
import { useOutOfSight } from './useOutOfSight';

function Bar({ alerts }: { alerts: readonly DashboardAlert[] }) {
  const bar = useOutOfSight(alerts);
  return (
    <ul ref={bar}>
      {alerts.map(({ id, text }) => (
        <li key={id}>
          <svg width="18" height="18" aria-hidden="true" />
          {text}
        </li>
      ))}
    </ul>
  );
}

test('an alarm that comes where nobody sees it stands over the header until it was seen in its place', async () => {
  await page.viewport(1300, 750);
  const view = (cover: boolean, ...texts: string[]) => (
    <main style={{ height: 300, marginTop: 100, overflow: 'auto' }}>
      <Bar alerts={texts.map(text => dashboardAlertOf({ _id: text, text }))} />
      <div style={{ height: 2000 }} />
      {cover && <dialog open style={{ position: 'fixed', inset: 0, width: '100%', height: '100%' }} />}
    </main>
  );
  const toasts = () => [...document.querySelectorAll('.toast')].map(toast => toast.textContent);
  const { rerender } = await render(view(false));
  const main = document.querySelector('main')!;
  // The list stands at the top of a 300 px high scroller, so 600 px down it is out of sight.
  main.scrollTop = 600;
  await rerender(view(false, 'Pulse 190'));
  await expect.poll(toasts).toEqual(['Pulse 190']);
  main.scrollTop = 0;
  await expect.poll(toasts).toEqual([]);
  // A dialog over everything hides the list without any scrolling; "Pulse 190" was seen before and
  // must not come back.
  await rerender(view(true, 'Pulse 190', 'Glucose 2.1'));
  await expect.poll(toasts).toEqual(['Glucose 2.1']);
  await rerender(view(false, 'Pulse 190', 'Glucose 2.1'));
  await expect.poll(toasts).toEqual([]);
  main.scrollTop = 600;
  await rerender(view(false, 'Pulse 190', 'Glucose 2.1', 'SpO₂ 71 %', 'Breathing 4'));
  await expect.poll(toasts).toEqual(['SpO₂ 71 %\nBreathing 4']);
  await page.getByRole('button', { name: 'Dismiss' }).click();
  // Closing counts as seen but must not scroll to the list: that would bring this near 0.
  expect(main.scrollTop).toBeGreaterThan(500);
  await rerender(view(false, 'Pulse 190', 'Glucose 2.1', 'SpO₂ 71 %', 'Breathing 4', 'Pulse 30'));
  await expect.poll(toasts).toEqual(['Pulse 30']);
});
