import { afterAll, beforeAll, expect, test } from 'vitest';
import { routeOf, type SurveillanceCall } from '#areas/surveillance/services/surveillanceRoutes';
import type { Fields } from '#core/kit/answers';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
beforeAll(async () => {
  world = await openWorld({ sample: true });
});
afterAll(() => world.close());

async function as(name: string) {
  const { token } = await world.signIn(name, 'surveillance');
  return async (call: SurveillanceCall, body?: object, id = '') => {
    const { method, path } = routeOf(call);
    const query = method === 'GET' ? `?${new URLSearchParams(body as Record<string, string>)}` : '';
    const response = await fetch(world.settings.surveillanceApiBaseUrl + path.replace(':id', id) + query, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: method === 'GET' || method === 'DELETE' ? undefined : JSON.stringify(body ?? {}),
    });
    const { data, code, message } = (await response.json()) as {
      data: never;
      code?: string;
      message?: string;
    };
    return { status: response.status, data, code, message };
  };
}

test('two records become one patient once, by somebody who may decide, and the case counts once', async () => {
  const [officer, analyst, viewer, samoa] = await Promise.all(
    ['surveillance', 'epidemiologist', 'reporter', 'samoa'].map(as),
  );
  const queue = (await officer!('getPmiReviewQueue', { status: 'pending', limit: '50' })).data as Fields[];
  expect(queue).toHaveLength(12);
  const pair = queue.find(each => (each.patientA as Fields).name === 'Lucy Kaupa')!;
  const id = String(pair._id);
  const event = async (eventId = pair.candidateEventId) =>
    (await officer!('getEventById', {}, String(eventId))).data as Fields;
  const told = [await event(pair.sourceEventId), await event()];
  const [first, last] = told.map(({ eventDate }) => String(eventDate)).sort();
  const reported = async () => {
    const asked = { frequency: 'weekly', periodStart: first, periodEnd: last };
    const { reportIds } = (await officer!('generateReports', asked)).data as { reportIds: string[] };
    const files = await Promise.all(reportIds.map(id => officer!('exportReport', { format: 'csv' }, id)));
    const counts = files.flatMap(({ data }) => (data as { data: string }).data.match(/(?<=,)\d+/g) ?? []);
    return counts.reduce((sum, count) => sum + Number(count), 0);
  };
  const before = await reported();

  expect((await viewer!('resolvePmiReview', { action: 'accept' }, id)).status).toBe(403);
  expect((await samoa!('resolvePmiReview', { action: 'accept' }, id)).status).toBe(404);
  expect((await analyst!('resolvePmiReview', { action: 'defer' }, id)).status).toBe(200);
  expect(await reported()).toBe(before);
  expect((await analyst!('resolvePmiReview', { action: 'accept' }, id)).status).toBe(200);
  expect(await officer!('resolvePmiReview', { decision: 'rejected' }, id)).toMatchObject({
    status: 409,
    code: 'ALREADY_DECIDED',
    message: 'Paul Warom has decided about this pair already: accepted',
  });

  expect(told).toMatchObject([{ countValue: 1 }, { countValue: 1 }]);
  expect(await reported()).toBe(before + 1);
  await officer!('reprocessLateSync', { startDate: first, endDate: last });
  expect(await event()).toMatchObject({ countValue: 0, duplicateOf: pair.sourceEventId });
  const later = { startDate: '2099-01-01', endDate: '2099-01-02' };
  expect((await officer!('reprocessLateSync', later)).status).toBe(404);
});

test('what is counted in the whole country is changed only by those who are responsible for it', async () => {
  const [district, national] = await Promise.all(['morobe', 'epidemiologist'].map(as));
  const [programme] = await world.records('surveillance', 'programmes');
  const id = programme!._id;
  expect((await district!('deactivateProgramme', {}, id)).status).toBe(403);
  const mapping = { icd10Code: 'A39', programCode: programme!.code, indicatorCode: 'MENINGITIS' };
  expect((await district!('createSyndromeMapping', mapping)).status).toBe(403);
  expect((await national!('deactivateProgramme', {}, id)).status).toBe(200);
});

test.each([
  ['getProgrammes', 'deactivateProgramme', {}],
  ['getProgrammes', 'updateProgramme', { name: 'Changed', countryCode: 'PG' }],
  ['getProgrammes', 'createProgramme', { name: 'New', code: 'NEW' }],
  ['listIndicators', 'updateIndicator', { name: 'Changed' }],
  ['listSyndromeMappings', 'deleteSyndromeMapping', {}],
  ['getReportCards', 'createReportTemplate', { name: 'New', frequency: 'weekly' }],
  ['getAlertRules', 'deleteAlertRule', {}],
  ['getAlerts', 'acknowledgeAlert', {}],
] as const)('%s: what Samoa does with %s changes nothing in Papua New Guinea', async (list, act, body) => {
  const [national, samoa] = await Promise.all(['epidemiologist', 'samoa'].map(as));
  const before = (await national!(list, {})).data as Fields[];
  const own = (await samoa!(list, {})).data;
  const { status } = await samoa!(act, body, String(before[0]?._id));
  expect((await national!(list, {})).data).toEqual(before);
  // What is Papua New Guinea's alone stays closed; of what both have Samoa gets its own.
  const isClosed = list.startsWith('getAlert');
  expect(status === 403).toBe(isClosed);
  if (!isClosed) expect((await samoa!(list, {})).data).not.toEqual(own);
});

