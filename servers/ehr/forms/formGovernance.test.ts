import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';
import { harbour } from '#servers/sample/facilities';

async function people() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => void (await world.close()));
  const person = async (as: string) => {
    const { token } = await world.signIn(as);
    return async (method: string, path: string, body?: object) => {
      const answer = await fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      });
      return { status: answer.status, ...((await answer.json()) as { data: Fields; issues?: Fields[] }) };
    };
  };
  return {
    global: await person('platform'),
    local: await person('platform2'),
    hospital: await person('superadmin'),
  };
}

const draft = {
  sections: [{ key: 's1', title: 'Visit' }],
  fields: [{ code: 'seen', label: 'What was seen', type: 'text', section: 's1', order: 1 }],
  placements: [{ touchpoint: 'opd.triage', requirement: 'optional', frequency: 'unlimited' }],
};

type Ask = Awaited<ReturnType<typeof people>>['global'];
async function publishNew(ask: Ask, base: string, name: string) {
  const { data } = await ask('POST', base, { name });
  const form = `${base}/${String(data.id ?? data._id)}`;
  const saved = await ask('PUT', `${form}/draft`, { name, draftRevision: data.draftRevision, draft });
  const { draftRevision } = saved.data;
  return { form, published: await ask('POST', `${form}/publish`, { draftRevision, changeNote: 'First' }) };
}

test('a template of two countries reaches the hospitals there, and is theirs alone to change', async () => {
  const { global, local, hospital } = await people();
  const names = async () => {
    const { data } = await hospital('GET', '/library/templates?all=true');
    return (data.templates as { name: string }[]).map(({ name }) => name);
  };
  const { form, published } = await publishNew(local, '/library/builder', 'Island outreach');
  expect(published).toMatchObject({ status: 200, data: { status: 'published', version: 1 } });
  expect(await names()).toContain('Island outreach');
  const offered = { tiers: 'IIIII--', departmentCodes: [], countries: ['PG'] };
  expect((await local('PUT', `${form}/offered`, offered)).status).toBe(200);
  // Harbour is a regional hospital, the sixth tier.
  expect(await names()).not.toContain('Island outreach');
  expect((await local('PUT', `${form}/offered`, { ...offered, countries: [] })).status).toBe(403);

  const { data } = await global('GET', '/library/builder');
  const [shared] = data as unknown as { id: string }[];
  expect((await local('POST', `/library/builder/${shared?.id}/retire`)).status).toBe(403);
});

test('a hospital publishes nothing without the blocks of its country, or above its limits', async () => {
  const { local, hospital } = await people();
  const blocks = '/governance/countries/PG/blocks/opd.triage';
  await local('PUT', blocks, { blocks: ['STD_TB_SCREEN'] });
  const { published } = await publishNew(hospital, '/builder', 'Quick triage');
  expect(published.status).toBe(422);
  expect(JSON.stringify(published.issues)).toContain('STD_TB_SCREEN');
  await local('DELETE', blocks);
  const again = await publishNew(hospital, '/builder', 'Quick triage again');
  expect(again.published.status).toBe(200);

  const limits = { maxActiveForms: 1, maxFieldsPerForm: null, reason: 'Too many forms' };
  const { data } = await local('PUT', `/governance/limits/${harbour._id}`, limits);
  expect(data.applies).toEqual({ maxActiveForms: 1, maxFieldsPerForm: 300 });
  expect((await publishNew(hospital, '/builder', 'One more')).published.status).toBe(422);
});
