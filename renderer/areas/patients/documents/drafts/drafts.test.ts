/*
 * Runs the review drafts through edits, saves and sign-out against a test server that can be made
 * slow, unreachable or refusing. Every test starts with a signed-in user whose queue has been
 * refreshed, so the discharge document is already on the device. Edits go in through editDraft and
 * leave through syncDraft, and the pulse value is then compared between the device and the server.
 * The helpers share the user and document set before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { setAuthToken } from '#core/http/request';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { countOtherWork, sendOtherWork } from '#core/offline/otherWork';
import { setSyncUserGetter } from '#core/offline/syncUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import type { ReviewDraft } from '../../services/documentReviewRecord';
import { assignReviewer, fetchReview, saveReviewDraft } from '../../services/documentReviewService';
import {
  editDraft,
  forgetDraft,
  forgetReviewCopies,
  isKeptOnDevice,
  listDrafts,
  readDraft,
  storeServerCopy,
} from './deviceDrafts';
import { savePayload, writeField } from './draftRules';
import { readReviewFile, SCAN } from './reviewFiles';
import { refreshReviewQueue } from './reviewQueue';
import { keepMine, syncDraft } from './syncDraft';
import { watchReviewDrafts } from './watchDrafts';

let world: TestWorld;
let user: { id: string; facilityId: string };
let documentId: string;
const vitals = 'vitals-3';

/**
 * Waiting for kept matters: refreshReviewQueue hands over the items while copies and scans are
 * still being stored, and a test that read the device at once could find nothing.
 */
async function refresh(as: { id: string } = user) {
  const { items, kept } = await refreshReviewQueue(as);
  await kept;
  return items;
}

beforeEach(async () => {
  const work = await startWork('frontdesk');
  world = work.world;
  user = { ...work.user, facilityId: work.facilityId };
  const items = await refresh();
  documentId = items.find(item => item.fileName?.startsWith('Discharge'))!.documentId;
});
afterEach(async () => {
  for (const record of listDrafts()) await forgetDraft(record.documentId);
  await world.close();
  await NetworkAvailabilityMonitor.forceCheck();
});

const pulseOf = (draft: ReviewDraft) =>
  draft.instances
    .find(({ instanceId }) => instanceId === vitals)
    ?.fields.find(({ code }) => code === 'heartRate')?.value;
const type = (value: string) => editDraft(documentId, writeField(vitals, 'heartRate', value));
const onServer = async () => pulseOf((await fetchReview(documentId)).draft);
/**
 * Counts requests that reached the server, so a test can wait until a save is truly under way
 * before it changes the draft again.
 */
const saves = async () => (await world.requests('ehr')).filter(({ path }) => path.endsWith('/draft'));

/** Another reviewer writes 99 over the revision that we began from. */
async function somebodyElse() {
  // Saving on the revision just fetched makes this save acceptable to the server, and any draft
  // still based on the older revision then meets a conflict.
  const { draft, revision = 0 } = await fetchReview(documentId);
  await saveReviewDraft(documentId, savePayload(writeField(vitals, 'heartRate', '99')(draft), revision));
}

test('documents and their scans are had offline; edits made there are sent later', async () => {
  expect((await readReviewFile(documentId, SCAN))?.contentType).toBe('application/pdf');
  await world.fail({ server: 'ehr', mode: 'down' });
  const items = await refresh();
  expect(items).toContainEqual(
    expect.objectContaining({ documentId, offline: true, permissions: { canEdit: true, canAssign: false } }),
  );
  type('88');
  expect(await syncDraft(documentId)).toEqual({ outcome: 'offline' });
  await world.heal();
  // While isOnline is false, syncDraft answers offline without sending anything, so the connection
  // has to be checked again after the server returns.
  await NetworkAvailabilityMonitor.forceCheck();
  expect(await syncDraft(documentId)).toMatchObject({ outcome: 'saved' });
  expect(await syncDraft(documentId)).toMatchObject({ outcome: 'clean' });
  expect(await onServer()).toBe('88');
});

test('what is typed while a save runs is kept and sent next, without a conflict', async () => {
  type('88');
  await world.fail({ server: 'ehr', mode: 'slow', path: '/draft', times: 1 });
  const saving = syncDraft(documentId);
  // Typing 89 before the first request has left would put it into that same save, and nothing
  // would be tested.
  await vi.waitFor(async () => expect(await saves()).toHaveLength(1));
  type('89');
  // inTurn holds this call back until the first save has settled. It then rereads the draft, and
  // so finds 89 together with the new base revision.
  const second = syncDraft(documentId);
  await world.heal();
  await saving;
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('89');
  expect(await second).toMatchObject({ outcome: 'saved', record: { dirty: false } });
  expect(await onServer()).toBe('89');
});

test('what another reviewer saves right after our save is not lost to what we typed meanwhile', async () => {
  type('88');
  await world.fail({ server: 'ehr', mode: 'slow', path: '/review', method: 'GET', times: 1 });
  const saving = syncDraft(documentId);
  await vi.waitFor(async () => expect(await saves()).toHaveLength(1));
  // The save has been answered by now and only the reading after it hangs. If the other reviewer's
  // revision from that reading became our base, 89 would silently overwrite 99; send therefore
  // prefers the revision with which its own save was answered.
  await vi.waitFor(async () => expect((await world.requests('ehr')).at(-1)?.method).toBe('GET'));
  type('89');
  await somebodyElse();
  await world.heal();
  await saving;
  expect(await syncDraft(documentId)).toMatchObject({ outcome: 'conflict' });
  expect(await onServer()).toBe('99');
});

