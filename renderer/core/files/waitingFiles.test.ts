/*
 * Drives the store of waiting files against a test server, while the tests cut the connection,
 * refuse uploads, fill the device or silence its store. They check what the server holds, what
 * still waits and what the author is told. The signed-in person is shared state: `signIn` changes
 * the token and the sync user together. The fake IndexedDB is imported first, so that it is in
 * place before the databases are set up.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { device } from '#core/offline/testing/device';
import { countUnsentWrites, discardUnsentWrites } from '#core/session/unsentWrites';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { fileToSend, listWaitingFiles, sendOrKeep, sendWaitingFiles } from './waitingFiles';

type SignedIn = Awaited<ReturnType<TestWorld['signIn']>>;
let world: TestWorld;
let nurse: SignedIn;
let user: SignedIn | undefined;

function signIn(next: SignedIn | undefined) {
  user = next;
  setAuthToken(next?.token);
}
// Registered once; the getters read `user` when called, so they follow each `signIn`.
setSyncUserGetter('ehr', () => user?.user.id);
setApiFacilityIdGetter(() => user?.facilityId);

beforeEach(async () => {
  await device.clear();
  world = await openWorld();
  applySettings(world.settings);
  nurse = await world.signIn('nurse');
  signIn(nurse);
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ana', facilityId: nurse.facilityId }]);
});
afterEach(async () => {
  // Only the signed-in author's files are discarded, and a test may end with somebody else or
  // nobody signed in.
  signIn(nurse);
  await discardUnsentWrites();
  await world.close();
});

/**
 * Each call makes a new idempotency key, so repeated photos count as separate files. The undefined
 * `bodyRegion` is dropped by `fileToSend`.
 */
const photo = (patientId = 'p1') =>
  fileToSend({
    endpoint: `/patients/${patientId}/clinical-photos`,
    purpose: 'clinicalPhotos',
    patientId,
    file: new File(['picture'], 'burn.png', { type: 'image/png' }),
    fields: { caption: 'Burn', bodyRegion: undefined },
  });
const stored = () => world.records('ehr', 'clinical-photos');
const refuse = (status: number, body?: object) =>
  world.fail({ mode: 'status', status, body, path: '/clinical-photos', times: 1 });

test('a file waits for its author, and reaches the server once', async () => {
  // The server has it, but its answer is lost.
  await world.fail({ mode: 'cut', path: '/clinical-photos', times: 1 });
  expect(await sendOrKeep(photo())).toBeUndefined();
  signIn(undefined);
  // Without a token the pass ends before it looks at any file.
  await sendWaitingFiles();
  signIn(await world.signIn('doctor'));
  // The doctor has a token, but `ownFiles` passes over rows of another user.
  await sendWaitingFiles();
  expect(await countUnsentWrites()).toBe(0);

  signIn(nurse);
  expect(await countUnsentWrites()).toBe(1);
  await sendWaitingFiles();
  expect(await countUnsentWrites()).toBe(0);
  // One record although the file went up twice: both tries carried the same key.
  expect(await stored()).toMatchObject([{ caption: 'Burn', uploadedById: nurse.user.id }]);
});

