import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { apiClient, setAuthToken } from '#core/http/apiClient';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { openWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { RefusedWrites } from './RefusedWrites';

test('an entry made offline that the server refuses later stays in sight of its author, and of nobody else', async () => {
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, user } = await world.signIn('nurse');
  setAuthToken(token);
  let signedIn = user.id as string;
  setSyncUserGetter('ehr', () => signedIn);

  await world.fail({ mode: 'down' });
  await apiClient.post('/patients', { firstName: 'Ana', lastName: 'Kila', gender: 'female' });
  await world.heal();
  await world.fail({ mode: 'status', status: 422, path: '/patients', times: 1 });
  const shown = await render(<RefusedWrites />, { wrapper: VeltoProvider });
  await apiClient.syncPending({ force: true });

  await shown.getByRole('button', { name: '1 not saved' }).click();
  await expect.element(shown.getByText('Kila')).toBeVisible();
  await shown.unmount();

  signedIn = 'somebody-else';
  const other = await render(<RefusedWrites />, { wrapper: VeltoProvider });
  expect(other.container.textContent).not.toContain('not saved');
  await other.unmount();

  signedIn = user.id as string;
  const again = await render(<RefusedWrites />, { wrapper: VeltoProvider });
  await again.getByRole('button', { name: '1 not saved' }).click();
  await again.getByRole('button', { name: 'Done with this one' }).click();
  await expect.element(again.getByText('not saved')).not.toBeInTheDocument();
  await world.close();
});