test('an answer that was under way during our save does not bring back what was there before', async () => {
  const before = await fetchReview(documentId);
  type('88');
  await syncDraft(documentId);
  // The answer fetched before the save carries the older revision, so it must not replace the copy
  // that the save has settled.
  storeServerCopy(documentId, before, user.id);
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('88');
});

test('another reviewer’s save is a conflict, until one version is chosen', async () => {
  type('88');
  await somebodyElse();
  const result = await syncDraft(documentId);
  // The draft was based on revision 1 and the server is at 2. No earlier save went unanswered, so
  // isOwnSave finds nothing to compare and the refusal stands.
  expect(result).toMatchObject({ outcome: 'conflict', refusal: { code: 'DRAFT_CHANGED', revision: 2 } });
  expect(await onServer()).toBe('99');
  // Sending on the refused revision 2 as the base is what lets our 88 replace 99.
  await keepMine(documentId, 2);
  expect(await onServer()).toBe('88');
  expect(readDraft(documentId)?.dirty).toBe(false);
});

test('our own save whose answer was lost is no conflict', async () => {
  type('88');
  await world.fail({ server: 'ehr', mode: 'cut', path: '/draft', times: 1 });
  expect(await syncDraft(documentId)).toEqual({ outcome: 'offline' });
  await NetworkAvailabilityMonitor.forceCheck();
  type('89');
  // The save of 89 is refused because the base is out of date. The server's content equals the
  // unanswered 88, so isOwnSave returns its revision and 89 is sent again on top of that.
  expect(await syncDraft(documentId)).toMatchObject({ outcome: 'saved' });
  expect(await onServer()).toBe('89');
});

test('other refusals are errors with the server’s words', async () => {
  type('88');
  await world.fail({
    server: 'ehr',
    mode: 'status',
    status: 409,
    path: '/draft',
    body: { message: ['a', 'b'] },
  });
  // A 409 counts as a conflict only with the code DRAFT_CHANGED; this body has none, so its list
  // of messages is joined into one text.
  expect(await syncDraft(documentId)).toEqual({ outcome: 'error', message: 'a, b' });
});

test('a newer revision replaces a clean copy but not unsent edits', async () => {
  await somebodyElse();
  await refresh();
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('99');
  type('70');
  await somebodyElse();
  await refresh();
  // The server has reached revision 3, but the dirty record stays on 2: taking over the newer
  // number would hide the conflict from the next save.
  expect(readDraft(documentId)).toMatchObject({ dirty: true, serverRevision: 2 });
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('70');
});

test('after signing out only unsent edits are left, and only for their author', async () => {
  type('88');
  // Picked before the copies are forgotten, as it can no longer be found in the list afterwards.
  const other = listDrafts().find(record => record.documentId !== documentId)!.documentId;
  forgetReviewCopies();
  localCache.clearAllCachedData();
  expect(readDraft(other)).toBeUndefined();
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('88');
  await vi.waitFor(async () => expect(await readReviewFile(documentId, SCAN)).toBeUndefined());

  const admin = await world.signIn('admin');
  setAuthToken(admin.token);
  await assignReviewer(documentId, admin.user.id);
  // The record on the device belongs to somebody else, so keepOnDevice drops it and fetches
  // afresh. The unsent 88 never reached the server, which still says 84 /min.
  await refresh(admin.user);
  expect(readDraft(documentId)).toMatchObject({ userId: admin.user.id, dirty: false });
  expect(pulseOf(readDraft(documentId)!.draft)).toBe('84 /min');
});

test('edits left behind without a connection go out with the next look at the queue, or before signing out', async () => {
  watchReviewDrafts();
  // unsentDrafts lists only the drafts of the sync user; without this getter the count would not
  // find this one.
  setSyncUserGetter('ehr', () => user.id);
  type('88');
  await refresh();
  expect(await onServer()).toBe('88');
  type('89');
  expect(countOtherWork()).toBe(1);
  // Drafts are sent here only when forced; otherwise they are left to the review queue.
  await sendOtherWork(true);
  expect(countOtherWork()).toBe(0);
  expect(await onServer()).toBe('89');
});

test('a nearly full device keeps an edit in the place of the copy', async () => {
  const copy = `review_copy_${documentId}`;
  const size = JSON.stringify(localCache.getData(copy)).length;
  // Leaves little more than the room of one copy, so the edited draft has to take the copy's
  // place.
  const small = new MemoryStorage(size + 2_000);
  vi.stubGlobal('localStorage', small);
  localStorage.setItem('velto_facility_id', user.facilityId);
  expect(localCache.setData(copy, readDraft(documentId))).toBe(true);
  type('88');
  expect(isKeptOnDevice(documentId)).toBe(true);
});

test('a device without room keeps nothing, yet the edit is sent', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage(0));
  type('88');
  expect(isKeptOnDevice(documentId)).toBe(false);
  // The edit can still be read for sending although the storage took none of it.
  expect(await syncDraft(documentId)).toMatchObject({ outcome: 'saved' });
  expect(await onServer()).toBe('88');
});
