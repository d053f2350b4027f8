/*
 * Uploads pictures through `storageService` to a test server and checks both what comes back and
 * which requests that server received. The first group follows a stored key to a signed address
 * and counts the signing requests. The second follows a patient's photo that waits on the device
 * through failed tries, a patient without a server number and the size limit. Tests start signed
 * in as admin.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { applySettings, settings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import { PARENT_REFUSED } from '#core/offline/syncRules';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { storageService } from './storageService';

/**
 * Zero-filled bytes are enough, since the tests look at size and arrival, not at the picture.
 */
const photo = (bytes = 100) => new File([new Uint8Array(bytes)], 'face.jpg', { type: 'image/jpeg' });

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('admin'));
  localCache.setFacilityIdGetter(() => 'f1');
  // An address remembered from an earlier test could be answered without a request and spoil the
  // counts below.
  storageService.clearCache();
});

describe('stored files', () => {
  test('an uploaded picture can be loaded by its key, and is signed once', async () => {
    const key = storageService.extractUploadKey(await storageService.uploadConfigImage(photo()));
    const address = await storageService.resolveImageUrl(key);
    expect((await fetch(address!)).ok).toBe(true);
    // Must be answered from what the first call learned; a second signing request would make the
    // count 2.
    await storageService.resolveImageUrl(key);
    const asked = (await world.requests('ehr')).filter(request => request.path.includes('/signed-url'));
    expect(asked).toHaveLength(1);
  });

  test('the pictures of a list are signed by one request', async () => {
    const upload = async () =>
      storageService.extractUploadKey(await storageService.uploadConfigImage(photo()));
    const keys = [await upload(), await upload(), 'missing.jpg'];
    // The four lookups start together and `keys[0]` is asked for twice. `resolveImageUrl` is
    // handed over bare, so it has to work without `storageService` as its `this`.
    const addresses = await Promise.all([...keys, keys[0]].map(storageService.resolveImageUrl));
    expect(addresses).toEqual([expect.any(String), expect.any(String), null, addresses[0]]);
    const asked = (await world.requests('ehr')).filter(request => request.path.includes('/signed-url'));
    expect(asked).toHaveLength(1);
  });

  test.each([
    ['patients/p1.jpg', true],
    ['./icon.svg', false],
    ['https://files.example/p1.jpg', true],
    ['https://eu.cdn.example/p1.jpg', true],
    ['https://eu.cdn.example/p1.jpg?Signature=x', false],
    ['https://cdn.example/p1.jpg', false],
    ['https://elsewhere.example/p1.jpg', false],
  ])('%s needs signing: %s', (value, expected) => {
    const before = { ...settings };
    // A storage host counts by its exact name, the delivery domain only through its subdomains:
    // `eu.cdn.example` needs signing, bare `cdn.example` does not. An address that already carries
    // a signature is left as it is.
    applySettings({ storageHosts: ['files.example'], deliveryDomain: 'cdn.example' });
    expect(storageService.needsSignedUrl(value)).toBe(expected);
    applySettings(before);
  });

  test('a failed batch of addresses leaves the others', async () => {
    // The one failure must not take the known key along, so these 451 keys have to go out in more
    // than one request.
    const keys = Array.from({ length: 450 }, (_, n) => `missing/${n}.jpg`);
    const known = storageService.extractUploadKey(await storageService.uploadConfigImage(photo()));
    await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/storage/signed-urls', times: 1 });
    const signed = await storageService.getSignedUrls([...keys, known]);
    // Keys without an address are left out of the result, whereas `resolveImageUrl` gives null for
    // them.
    expect(Object.keys(signed)).toEqual([known]);
  });
});

describe('a patient photo taken offline', () => {
  test('stays kept until the server takes it or refuses it for good', async () => {
    const patient = (await world.records('ehr', 'patients'))[0]!._id as string;
    await storageService.queuePendingPatientPhoto(patient, photo());
    const path = '/storage/upload/patient-photo';
    for (const status of [503, 500, 401]) {
      await world.fail({ server: 'ehr', mode: 'status', status, path, times: 1 });
      // Whether the try rejects or gives null does not matter here; only the kept photo is
      // checked.
      await storageService.retryPendingPatientPhoto(patient).catch(() => null);
      expect(storageService.getPendingPatientPhoto(patient), `after ${status}`).not.toBeNull();
    }
    setAuthToken((await world.signIn('admin')).token);
    expect(await storageService.retryPendingPatientPhoto(patient)).toBeTruthy();
    expect(storageService.getPendingPatientPhoto(patient)).toBeNull();
  });

  test('of a patient registered offline follows when the server knows the patient', async () => {
    const patient = (await world.records('ehr', 'patients'))[0]!._id;
    await storageService.queuePendingPatientPhoto('local_1', photo());
    // Without a mapping for `local_1` the answer is null and not an error, and the photo stays.
    expect(await storageService.retryPendingPatientPhoto('local_1')).toBeNull();
    const mapping = { collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
    await db.idMappings.put({ localId: 'local_1', serverId: patient, ...mapping });
    expect(await storageService.retryPendingPatientPhoto('local_1')).toBeTruthy();
    const [sent, ...others] = (await world.requests('ehr')).filter(({ path }) =>
      path.includes('patient-photo'),
    );
    // The single upload names the server's number, so the earlier try sent nothing under
    // `local_1`.
    expect(sent!.query).toEqual({ patientId: patient });
    expect(others).toEqual([]);
  });

  test('of somebody who was not registered is told to its author, and follows a later try', async () => {
    const patient = (await world.records('ehr', 'patients'))[0]!._id;
    await storageService.queuePendingPatientPhoto('local_2', photo());
    const mapping = { localId: 'local_2', collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
    const refused = { itemId: 'local_2', message: PARENT_REFUSED };
    await db.idMappings.put({ ...mapping, serverId: '', lost: 'refused' });
    const tryAgain = () => storageService.retryPendingPatientPhoto('local_2');
    // A device that is busy answers too late, and the photo waits for the next try.
    await expect.poll(() => tryAgain().then(getRefusedWrites)).toMatchObject([refused]);
    // The whole row is written anew without `lost`, so the patient now counts as known.
    await db.idMappings.put({ ...mapping, serverId: patient });
    await expect.poll(tryAgain).toBeTruthy();
  });

  test('is refused when it is too large to keep', async () => {
    // 2,097,152 bytes is 2 × 1024 × 1024 and still fits; one byte more is rejected.
    expect(await storageService.queuePendingPatientPhoto('p1', photo(2_097_152))).toBe(true);
    await expect(storageService.queuePendingPatientPhoto('p1', photo(2_097_153))).rejects.toThrow(
      'too large',
    );
  });
});
