import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';
import { governedFacilities } from '#servers/sample/authority';
import { clinic, harbour, hilltop } from '#servers/sample/facilities';

async function authority() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => void (await world.close()));
  const person = async (as: string) => {
    const { token, user } = await world.signIn(as);
    const ask = async (method: string, path: string, body?: object) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
      const answer = await fetch(world.settings.apiBaseUrl + path, {
        method,
        headers,
        body: JSON.stringify(body),
      });
      const { status } = answer;
      return { status, ...((await answer.json()) as { data: Fields; code?: string; message?: string }) };
    };
    return { ask, id: user.id };
  };
  return { world, global: await person('platform'), local: await person('platform2') };
}

const idOf = (name: string) => governedFacilities.find(each => each.name === name)?._id;

test('whoever governs two countries sees and changes nothing of a third', async () => {
  const { global, local } = await authority();
  const countries = async (who: typeof local) => {
    const { data } = await who.ask('GET', '/level-authority/facilities?limit=500');
    return [...new Set((data as unknown as { countryCode: string }[]).map(each => each.countryCode))].sort();
  };
  expect(await countries(local)).toEqual(['PG', 'WS']);
  expect(await countries(global)).toContain('FJ');
  const suva = `/level-authority/facilities/${idOf('Suva Bay Hospital')}`;
  const level = { levelScheme: 'UNIVERSAL', serviceLevel: 3, reason: 'Why not' };
  expect(await local.ask('PATCH', `${suva}/level`, level)).toMatchObject({ status: 403 });
  expect(
    await local.ask('PUT', '/level-authority/policy/tiers/3/beds', { availability: 'included' }),
  ).toMatchObject({
    status: 403,
  });
  // A facility stays within its country, whoever asks.
  const samoan = { levelScheme: 'WS_MOH', serviceLevel: 1, reason: 'By mistake' };
  const hill = `/level-authority/facilities/${hilltop._id}/level`;
  expect(await global.ask('PATCH', hill, samoan)).toMatchObject({ status: 422 });
});

test('nobody gives away more than they govern, and somebody always governs all', async () => {
  const { global, local, world } = await authority();
  const invited = { email: 'new@health.example', firstName: 'New', lastName: 'One', global: false };
  const invite = (countries: string[]) =>
    local.ask('POST', '/platform-admins/invitations', { ...invited, countries });
  expect((await invite(['PG', 'FJ'])).status).toBe(403);
  expect((await invite(['PG'])).status).toBe(201);
  // With two letters the one that was sent by mistake would still let somebody in.
  expect(await invite(['WS'])).toMatchObject({ status: 409, code: 'DUPLICATE' });
  const scope = { global: false, countries: ['PG'] };
  expect((await global.ask('PUT', `/platform-admins/${global.id}/scope`, scope)).status).toBe(422);
  expect((await global.ask('POST', `/platform-admins/${global.id}/remove`, {})).status).toBe(422);
  expect((await local.ask('PUT', `/platform-admins/${local.id}/scope`, { global: true })).status).toBe(403);
  // Whoever is sent away reads why.
  const away = { reason: 'Moved to another office' };
  expect((await global.ask('POST', `/platform-admins/${local.id}/remove`, away)).status).toBe(200);
  expect(await world.messages()).toContainEqual(
    expect.objectContaining({ text: expect.stringContaining(away.reason) }),
  );
});

test('a policy switches nothing off on which patients depend', async () => {
  const { global } = await authority();
  const beds = await global.ask('PUT', '/level-authority/policy/tiers/6/beds', {
    availability: 'unavailable',
  });
  expect(beds).toMatchObject({ status: 422, code: 'FEATURE_HAS_LIVE_DATA' });
  expect(beds.message).toContain(harbour.name);
  const cell = {
    templateCode: 'MED',
    canonicalTier: 6,
    organizationType: 'hospital',
    availability: 'unavailable',
  };
  expect(
    await global.ask('PUT', '/department-catalog/policy', { cells: [cell], reason: 'Test' }),
  ).toMatchObject({
    status: 422,
    code: 'POLICY_CHANGE_HAS_LIVE_DATA',
    facilities: [{ facilityName: harbour.name, departments: ['Internal Medicine'] }],
  });
  // Nothing stays of a refused change.
  const { data } = await global.ask('GET', '/department-catalog/policy?organizationType=hospital');
  expect(data.tierPolicy).toContainEqual({ templateCode: 'MED', canonicalTier: 6, availability: 'included' });
  expect(data.lastChanges).toEqual([]);
  // Whoever opens the matrix next reads why it is as it is.
  const included = { cells: [{ ...cell, availability: 'included' }], reason: 'Circular 9' };
  expect(await global.ask('PUT', '/department-catalog/policy', included)).toMatchObject({
    data: { lastChanges: [{ schemeCode: '', changeReason: 'Circular 9' }] },
  });
});

