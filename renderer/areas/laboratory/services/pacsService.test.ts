/*
 * Runs pacsService as a signed-in radiologist against a test world: uploading, finding and opening
 * a study, an archive that is down or finds nothing, and which addresses are given the session.
 * The setup before each test names VIEWER as the one viewer, so the session rule has a known
 * origin to compare with. Stubbed globals are put back after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applySettings } from '#core/config/settings';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { pacsService } from './pacsService';

let world: TestWorld;
let token: string;
const VIEWER = 'https://pictures.example';

beforeEach(async () => {
  ({ world, token } = await startWork('radiologist'));
  applySettings({ ...world.settings, pacsViewerUrls: [VIEWER] });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * A DICOM file has 128 free bytes and then the letters "DICM"; any other mark in that place, such
 * as "JPEG", makes the upload fail, whatever the file is called.
 */
const file = (mark: string) => new File([new Uint8Array(128), mark, new Uint8Array(20)], 'chest.dcm');

test('an uploaded picture is found again under the number of its study, and opens in the viewer', async () => {
  const { orthancStudyId, studyInstanceUid } = await pacsService.uploadStudy(file('DICM'));
  expect(await pacsService.getStudyByUid(studyInstanceUid)).toMatchObject({ orthancStudyId });

  const open = vi.fn();
  vi.stubGlobal('window', { open });
  const address = await pacsService.openViewerByUid(studyInstanceUid);
  expect(open).toHaveBeenCalledWith(address, '_blank', 'noopener,noreferrer');
  expect((await fetch(address)).status).toBe(200);
  // The browser keeps the address: it holds no session, and opens no other study.
  expect(address).not.toContain(token);
  // The address of one study is turned to another by swapping the identifier, which must be
  // refused.
  const [other] = (await world.records('pacs', 'studies')).filter(each => each._id !== orthancStudyId);
  expect((await fetch(address.replace(orthancStudyId, other!._id))).status).toBe(401);

  await expect(pacsService.uploadStudy(file('JPEG'))).rejects.toThrow('chest.dcm is no DICOM file');
  await expect(pacsService.openViewerByUid('1.2.3')).rejects.toThrow('There is no study with this number');
  // Still the one call from above: the failed lookup opened no window.
  expect(open).toHaveBeenCalledTimes(1);
});

test('an archive that is away or knows nothing is no empty archive', async () => {
  await world.fail({ server: 'pacs', mode: 'down' });
  await expect(pacsService.getStudiesIndex()).rejects.toThrow('The picture archive could not be reached');
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data: null }));
  await expect(pacsService.openViewerByUid('1.2.3')).rejects.toThrow('could not be found in PACS');
});

test.each([
  [`${VIEWER}/viewer/#study?uuid=1`, true],
  ['https://pictures.example.evil.example/viewer', false],
  ['http://pictures.example/viewer', false],
  ['/viewer', false],
])('%s takes the session along: %s', (address, isOwn) => {
  expect(pacsService.attachToken(address).includes(encodeURIComponent(token))).toBe(isOwn);
});