test('nobody lets others see more than they see themselves, or takes the access from themselves', async () => {
  const [region, national, analyst] = await Promise.all(['momase', 'surveillance', 'epidemiologist'].map(as));
  const invite = (email: string, geoLevel: string, geoCodes: string[], role = 'Viewer') =>
    region!('inviteMinistryUser', { email, fullName: 'A B', roles: [role], geoLevel, geoCodes });
  expect(await invite('a@x.pg', 'country', [])).toMatchObject({ status: 403, code: 'OUTSIDE_SCOPE' });
  expect(await invite('a@x.pg', 'district', ['NCD'])).toMatchObject({ status: 403, code: 'OUTSIDE_SCOPE' });
  expect((await invite('a@x.pg', 'district', ['MPL'], 'Super Admin')).status).toBe(403);
  expect((await invite('a@x.pg', 'district', ['MPL'])).status).toBe(200);
  expect(await invite('a@x.pg', 'district', ['MPL'])).toMatchObject({ status: 409, code: 'EMAIL_TAKEN' });
  expect((await analyst!('listMinistryUsers', {})).status).toBe(403);
  // Whoever is responsible for Samoa opens Samoa alone, whatever the address says.
  const { token } = await world.signIn('samoa', 'surveillance');
  const abroad = await fetch(
    `${world.settings.surveillanceApiBaseUrl}${routeOf('inviteMinistryUser').path}?countryCode=PG`,
    {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ email: 'b@x.ws', fullName: 'A B', roles: ['Admin'], geoLevel: 'country' }),
    },
  );
  expect(abroad.status).toBe(403);

  const people = (await national!('listMinistryUsers', { search: 'Esther' })).data as Fields[];
  const own = String(people[0]?.id);
  // The figures on her own page are those of one country at a time.
  expect(people).toMatchObject([{ country: 'Papua New Guinea and Samoa' }]);
  expect((await national!('getProfile')).data).toMatchObject({ country: 'Papua New Guinea' });
  expect(await national!('updateMinistryUser', { status: 'Suspended' }, own)).toMatchObject({
    code: 'OWN_ACCOUNT',
  });
  const others = (await national!('listMinistryUsers', { search: 'Jacob' })).data as Fields[];
  const officer = await as('morobe');
  expect((await officer('getProfile')).status).toBe(200);
  await national!('updateMinistryUser', { status: 'Suspended' }, String(others[0]?.id));
  expect((await officer('getProfile')).status).toBe(401);
});

test('an audit log tells nobody of another country, or of places beyond their own', async () => {
  const [national, samoa, facility] = await Promise.all(['epidemiologist', 'samoa', 'reporter'].map(as));
  const [entry] = (await national!('getAuditLogs', { module: 'Patient Management' })).data as Fields[];
  expect(entry?.facilityName).toBeTruthy();
  const others = (await samoa!('getAuditLogs', { limit: '500' })).data as Fields[];
  expect(others.filter(each => each.facilityName || each.performedByName === 'Paul Warom')).toEqual([]);
  expect((await samoa!('getAuditLogById', {}, String(entry?._id))).status).toBe(403);
  const own = (await facility!('getAuditLogs', { limit: '100' })).data as Fields[];
  expect(own.every(each => each.facilityName === 'Lae General Hospital')).toBe(true);
});

test('a report says what was known when it was made, and goes to those who were chosen', async () => {
  const officer = await as('surveillance');
  expect((await officer('generateReports', { frequency: 'yearly' })).data).toMatchObject({
    generatedCount: 0,
  });
  const template = { name: 'Dengue by region', frequency: 'weekly', geographyLevel: 'region' };
  await officer('createReportTemplate', { ...template, programCodes: ['DENGUE'], includeExcel: false });
  const { reportIds } = (await officer('generateReports', { frequency: 'weekly' })).data as {
    reportIds: string[];
  };
  const { data: csv } = (await officer('exportReport', { format: 'csv' }, reportIds[1])).data as {
    data: string;
  };
  expect(csv.split('\n')[0]).toBe('District,Dengue');
  expect(csv).toMatch(/^Morobe,\d+$/m);
  // A district from which nothing came has no zeros.
  expect(csv).toMatch(/^Manus,no report$/m);
  const byRegion = (await officer('exportReport', { format: 'csv' }, reportIds.at(-1))).data as Fields;
  expect(String(byRegion.data).split('\n')[0]).toBe('Region,Dengue');
  expect(byRegion.data).toMatch(/^Momase,\d+$/m);
  const sent = { frequency: 'weekly', channels: ['email'], recipients: ['weekly@network.example'] };
  await officer('distributeReports', sent);
  expect(await officer('distributeReports', { ...sent, frequency: 'yearly' })).toMatchObject({
    message: 'There is no yearly report to send yet',
  });
  const [distribution] = await world.records<Fields>('surveillance', 'report-distributions');
  expect(distribution).toMatchObject({ ...sent, reportIds: expect.arrayContaining(reportIds) });

  const letters = (await world.messages()).filter(({ to }) => to === 'weekly@network.example');
  expect(letters.map(({ text }) => text)).toEqual([expect.stringContaining('Dengue by region')]);

  const [samoa, viewer] = [await as('samoa'), await as('reporter')];
  const known = (await officer('getReportRecipients', {})).data as Fields[];
  expect(known).toContainEqual(expect.objectContaining({ email: 'weekly@network.example' }));
  expect((await samoa('getReportRecipients', {})).data).toEqual([]);
  await samoa('addReportRecipient', { name: 'Director', email: 'director@health.gov.ws' });
  expect((await samoa('getReportRecipients', {})).data).toHaveLength(1);
  expect((await viewer('getReportRecipients', {})).data).toEqual(known);
});

