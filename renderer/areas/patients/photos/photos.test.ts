/*
 * Checks the names that photos are saved under, and what becomes of a batch when a file is
 * refused, the connection is down or the person signs out. The uploads run against a test world
 * with one patient, whose stored records show what arrived. The sync user is a plain variable, so
 * a test can take the person away and bring them back.
 */
import { beforeEach, expect, test } from 'vitest';
import { raise } from '#core/events/windowEvents';
import { sendWaitingFiles } from '#core/files/waitingFiles';
import { setSyncUserGetter } from '#core/offline/syncUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { changePhotoBatch, photoBatch, uploadPhotoBatch } from './photoBatches';
import { photoDownloadName } from './photoFiles';

/**
 * Built from local time, as the hours in the name are read in local time too: 1405 holds in every
 * time zone.
 */
const at = new Date(2025, 2, 3, 14, 5).toISOString();

test.each([
  [
    { key: 'a/b.HEIC', uploadedAt: at, caption: 'Left forearm, day 2' },
    "Ana O'Kila",
    'Ana_OKila_2025-03-03_1405_Left_forearm_day_2.heic',
  ],
  [{ key: 'b.png', uploadedAt: 'soon' }, undefined, 'patient.jpg'],
])('the photo %j is offered under a name that says what it shows', (photo, name, expected) => {
  expect(photoDownloadName({ id: '1', ...photo }, name)).toBe(expected);
});

let world: TestWorld;
let user: string | undefined;
setSyncUserGetter('ehr', () => user);
beforeEach(async () => {
  user = 'ana';
  ({ world } = await startWork('doctor', { sample: false }));
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ana' }]);
});

const file = (name: string, type = 'image/png') => new File(['x'], name, { type });
const stored = () => world.records<{ caption: string }>('ehr', 'clinical-photos');

test('a failure stops the batch; the next try sends only what the server does not have', async () => {
  const files = [file('1.png'), file('notes.txt', 'text/plain'), file('2.png')];
  changePhotoBatch('p1', { files, caption: ' Burn ' });
  await uploadPhotoBatch('p1');
  // 1.png has arrived and left. The refused text file now heads the rest, and the caption is still
  // as typed.
  expect(photoBatch('p1')).toMatchObject({
    files: files.slice(1),
    caption: ' Burn ',
    error: 'Failed to upload photo. Please try again.',
  });
  changePhotoBatch('p1', { files: files.slice(2) });
  await uploadPhotoBatch('p1');
  expect(photoBatch('p1').files).toEqual([]);
  expect(await stored()).toMatchObject([{ caption: 'Burn' }, { caption: 'Burn' }]);
});

test('without a connection the photos wait on this device; who signs out meanwhile still sends them later', async () => {
  await world.fail({ mode: 'down', path: '/clinical-photos' });
  changePhotoBatch('p1', { files: [file('1.png'), file('2.png')], caption: 'Burn' });
  const uploading = uploadPhotoBatch('p1');
  // The upload is not awaited until after the sign-out, so that the two overlap.
  user = undefined;
  raise('velto:logout');
  await uploading;
  await world.heal();
  await sendWaitingFiles();
  // With no user known nothing goes out; once ana is back, both photos do.
  expect(await stored()).toEqual([]);
  user = 'ana';
  await sendWaitingFiles();
  expect(await stored()).toMatchObject([{ caption: 'Burn' }, { caption: 'Burn' }]);
});
