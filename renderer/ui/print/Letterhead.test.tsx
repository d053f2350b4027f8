import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { setSessionScope, writeKey } from '#core/session/sessionKeys';
import { startLabWork } from '../testing/startLabWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Letterhead } from './Letterhead';

afterEach(() => setSessionScope(''));

test('papers of a laboratory say where it is reached', async () => {
  const { facilityId } = await startLabWork('laboratory');
  setSessionScope('laboratory');
  writeKey('velto_facility_id', facilityId);
  await render(
    <VeltoProvider>
      <Letterhead title="Laboratory report" />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('12 Ela Beach Road, Port Moresby, Papua New Guinea')).toBeVisible();
  await expect.element(page.getByText('+675 321 0055 · office@laboratory.example')).toBeVisible();
  await expect.element(page.getByText('Accreditation ISO 15189, ML-0417')).toBeVisible();
});
