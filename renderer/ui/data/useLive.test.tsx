import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { liveChannel } from '#core/live/liveChannel';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { LiveSign } from './LiveSign';
import { useLive } from './useLive';
import { useLoaded } from './useLoaded';

const bedNews = liveChannel('/bed-management', ['bed:assigned', 'bed:released']);

test('a screen follows what others do, and says when it no longer hears of it', async () => {
  const { world } = await startWork('nurse');
  let free = 3;
  function Beds() {
    const [last, setLast] = useState('');
    const beds = useLoaded({ load: async () => free });
    const live = useLive(bedNews, {
      refresh: beds.reload,
      on: {
        'bed:assigned': (bed, refresh) => {
          setLast(String(bed.patientName));
          refresh();
        },
      },
    });
    return (
      <p>
        <LiveSign of={live} /> {beds.data} free, last {last}
      </p>
    );
  }
  await render(
    <VeltoProvider>
      <Beds />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('3 free')).toBeVisible();
  await expect.element(page.getByText('Live', { exact: true })).toBeVisible();
  free = 2;
  await world.announce('/bed-management', 'bed:assigned', { bedId: 'b1', patientName: 'Mary Kila' });
  await expect.element(page.getByText('2 free, last Mary Kila')).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect.element(page.getByText('Not live')).toBeVisible();
});
