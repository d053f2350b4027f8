/*
 * Checks how entered values travel from a form to the server's records, and who has to be told of
 * them on the way. Each test finds a sample row, builds an entry from it as an open form would
 * hold it, and hands that to saveResults. In between, the world is changed: one path fails, the
 * whole server is down, or a colleague saves or rejects something. The entry has to be built
 * before such a change, because it stands for what the person knew. What was saved while the
 * server was down waits in a queue until the world is healed and syncPending sends it.
 */
import { beforeEach, expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { lisClient } from '#core/lab/lisClient';
import { db } from '#core/offline/database';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { startLabWork } from '#ui/testing/startLabWork';
import { loadSamples } from '../collection/loadSamples';
import {
  isCompleted,
  needsSample,
  type SampleRow,
  takesCorrection,
  takesResults,
} from '../collection/sampleRules';
import { labRequestsService } from '../services/labRequestsService';
import { linesOfRequest, withResults } from './resultRules';
import { saveResults } from './saveResults';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startLabWork('scientist'));
});

/**
 * Loads the rows anew at each call; a row found before a save still shows the old state and has to
 * be looked up again.
 */
const find = async (fits: (row: SampleRow) => boolean) => (await loadSamples()).rows.find(fits)!;

/**
 * Puts the same value on all lines of the request: '4' is typed for Potassium, Sodium and
 * Creatinine alike. The results are fetched here, so two entries made one after the other, with no
 * save between them, are two forms that know the same.
 */
async function entered({ requestId, tests, testLabel, collectionTime }: SampleRow, value: string) {
  const plain = linesOfRequest(tests, testLabel, {});
  const lines = withResults(plain, await labRequestsService.getResults(requestId));
  const typed = lines.map(line => ({ ...line, value }));
  return { requestId, notes: '', equipmentId: '', collectedAt: collectionTime, lines: typed };
}
const isOfSample =
  ({ requestId }: SampleRow) =>
  (result: Held) =>
    result.requestId === requestId;
/**
 * The label is compared whole and in this order, so the tests can count on three results and on
 * Potassium being the first.
 */
const hasThree = (row: SampleRow) => takesResults(row) && row.testLabel === 'Potassium, Sodium, Creatinine';

test('a critical value that was saved is told, though the next one fails; saving again finishes the rest', async () => {
  const sample = await find(hasThree);
  const entry = await entered(sample, '1,0');
  const results = await labRequestsService.getResults(sample.requestId);
  // Only the second result fails. Potassium is saved before it and gives a notice, so saveResults
  // returns the failure along with that notice instead of throwing.
  await world.fail({
    server: 'lis',
    mode: 'status',
    status: 500,
    path: `/laboratory/results/${results[1]!._id}`,
  });
  const first = await saveResults(entry);
  // '1,0' was typed and '1' is told: the notice carries the value as it is saved, not as it was
  // entered.
  expect(first.notices).toMatchObject([{ testName: 'Potassium', value: '1', flag: 'CRITICAL LOW' }]);
  expect(first.failure).toBeTruthy();

  await world.heal();
  // Told in the meantime, it stays told: only the rest is sent and has to be told.
  await labRequestsService.notifyDoctorCritical(first.notices[0]!.resultId, {
    notifiedTo: 'Dr. Okuk',
    method: 'phone',
  });
  // Potassium is already held and somebody was told, so it gives no second notice. A list in
  // toMatchObject has to agree in length too, so Sodium is the only one.
  expect(await saveResults(entry)).toMatchObject({ notices: [{ testName: 'Sodium' }] });
  const open = await labRequestsService.getCriticalValues();
  const own = open.filter(value => value.requestId === sample.requestId);
  expect(own.map(({ testName }) => testName)).toEqual(['Sodium']);
  expect(isCompleted(await find(({ requestId }) => requestId === sample.requestId))).toBe(true);
});

test('a value for which the server has no record is not passed off as saved', async () => {
  const entry = await entered(await find(hasThree), '4');
  // The fourth line is a copy without a record of its own. The three real ones are saved, and what
  // is left over is named in the failure.
  const lines = [...entry.lines, { ...entry.lines[0]!, key: 'x', testName: 'Ferritin', resultId: undefined }];
  expect(await saveResults({ ...entry, lines })).toMatchObject({
    failure: expect.stringMatching(/Ferritin/),
  });
});

