import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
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

test('with a server that answers nothing the paper is printed all the same, and says what is missing on it', async () => {
  const { world, draw } = await openPaper();
  await world.fail({ mode: 'slow', path: '/laboratory/info' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { container } = await draw();
  expect(container.querySelector('[aria-busy=true]')).not.toBeNull();
  await vi.advanceTimersByTimeAsync(4000);
  vi.useRealTimers();
  await expect.element(page.getByText('Address could not be loaded')).toBeVisible();
  expect(await drawSheets(container)).toHaveLength(1);
});
