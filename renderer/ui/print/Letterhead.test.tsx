import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { setSessionScope, writeKey } from '#core/session/sessionKeys';
import { drawSheets } from '../files/sheets';
import { startLabWork } from '../testing/startLabWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Letterhead } from './Letterhead';

afterEach(() => setSessionScope(''));

async function openPaper() {
  const { world, facilityId } = await startLabWork('laboratory');
  setSessionScope('laboratory');
  writeKey('velto_facility_id', facilityId);
  return {
    world,
    draw: () =>
      render(
        <VeltoProvider>
          <Letterhead title="Laboratory report" />
        </VeltoProvider>,
      ),
  };
}

test('papers of a laboratory say where it is reached', async () => {
  const { draw } = await openPaper();
  await draw();
  await expect.element(page.getByText('12 Ela Beach Road, Port Moresby, Papua New Guinea')).toBeVisible();
  await expect.element(page.getByText('+675 321 0055 · office@laboratory.example')).toBeVisible();
  await expect.element(page.getByText('Accreditation ISO 15189, ML-0417')).toBeVisible();
});

test('what is printed before the address has come carries it all the same', async () => {
  const { world, draw } = await openPaper();
  await world.fail({ mode: 'slow', path: '/laboratory/info', ms: 800 });
  const { container } = await draw();
  const printed = await drawSheets(container);
  await expect.element(page.getByText('Accreditation ISO 15189, ML-0417')).toBeVisible();
  expect(printed).toEqual(await drawSheets(container));
});