test('without a connection a critical value is told all the same, and nothing is taken or measured twice', async () => {
  const sample = await find(hasThree);
  const waiting = await find(needsSample);
  const entry = await entered(sample, '999');
  await world.fail({ server: 'lis', mode: 'down' });
  // No server has judged the value here; the notice comes from what the line itself shows as
  // critical.
  expect((await saveResults(entry)).notices.map(({ testName }) => testName)).toContain('Potassium');
  // The server gave the barcode, and died before anything else was heard of it.
  const taken = { barcode: 'LAB26100012', sampleType: 'Serum', notes: 'Left arm' };
  await labRequestsService.collectSample(waiting.requestId, taken);
  // Still without a connection: the rows already have to count what waits in the queue, or the
  // work would be offered a second time.
  expect(isCompleted(await find(({ requestId }) => requestId === sample.requestId))).toBe(true);
  expect(needsSample(await find(({ requestId }) => requestId === waiting.requestId))).toBe(false);

  await world.heal();
  await lisClient.syncPending();
  expect(await db.syncQueue.count()).toBe(0);
  const samples = await world.records('lis', 'samples');
  // One entry in the list means exactly one sample for this request, although the server had given
  // the barcode before. The typed note stays in front, and the time of collection is added behind
  // it.
  expect(samples.filter(({ requestId }) => requestId === waiting.requestId)).toMatchObject([
    { ...taken, notes: expect.stringMatching(/^Left arm. Collected .*20.*:..$/) },
  ]);
  const requests = await world.records('lis', 'requests');
  expect(requests.find(({ _id }) => _id === sample.requestId)).toMatchObject({ status: 'completed' });
});

test('what was measured while a control had failed is in doubt, also where it arrives after the repair', async () => {
  const sample = await find(hasThree);
  const entry = await entered(sample, '4');
  const own = async () => (await world.records('lis', 'results')).filter(isOfSample(sample));
  const { laboratoryId, testId } = (await own()).find(({ testCode }) => testCode === 'K')!;
  // The status serves as the id, so the failed and the passed run are two records and the later
  // one does not replace the earlier. With a mean of 4 and a deviation of 0.1, a control of 9 lies
  // above 4.2 and is flagged; one of 4 is not.
  const measure = (status: string, value: number) =>
    world.put('lis', 'qc-runs', [
      {
        _id: status,
        laboratoryId,
        testId,
        testName: 'Potassium',
        equipmentId: 'analyser',
        status,
        runDate: toIsoDay(new Date()),
        targetMean: 4,
        targetSd: 0.1,
        results: [{ value, flagged: value > 4.2, measuredAt: new Date().toISOString() }],
      },
    ]);
  // The order is the point: the control fails, the values are saved offline, the control passes,
  // and only then do the values arrive. Judged by the moment of arrival, Potassium would look
  // fine.
  await measure('failed', 9);
  await world.fail({ server: 'lis', mode: 'down' });
  await saveResults(entry);
  await measure('passed', 4);
  await world.heal();
  await lisClient.syncPending();
  expect((await own()).map(({ testCode, status }) => [testCode, status === 'verified'])).toEqual([
    ['K', false],
    ['NA', true],
    ['CREA', true],
  ]);
});