test('the highest risk comes first: screens show only some of them', async () => {
  const officer = await as('surveillance');
  for (const countryCode of ['PG', 'WS']) {
    const { districts } = (await officer('getOutbreakRisk', { countryCode, period: 'last_7_days' }))
      .data as Fields & { districts: { riskScorePercent: number }[] };
    const scores = districts.map(each => each.riskScorePercent);
    expect(scores.length).toBeGreaterThan(5);
    expect(scores).toEqual([...scores].sort((a, b) => b - a));
  }
});

test('an outbreak of a rare disease is critical wherever it is counted, and its forecast does not begin with a fall', async () => {
  const officer = await as('surveillance');
  const { facilities } = (await officer('getFacilitiesGeo', { districtCode: 'MPL', type: 'clinic' }))
    .data as {
    facilities: Fields[];
  };
  const facilityId = facilities[0]!.id;
  const cases = [14, 9, 5, 3, 1, 1];
  for (const [at, countValue] of cases.entries())
    await officer('createGpQuickCapture', {
      programCode: 'GP_CAPTURE',
      indicatorCode: 'GP_DAILY_TALLY',
      facilityId,
      eventDate: new Date(Date.now() - (at + 1) * 86_400_000).toISOString().slice(0, 10),
      tallies: { 'Fever and Rash': countValue },
      countValue,
    });
  // All over the country hundreds have the flu: the sum hardly moves.
  const { programmes } = (await officer('getProgrammePerformance', { period: 'last_30_days' })).data as {
    programmes: Fields[];
  };
  expect(programmes.find(each => each.code === 'COMMUNICABLE')).toMatchObject({
    performanceStatus: 'critical',
  });
  const { districts } = (await officer('getOutbreakRisk', { districtCode: 'MPL', period: 'last_7_days' }))
    .data as {
    districts: Fields[];
  };
  expect(districts[0]!.disease).toContain('Suspected measles');

  const measles = { programCode: 'COMMUNICABLE', indicatorCode: 'MEASLES' };
  const { forecasts } = (
    await officer('getTrendsForecast', { ...measles, geographyLevel: 'district', geographyCode: 'MPL' })
  ).data as { forecasts: Fields[] };
  const next = forecasts.find(each => each.kind === 'forecast');
  expect(Number(next?.projectedCount)).toBeGreaterThanOrEqual(14);
});

test('a session lasts as long as the policy says after the last request', async () => {
  const { path } = routeOf('loginProxy');
  const answer = await fetch(world.settings.surveillanceApiBaseUrl + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ identifier: 'reporter', password: 'Hospital1!' }),
  });
  const { accessToken } = ((await answer.json()) as { data: { accessToken: string } }).data;
  const [policy] = await world.records('surveillance', 'security-policy');
  const idleFor = Number(policy!.sessionTtlMinutes) * 60_000;
  const session = async () =>
    (await world.records('ehr', '_sessions')).find(
      each => each.idleFor === idleFor && each.kind === 'access',
    )!;
  const look = async (left: number) => {
    await world.put('ehr', '_sessions', [
      { _id: String((await session())._id), expiresAt: Date.now() + left },
    ]);
    const headers = { authorization: `Bearer ${accessToken}` };
    const { status } = await fetch(world.settings.surveillanceApiBaseUrl + routeOf('getProfile').path, {
      headers,
    });
    return status;
  };
  expect(await look(60_000)).toBe(200);
  expect(Number((await session()).expiresAt)).toBeGreaterThan(Date.now() + idleFor / 2);
  // A page that was left open asks by itself, all night long.
  const lastsUntil = Date.now() + 120_000;
  await world.put('ehr', '_sessions', [{ _id: String((await session())._id), lastsUntil }]);
  expect(await look(60_000)).toBe(200);
  expect((await session()).expiresAt).toBe(lastsUntil);
  expect(await look(-1)).toBe(401);
});
