/*
 * Tests the review of possible duplicates over HTTP, against one test world that is opened before
 * all tests and closed after them. Each test puts in three events and the three pairs between them
 * under a prefix of its own, so the records of the other tests do not disturb its counts. Requests
 * go out with the token of a signed-in user, and the outcome is read both from the answers and
 * from the stored events.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
beforeAll(async () => {
  world = await openWorld();
});
afterAll(() => world.close());

const ABC = ['a', 'b', 'c'];

/** Three records that may be one patient, each pair naming the next one as its second. */
async function threeRecords(name: string, districts = ['MPL', 'MPL', 'MPL']) {
  const place = (at: number) => ({ countryCode: 'PG', regionCode: 'MOMASE', districtCode: districts[at] });
  const events = ABC.map((each, at) => ({ _id: `${name}-${each}`, ...place(at), countValue: 1 }));
  // The remainder closes the ring: a with b, b with c, c with a. Any two decisions therefore bear
  // on the third.
  const pairs = events.map(({ _id }, at) => ({
    _id: `${name}-${at}`,
    ...place(at),
    status: 'pending',
    flaggedAt: '2026-05-01',
    patientA: { name: ABC[at], facilityName: '' },
    patientB: { name: ABC[(at + 1) % 3], facilityName: '' },
    sourceEventId: _id,
    candidateEventId: events[(at + 1) % 3]!._id,
  }));
  await world.put('surveillance', 'events', events);
  await world.put('surveillance', 'pmi-reviews', pairs);
}

async function as(who: string) {
  const { token } = await world.signIn(who, 'surveillance');
  return async (path: string, body?: object) => {
    const response = await fetch(`${world.settings.surveillanceApiBaseUrl}/surveillance/pmi-reviews${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return (await response.json()) as { code?: string; data: Fields[] };
  };
}

// The codes are the refusals expected for each step, undefined where it goes through; the number
// says how many events still count. After a and b are rejected and b and c accepted, accepting c
// with a would join a and b after all, hence TOLD_APART and two events.
test.each([
  ['accept accept accept', [undefined, undefined, undefined], 1],
  ['accept accept reject', [undefined, undefined, 'ALREADY_ONE'], 1],
  ['reject accept accept', [undefined, undefined, 'TOLD_APART'], 2],
  ['accept defer reject', [undefined, undefined, undefined], 2],
])(
  '%s: nobody is lost, and nobody becomes one with whom they were told apart from',
  async (acts, codes, count) => {
    const name = acts.replaceAll(' ', '');
    await threeRecords(name);
    const ask = await as('epidemiologist');
    const answers: unknown[] = [];
    // One after another, because each answer depends on the decisions before it.
    for (const [at, action] of acts.split(' ').entries())
      answers.push((await ask(`/${name}-${at}/resolve`, { action })).code);
    expect(answers).toEqual(codes);
    const events = await world.records<Fields>('surveillance', 'events');
    expect(
      events.filter(({ _id, duplicateOf }) => String(_id).startsWith(name) && !duplicateOf),
    ).toHaveLength(count);
  },
);

test('whoever sees one district sees no record of another', async () => {
  await threeRecords('far', ['MPL', 'MPL', 'MPM']);
  const idsFor = async (who: string) =>
    (await (await as(who))('?limit=100')).data
      .map(({ _id }) => String(_id))
      .filter(id => id.startsWith('far'));
  // Only the first pair has both records in MPL. The other two include the third record, in MPM,
  // and so need somebody who sees both districts.
  expect(await idsFor('morobe')).toEqual(['far-0']);
  expect(await idsFor('momase')).toHaveLength(3);
});
