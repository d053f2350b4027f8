/*
 * Runs the today page in a real browser against a started test world, to check the moments between
 * an approval and the board that reports it.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ScreenProps } from '#ui/shell/screen';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { CateringStart, useKitchenStart } from '../shared/kitchen';
import { CateringTodayPage } from './CateringTodayPage';

/**
 * A component of its own because useKitchenStart is a hook and has to run during a render.
 */
function Kitchen({ user }: Pick<ScreenProps, 'user'>) {
  return (
    <CateringStart.Provider value={useKitchenStart()}>
      <CateringTodayPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </CateringStart.Provider>
  );
}

test('an approved count is not offered again while the board still loads', async () => {
  const { world, user } = await startWork('catering');
  await render(
    <VeltoProvider>
      <Kitchen user={user} />
    </VeltoProvider>,
  );
  // Its counts are still to be approved, whatever hour it is.
  await page.getByText('Dinner', { exact: true }).click();
  const approve = page.getByRole('button', { name: 'Approve dinner count' });
  await approve.click();
  const send = page.getByRole('button', { name: 'Approve and send to kitchen' });
  await expect.element(send).toBeEnabled();
  // Slowed only now, after the first board has loaded and before the approval: a quick reload
  // would bring the approved board and hide what the page itself remembers.
  await world.fail({ server: 'ehr', mode: 'slow', method: 'GET', path: 'today' });
  await send.click();
  await expect.element(send).not.toBeInTheDocument();
  await expect.element(page.getByText(/^Count approved \d\d:\d\d$/)).toBeVisible();
  // Looks once without retrying, so it has to follow the awaited approval tag.
  expect(approve.elements()).toEqual([]);
});