test('those who govern a country hear what its facilities ask for; a facility reads until when it has it', async () => {
  const { world, global, local } = await authority();
  const { token } = await world.signIn('superadmin');
  const here = async (method: string, path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { ...headers, 'x-facility-id': hilltop._id },
      body: JSON.stringify(body),
    });
    return (await answer.json()).data;
  };
  const { _id } = await here('POST', '/facility-features/me/requests', {
    featureKey: 'research',
    justification: 'Two trials begin in spring',
  });
  for (const person of [global, local]) {
    const { data } = await person.ask('GET', '/notifications?limit=1');
    expect(data).toMatchObject([{ message: 'Two trials begin in spring', data: { subtype: 'request' } }]);
  }
  const validTo = new Date(Date.now() + 86_400_000).toISOString();
  await global.ask('POST', `/level-authority/requests/${_id}/decision`, { decision: 'approve', validTo });
  const { features } = await here('GET', '/facility-features/me/details');
  expect(features).toContainEqual(
    expect.objectContaining({
      featureKey: 'research',
      reason: 'platform_exception',
      setting: expect.objectContaining({ validTo }),
    }),
  );
});

test('a granted wish stands in the audit trail of its facility, with who granted it and why', async () => {
  const { global, world } = await authority();
  const { data: wishes } = await global.ask('GET', '/level-authority/department-requests?status=pending');
  for (const { _id } of wishes as unknown as { _id: string }[]) {
    const decision = { decision: 'approve', note: 'Seen on the visit' };
    await global.ask('POST', `/level-authority/department-requests/${_id}/decision`, decision);
  }
  const trail = (await world.records('ehr', 'activity-log')).filter(
    each => each.reason === 'Seen on the visit' && each.userId === global.id,
  );
  expect(trail.map(each => [each.facilityId, each.resource]).sort()).toEqual([
    [clinic._id, 'Department'],
    [clinic._id, 'Department limit'],
  ]);
});

test('what was planned for a facility takes effect on its day, unless its level was decided anew before', async () => {
  const { global, world } = await authority();
  const level = (place: { _id: string }) => `/level-authority/facilities/${place._id}/level`;
  const to = (serviceLevel: number) => ({ levelScheme: 'PNG_NHSS', serviceLevel, reason: 'Gazette' });
  const planned = { ...to(3), effectiveFrom: '2999-01-01T00:00:00.000Z' };
  for (const place of [clinic, hilltop]) await global.ask('PATCH', level(place), planned);
  await global.ask('PATCH', level(clinic), to(1));
  const plans = await world.records<Fields & { _id: string }>('ehr', 'level-changes');
  const planOf = (place: { _id: string }) => plans.find(({ facilityId }) => facilityId === place._id)!;
  expect([planOf(clinic).status, planOf(hilltop).status]).toEqual(['cancelled', 'scheduled']);

  const due = { ...planOf(hilltop), effectiveFrom: '2020-01-01T00:00:00.000Z' };
  await world.put('ehr', 'level-changes', [due]);
  const { data } = await global.ask('GET', `/level-authority/facilities?search=${hilltop.name}`);
  expect(data).toMatchObject([{ levelLabel: 'Health centre', scheduledLevelChange: null }]);
  const after = (await world.records<Fields>('ehr', 'level-changes')).find(({ _id }) => _id === due._id);
  expect(after?.status).toBe('applied');
});

