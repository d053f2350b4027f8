/*
 * Runs decidePair against a test server and shows when a decision is sent, refused or taken as
 * already made. Each test finds its pair in the review queue by the first patient's name, decides,
 * and then looks at the stored record. Lost answers are played by cutting one request to /resolve.
 */
import { beforeEach, expect, it } from 'vitest';
import { localCache } from '#core/cache/localCache';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { decidePair } from './decidePair';
import { type PatientIdentityPair, patientIdentityPairOf } from './patientIdentityPair';
import { surveillanceApiClient as client } from './surveillanceApiClient';
import { clearSurveillanceSession } from './surveillanceSession';

let world: TestWorld;
beforeEach(async () => {
  world = await startPage();
  clearSurveillanceSession();
  localCache.setFacilityIdGetter(() => 'officer');
  await client.login('surveillance', 'Hospital1!');
});

/**
 * A pair that is not in the queue gives undefined in spite of the type, and the test then fails
 * where it is used.
 */
const pairNamed = async (name: string): Promise<PatientIdentityPair> =>
  patientIdentityPairOf
    .list(await client.getPmiReviewQueue({ limit: 100 }))
    .find(pair => pair.patientA.name === name)!;
/**
 * Reads the server's records directly, not through the client under test.
 */
const held = async ({ _id }: PatientIdentityPair) =>
  (await world.records<Fields>('surveillance', 'pmi-reviews')).find(pair => pair._id === _id);

/**
 * Sends its request with a token of its own and past the client, so the page learns of the
 * decision only by reading the pair again.
 */
async function colleagueDecides({ _id }: PatientIdentityPair, decision: object) {
  const { token } = await world.signIn('epidemiologist', 'surveillance');
  await fetch(`${world.settings.surveillanceApiBaseUrl}/surveillance/pmi-reviews/${_id}/resolve`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify(decision),
  });
}

it('does not merge two people whom a colleague has told apart since', async () => {
  const shown = await pairNamed('Joseph Wari');
  await colleagueDecides(shown, { action: 'reject' });
  await expect(decidePair(shown, { action: 'accept' })).rejects.toMatchObject({
    status: 409,
    message: expect.stringMatching(/^Paul Warom has decided about this pair meanwhile: rejected\./),
  });
  // The merge was refused before it was sent, so the colleague's decision still stands.
  expect(await held(shown)).toMatchObject({ status: 'rejected' });
  // Whoever has seen that may decide otherwise.
  await decidePair(await pairNamed('Joseph Wari'), { action: 'defer' });
  expect(await held(shown)).toMatchObject({ status: 'deferred', resolvedByName: 'Esther Lavo' });
});

it('says that a decision may have arrived, and takes the second press for the same one', async () => {
  const shown = await pairNamed('Lucy Kaupa');
  await world.fail({ server: 'surveillance', mode: 'cut', path: '/resolve', times: 1 });
  await expect(decidePair(shown, { action: 'accept' })).rejects.toThrow('the server may have heard it');
  // The cut took only the answer: the server had already stored the decision.
  expect(await held(shown)).toMatchObject({ status: 'accepted' });
  // The same old view and the same decision: the pair now has the very status that this decision
  // leads to, so decidePair returns without an error.
  await decidePair(shown, { action: 'accept' });
  expect(await held(shown)).toMatchObject({ status: 'accepted' });
});

it('decides anew what was decided alike before, also where both answers were lost', async () => {
  // Reads the pair anew each time, so no decision is refused for resting on an old view.
  const decide = async (action: 'reject' | 'defer') => decidePair(await pairNamed('Joseph Wari'), { action });
  for (const action of ['reject', 'defer'] as const) {
    await world.fail({ server: 'surveillance', mode: 'cut', path: '/resolve', times: 1 });
    await decide(action).catch(() => {});
  }
  // The pair stands at deferred now. Sent under the identifier of the first rejection, this one
  // would be answered as a repetition and the pair would stay deferred.
  await decide('reject');
  expect(await held(await pairNamed('Joseph Wari'))).toMatchObject({ status: 'rejected' });
});
