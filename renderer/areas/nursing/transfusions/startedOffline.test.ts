import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';
import { stepsOf } from './transfusionRules';

test('blood that was started without a connection is neither started again nor returned', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const unit = { _id: 'unit-1', status: 'issued', facilityId: nurse.facilityId };
  await world.put('ehr', 'blood-issue-records', [unit]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { bloodBankService } = await import('#areas/laboratory/services/bloodBankService');
  const steps = () => page.in(async () => (await bloodBankService.getIssueRecords()).map(stepsOf));
  expect(await steps()).toEqual([['start', 'return', 'reaction']]);
  await world.fail({ server: 'ehr', mode: 'down' });
  await page.in(() => bloodBankService.startTransfusion(unit._id));
  expect(await steps()).toEqual([['complete', 'reaction']]);
  page.close();
  await device.clear();
  await world.close();
});