test('a department begins with the forms of its template', async () => {
  const { global, world } = await authority();
  const template = { code: 'TRAVEL', name: 'Travel Clinic', category: 'Medical', careSetting: 'Outpatient' };
  const reason = 'Ships call here';
  await global.ask('POST', '/department-catalog/templates', {
    ...template,
    defaultIntakeForms: ['travel_history'],
    tiers: { clinic: '-------', hospital: 'OOOOOOO' },
    reason,
  });
  const override = { override: 'force_enable', reason };
  await global.ask('PUT', `/level-authority/facilities/${hilltop._id}/departments/TRAVEL`, override);
  const made = (await world.records('ehr', 'departments')).find(each => each.templateCode === 'TRAVEL');
  expect(made).toMatchObject({ name: 'Travel Clinic', defaultIntakeForms: ['travel_history'] });
});

test('an exception ends with its day, and what was allowed by it ends too', async () => {
  const { global, world } = await authority();
  const paediatrics = `/level-authority/facilities/${clinic._id}/departments/PAED`;
  const override = { override: 'force_enable', reason: 'A visiting doctor' };
  const { data } = await global.ask('PUT', paediatrics, { ...override, expiresAt: new Date().toISOString() });
  const { entries } = data.catalogue as { entries: { code: string; department?: { state: string } }[] };
  expect(entries.find(({ code }) => code === 'PAED')?.department?.state).toBe('disabled');
  expect(await world.records('ehr', 'department-overrides')).toEqual([]);
});

test('a file of a thousand facilities is applied only as it was looked at', async () => {
  const { global, world } = await authority();
  const many = Array.from({ length: 1000 }, (_, index) => ({
    _id: `post-${index}`,
    name: `Post ${index}`,
    organizationType: 'clinic',
    countryCode: 'PG',
  }));
  await world.put('ehr', 'facilities', many);
  const csv = [
    'facilityName,levelScheme,serviceLevel',
    ...many.map(({ name }) => `${name},PNG_NHSS,L2`),
  ].join('\n');
  const { data } = await global.ask('POST', '/level-authority/imports/preview', { csv });
  expect(data.summary).toMatchObject({ change: 1000, error: 0 });
  // Somebody changes one of them meanwhile.
  const level = { levelScheme: 'PNG_NHSS', serviceLevel: 2, reason: 'By hand' };
  await global.ask('PATCH', '/level-authority/facilities/post-7/level', level);
  const apply = { csv, reason: 'Gazette', checksum: data.checksum, skipErrors: false };
  expect(await global.ask('POST', '/level-authority/imports', apply)).toMatchObject({ code: 'OLD_PREVIEW' });
});

test('a facility hears what a file or a changed scheme makes of its level, and why', async () => {
  const { global, world } = await authority();
  const schemes = '/level-authority/schemes';
  const { data: found } = await global.ask('GET', schemes);
  const { schemeCode, ...scheme } = (found as unknown as Fields[]).find(
    each => each.schemeCode === 'PNG_NHSS',
  )!;
  const held = await world.records<Fields & { _id: string }>('ehr', 'facility-features');
  const own = held.find(({ _id }) => _id === hilltop._id)!;
  await world.put('ehr', 'facility-features', [{ ...own, provisional: true }]);
  const csv = `facilityId,levelScheme,serviceLevel\n${hilltop._id},${own.levelScheme},${own.serviceLevel}`;
  const { data } = await global.ask('POST', '/level-authority/imports/preview', { csv });
  const apply = { csv, reason: 'Gazette 14', checksum: data.checksum };
  expect(await global.ask('POST', '/level-authority/imports', apply)).toMatchObject({
    data: { confirmed: 1 },
  });
  const history = await global.ask('GET', `/level-authority/facilities/${hilltop._id}/history`);
  expect(history.data).toMatchObject({ 0: { reason: 'Gazette 14', source: 'import' } });

  const levels = (scheme.levels as Fields[]).map(level =>
    level.levelValue === own.serviceLevel
      ? { ...level, canonicalTier: Number(level.canonicalTier) + 1 }
      : level,
  );
  const saved = await global.ask('PUT', `${schemes}/${schemeCode}`, {
    ...scheme,
    levels,
    reason: 'Circular 12',
  });
  expect(saved).toMatchObject({ status: 200, data: { changeReason: 'Circular 12' } });
  const told = (await world.records<Fields>('ehr', 'notifications')).filter(
    each => each.facilityId === hilltop._id,
  );
  expect(told.map(each => each.message)).toEqual(
    expect.arrayContaining(['Gazette 14', expect.stringMatching(/Circular 12$/)]),
  );
});
