import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('a facility uses what its level gives, and every answer tells when that changes', async () => {
  const world = await openWorld({ sample: true });
  const person = async (as: string) => {
    const { token, facilityId } = await world.signIn(as);
    const ask = async (method: string, path: string, body?: object) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
      const answer = await fetch(world.settings.apiBaseUrl + path, {
        method,
        headers,
        body: JSON.stringify(body),
      });
      const version = Number(answer.headers.get('x-features-version'));
      return { status: answer.status, version, ...(await answer.json()) };
    };
    return { facilityId, ask };
  };
  const [authority, admin] = [await person('platform'), await person('admin')];
  const before = await admin.ask('GET', '/beds');
  expect(before.status).toBe(200);

  const level = `/level-authority/facilities/${admin.facilityId}/level`;
  const lower = { levelScheme: 'PNG_NHSS', serviceLevel: 2, reason: 'Ward closed' };
  expect((await admin.ask('PATCH', level, lower)).status).toBe(403);
  const { data } = await authority.ask('POST', `${level}/preview`, lower);
  expect(data.lost).toContainEqual({ featureKey: 'research', label: 'Research' });
  expect(data.keptReadOnly).toMatchObject([
    { featureKey: 'ipd' },
    { featureKey: 'beds' },
    { featureKey: 'operating_theatres' },
    { featureKey: 'catering' },
  ]);
  await authority.ask('PATCH', level, lower);
  const trail = await admin.ask('GET', '/activity-log?resource=Service%20level');
  expect(trail.data).toMatchObject([
    { reason: 'Ward closed', changes: [{ newValue: 'Community health post' }] },
  ]);

  // Patients still lie in the beds: they stay to be seen, but nothing is added.
  const after = await admin.ask('GET', '/beds');
  expect(after).toMatchObject({ status: 200, total: before.total });
  expect(after.version).toBeGreaterThan(before.version);
  expect(await admin.ask('POST', '/beds', { bedNumber: 'X' })).toMatchObject({
    status: 403,
    code: 'FEATURE_READ_ONLY',
    featureKey: 'beds',
  });
  const report = await authority.ask('GET', `/level-authority/gate-report?facilityId=${admin.facilityId}`);
  expect(report.data.rows).toMatchObject([{ featureKey: 'beds', route: 'POST /beds', count: 1 }]);
});
