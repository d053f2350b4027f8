/*
 * Plays one device with a nurse and a doctor signing in by turns on the same page while the
 * servers are down, then compares what whoseWorkWaits reports to each. The steps build on each
 * other: the entries saved offline are counted first, and one of them is refused later.
 */
import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { device, openPage } from './testing/device';

test('what waits is counted for each person, and only its author can send it', async () => {
  const world = await openWorld();
  const page = await openPage(world.settings);
  // Imported only after openPage, which resets the modules: a static import would get instances
  // other than the page's, with no user getter set.
  const { whoseWorkWaits } = await import('./waitingWork');
  const [nurse, doctor] = [await world.signIn('nurse'), await world.signIn('doctor')];
  page.setSyncUserGetter(
    'ehr',
    () => page.user()?.user.id,
    () => page.user()?.user.username,
  );
  await world.fail({ mode: 'down' });
  page.signIn(nurse);
  await page.apiClient.post('/patients', { firstName: 'Ana' });
  const since = (await page.db.syncQueue.toArray())[0]!.timestamp;
  // The file is saved a minute after the patient, so since must stay at the earlier timestamp.
  device.pass(60_000);
  const file = new File(['x'], 'x.png', { type: 'image/png' });
  await page.sendOrKeep(page.fileToSend({ endpoint: '/photos', purpose: 'photos', patientId: '1', file }));
  page.signIn(doctor);
  await page.apiClient.post('/patients', { firstName: 'Ben' });

  const { username: name, id: userId } = nurse.user;
  expect(await whoseWorkWaits()).toEqual([
    { userId, name, count: 2, since, isOwn: false },
    expect.objectContaining({ userId: doctor.user.id, count: 1, isOwn: true }),
  ]);

  // What a server has refused stands under "Not saved" of its author alone: others can only call them.
  page.signIn(nurse);
  await world.failOnly({ mode: 'status', status: 422, body: { message: 'No' }, path: '/patients', times: 1 });
  await page.processSyncQueue({ force: true });
  // Her refused write is skipped as her own, which leaves one of two. The doctor gets 1 waiting +
  // 1 refused = 2.
  expect((await whoseWorkWaits()).find(work => work.userId === userId)).toMatchObject({ count: 1 });
  page.signIn(doctor);
  expect((await whoseWorkWaits()).find(work => work.userId === userId)).toMatchObject({
    count: 2,
    refused: 1,
  });
  page.close();
  await device.clear();
  await world.close();
});