test('a file of a patient registered offline follows when the server knows the patient', async () => {
  expect(await sendOrKeep(photo('local_1'))).toBeUndefined();
  await sendWaitingFiles();
  expect(await world.requests('ehr')).not.toContainEqual(expect.objectContaining({ method: 'POST' }));
  const mapping = { localId: 'local_1', collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
  await db.idMappings.put({ ...mapping, serverId: 'p1' });
  // Needs no `force`: waiting for a patient is not noted as an attempt, so the file is not backing
  // off.
  await sendWaitingFiles();
  expect(await stored()).toMatchObject([{ patientId: 'p1' }]);
});

test('a file outlasts the troubles of a server; one that is refused for good is told to its author', async () => {
  await world.fail({ mode: 'down' });
  await sendOrKeep(photo());
  await world.heal();
  for (const status of [503, 500, 401, 403]) {
    await refuse(status, { message: 'Not now' });
    // Each failure notes the time of the try, and without `force` the row could be passed over
    // while it backs off.
    await sendWaitingFiles({ force: true });
    expect(await listWaitingFiles(), `after ${status}`).toHaveLength(1);
  }
  // Once more under a new key: the old one may only bring the earlier refusal again.
  await refuse(400, { message: 'Not a picture' });
  // The 403 left the row marked `isRepeated`, so the first 400 only changes the key and sends
  // again within the same pass. This second one is final.
  await refuse(400, { message: 'Not a picture' });
  await sendWaitingFiles({ force: true });
  // The refused row may still be in the store, but it no longer counts as waiting.
  expect(await listWaitingFiles()).toEqual([]);
  expect(getRefusedWrites()).toMatchObject([
    { message: 'Not a picture', userId: nurse.user.id, data: { caption: 'Burn', fileName: 'burn.png' } },
  ]);
});

test('a gateway’s error stores a photo once, though nobody knows whether it arrived', async () => {
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    await fetch(...call);
    // Put back before the answer is given, so only the first call gets the false 500 and the retry
    // reaches the server normally.
    vi.stubGlobal('fetch', fetch);
    return new Response('Bad gateway', { status: 500 });
  });
  expect(await sendOrKeep(photo())).toBeUndefined();
  await sendWaitingFiles({ force: true });
  expect(await stored()).toHaveLength(1);
  expect(await listWaitingFiles()).toEqual([]);
});

test('a photo of somebody whose number the server never told is shown to its author', async () => {
  await sendOrKeep(photo('local_2'));
  const mapping = { localId: 'local_2', collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
  // With `lost` set, `send` throws its own 422 before any upload; `exists` selects the message
  // that asks for the number.
  await db.idMappings.put({ ...mapping, serverId: '', lost: 'exists' });
  await sendWaitingFiles({ force: true });
  expect(getRefusedWrites()).toMatchObject([{ message: expect.stringContaining('under which number') }]);
});

test('one that is too large for the line holds up no others', async () => {
  await world.fail({ mode: 'down' });
  const large = new File(['x'.repeat(200_000)], 'large.png', { type: 'image/png' });
  // Kept first, so in order of arrival it would also go first. With no tries on any row, size
  // decides, and the five photos of 7 bytes go before it.
  await sendOrKeep({ ...photo(), file: large });
  for (let n = 0; n < 5; n++) await sendOrKeep(photo());
  await world.failOnly({ mode: 'thin', bytes: 50_000 });
  await sendWaitingFiles({ force: true });
  expect(await stored()).toHaveLength(5);
  expect(await listWaitingFiles()).toHaveLength(1);
});

test('a full device says so', async () => {
  await world.fail({ mode: 'down' });
  device.fill('none');
  await expect(sendOrKeep(photo())).rejects.toThrow('no room left');
  device.fill('cached copies');
  expect(await sendOrKeep(photo())).toBeUndefined();
});

test('on a full device a file that fails holds up no other', async () => {
  await world.fail({ mode: 'down' });
  for (let n = 0; n < 2; n++) await sendOrKeep(photo());
  await world.heal();
  await refuse(500);
  // The failed try cannot be noted now. `attempt` swallows that error, so the pass still reaches
  // the second file.
  device.fill('none');
  await sendWaitingFiles({ force: true });
  expect(await stored()).toHaveLength(1);
  device.fill('enough');
  await sendWaitingFiles({ force: true });
  expect(await stored()).toHaveLength(2);
});

test('a store that never answers does not keep anybody waiting with a photo', async () => {
  await world.fail({ mode: 'down' });
  device.breakStore('silent');
  await expect(sendOrKeep(photo())).rejects.toThrow('no room left');
  device.breakStore('works');
  // The author was told to add the photo again, so the abandoned write must not turn up later as a
  // second copy.
  expect(await listWaitingFiles()).toEqual([]);
});

test('a store that never answers does not keep anybody from signing out', async () => {
  device.breakStore('silent');
  // Only these two are faked; other timers keep running for whatever relies on them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const counted = countUnsentWrites();
  const discarded = discardUnsentWrites();
  // Both calls have already begun, so their time limits run out together within these 30 seconds.
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  // A store that stays silent counts as 0 and the discard simply ends; neither rejects.
  await expect(Promise.all([counted, discarded])).resolves.toEqual([0, undefined]);
  // Mended here, because the cleanup after the test uses the store again.
  device.breakStore('works');
});