test('who was told of a critical value hears that it was wrong', async () => {
  const sample = await find(hasThree);
  const requestId = sample.requestId;
  await saveResults(await entered(sample, '9'));
  const done = await find(row => row.requestId === requestId);
  expect(takesCorrection(done)).toBe(true);
  // Fetches the results at each call, so every correction starts from the value saved last. Only
  // Potassium is changed; the other lines keep what they had.
  const again = async (value: string) => {
    const results = await labRequestsService.getResults(requestId);
    const lines = withResults(linesOfRequest(done.tests, '', {}), results, done.collectionTime);
    const typed = lines.map(line => (line.testName === 'Potassium' ? { ...line, value } : line));
    return saveResults({
      requestId,
      notes: '',
      equipmentId: '',
      collectedAt: done.collectionTime,
      lines: typed,
    });
  };
  expect((await again('9.5')).notices).toContainEqual(
    expect.objectContaining({
      testName: 'Potassium',
      value: '9.5',
      flag: 'CRITICAL HIGH',
      before: '9 mmol/L',
    }),
  );
  // 4.1 is not critical, so the flag is empty, yet there is a notice because 9.5 was critical
  // before. From 4.1 to 4.2 neither value is, and nobody needs to hear of it.
  expect((await again('4.1')).notices).toContainEqual(
    expect.objectContaining({ testName: 'Potassium', value: '4.1', flag: '', before: '9.5 mmol/L' }),
  );
  expect((await again('4.2')).notices.map(({ testName }) => testName)).not.toContain('Potassium');
  await labRequestsService.dispatchResult(requestId, { method: 'fhir' });
  await expect(again('4.3')).rejects.toThrow('were sent already');
});

test('what a colleague has saved since the form was opened is not overwritten unseen', async () => {
  const sample = await find(hasThree);
  // Both entries are made before either is saved, as with two forms open at the same time.
  const [mine, theirs] = [await entered(sample, '4'), await entered(sample, '5')];
  await saveResults(theirs);
  await expect(saveResults(mine)).rejects.toThrow('Linda Vele has saved Potassium 5 mmol/L meanwhile.');
});

test('nothing is kept of a sample that was given up while the form was open', async () => {
  const sample = await find(hasThree);
  const entry = await entered(sample, '5.9');
  await labRequestsService.rejectSpecimen(sample.requestId, { condition: 'mislabelled' });
  await expect(saveResults(entry)).rejects.toThrow('This sample was rejected meanwhile (mislabelled)');
  // Also where another one was taken since, and by a page that does not look.
  const [result] = await labRequestsService.getResults(sample.requestId);
  // Goes past saveResults and its check of the sample, straight to the service, which has to
  // refuse by itself.
  const values = { values: { result: 5.9 }, fieldFlags: {} };
  await expect(labRequestsService.saveResultValues(result!._id, values)).rejects.toThrow('was given up');
  // With a new sample the request may no longer count as rejected. The entry knows of no earlier
  // rejection, though, and the time of one on the request gives it away.
  await labRequestsService.collectSample(sample.requestId, { barcode: 'LAB77', sampleType: 'Serum' });
  await expect(saveResults(entry)).rejects.toThrow('rejected meanwhile');
});

test('results that waited on this device do not overwrite what a colleague has found since', async () => {
  const sample = await find(hasThree);
  const entry = await entered(sample, '4.4');
  const [potassium] = await labRequestsService.getResults(sample.requestId);
  await world.fail({ server: 'lis', mode: 'down' });
  await saveResults(entry);
  // The connection is back, but the queue is sent only below, which leaves room for the
  // colleague's values to get there first.
  await world.heal();
  const held = (await world.records('lis', 'results')).find(({ _id }) => _id === potassium!._id)!;
  const theirs = { ...held, values: { result: 6.9 }, isCritical: true, enteredByName: 'Moses Hane' };
  // Leaves out the first result and takes the second. It gets 4.4, the same value that waits in
  // the queue, while Potassium differs with 6.9 against 4.4.
  const [, sodium] = await world.records('lis', 'results').then(all => all.filter(isOfSample(sample)));
  await world.put('lis', 'results', [theirs, { ...sodium, values: { result: 4.4 } }]);
  await lisClient.syncPending();
  const now = (await world.records('lis', 'results')).find(({ _id }) => _id === potassium!._id);
  expect(now?.values).toEqual({ result: 6.9 });
  // Nor does their author answer for a value that they never saw.
  expect(now?.status).toBe(held.status);
  const refused = getRefusedWrites().map(({ about, message }) => `${about.action}: ${message}`);
  // Where both have found the same, there is nothing to decide.
  expect(refused).toEqual([
    expect.stringMatching(/^Potassium: result: .*value 6.9 \(before: none\).*Moses Hane/),
    expect.stringMatching(/^Potassium: result completed: /),
    expect.stringMatching(/^Potassium: result verified: /),
  ]);
});
