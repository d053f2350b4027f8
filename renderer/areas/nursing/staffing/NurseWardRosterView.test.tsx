import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseWardRosterView } from './NurseWardRosterView';

test('whoever ends a cover reads first how many patients then have nobody', async () => {
  const { user } = await startWork('headnurse');
  const screen = await render(
    <VeltoProvider>
      <NurseWardRosterView user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  // She has the first beds of the first ward in every shift.
  const load = screen
    .getByRole('list', { name: 'Load' })
    .getByRole('listitem')
    .filter({ hasText: 'Anna Wari' });
  await load.getByRole('button', { name: 'End', exact: true }).click();
  await expect
    .element(screen.getByText(/^Then nobody looks after \d+ patients? in this shift\.$/))
    .toBeVisible();
  await screen.getByRole('button', { name: 'Keep cover' }).click();
  expect(await seriousFindings()).toEqual([]);
});
