/*
 * Sends real HTTP requests to the surveillance server and checks how far each sample account sees,
 * how codes and passwords behave, and what the figures say of days without reports. One world is
 * opened before the first test and closed after the last, so whatever a test writes, such as a
 * narrowed account or a new password, is still there for the tests below it. Requests mostly go
 * through ask, which signs in, sends and unpacks the answer. Tables and messages are read from the
 * world directly where an effect does not show in an answer.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { routeOf, type SurveillanceCall } from '#areas/surveillance/services/surveillanceRoutes';
import { formatDay } from '#core/kit/dates';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';

let world: TestWorld;
beforeAll(async () => {
  world = await openWorld({ sample: true });
});
afterAll(() => world.close());

/**
 * Signs in anew for every call that names somebody; without a name the request carries no
 * authorization header. A GET sends the given values as its query, any other method as a JSON
 * body. The fields of the answer are spread after the HTTP status, so a status field in the answer
 * itself would replace it.
 */
async function ask(call: SurveillanceCall, given: Record<string, string> = {}, as?: string) {
  const { method, path } = routeOf(call);
  const token = as && (await world.signIn(as, 'surveillance')).token;
  const query = method === 'GET' ? `?${new URLSearchParams(given)}` : '';
  const response = await fetch(world.settings.surveillanceApiBaseUrl + path + query, {
    method,
    headers: { ...(token && { authorization: `Bearer ${token}` }), 'content-type': 'application/json' },
    body: method === 'GET' ? undefined : JSON.stringify(given),
  });
  const answer = (await response.json()) as { data?: unknown; total?: number };
  return { status: response.status, ...answer };
}

test('after five wrong codes the right one opens no account either', async () => {
  const email = 'director@health.gov.pg';
  await ask('requestOtp', { email });
  // Earlier messages to the same address stay in the list, so the last one holds the code just
  // asked for.
  const code = (await world.messages()).findLast(each => each.to === email)!.code!;
  // The wrong code must really differ: for 000000 it is 000001, for any other code it is 000000.
  const wrong = code === '000000' ? '000001' : '000000';
  for (let at = 0; at < 5; at++)
    expect((await ask('verifySetupOtp', { email, code: wrong })).status).toBe(400);
  // The sixth try carries the right code and is still refused, so it is the five failures that
  // count here and not the code.
  expect((await ask('verifySetupOtp', { email, code })).status).toBe(400);
});

test('the same holds for a new password', async () => {
  const [account] = (await world.records('ehr', 'accounts')).filter(each => each.username === 'momase');
  const email = String(account!.email);
  await ask('requestPasswordReset', { email });
  const code = (await world.messages()).findLast(each => each.to === email)!.code!;
  const wrong = code === '000000' ? '000001' : '000000';
  // Sixteen characters with upper-case letters and digits meet the sample policy, and the password
  // is the same in all six tries, so only the code differs between them.
  const newPassword = 'Kumul-Nest-2031!';
  for (let at = 0; at < 5; at++)
    expect((await ask('resetPassword', { email, code: wrong, newPassword })).status).toBe(400);
  expect((await ask('resetPassword', { email, code, newPassword })).status).toBe(400);
});

test('a stolen session brings no code for a new password, however often it changes the address', async () => {
  // The address changes twice, because a server that only remembered the previous one would by now
  // hold the first of these two.
  for (const email of ['first@thief.example', 'second@thief.example'])
    await ask('updateMinistryProfile', { email, fullName: 'Jacob Yalu' }, 'morobe');
  await ask('requestPasswordReset', { email: 'second@thief.example' });
  // Looks at the codes sent to anybody, not just to one address, because the question is who got
  // the last one.
  const codes = (await world.messages()).filter(each => each.code);
  expect(codes.at(-1)!.to).toBe('morobe@velto.example');
});

test('who reports for a hospital hears the alerts of its district, by the code of the hospital alone', async () => {
  const accounts = await world.records<Held & { geoCodes: string[] }>('ehr', 'accounts');
  const { _id, geoCodes } = accounts.find(each => each.username === 'reporter')!;
  // Picks the code that is not the district's. With only this one left on the account, the
  // district MPL can only be found by way of the hospital.
  const hospital = geoCodes.find(code => code !== 'MPL')!;
  await world.put('ehr', 'accounts', [{ _id, geoCodes: [hospital] }]);
  const alerts = (await ask('getAlerts', { limit: '50' }, 'reporter')).data as Held[];
  expect(alerts.length).toBeGreaterThan(0);
  // An alert without a district code is judged by its geography code. The set folds equal codes
  // together, so a single alert from elsewhere would show as a second member.
  expect(new Set(alerts.map(each => each.districtCode ?? each.geographyCode))).toEqual(new Set(['MPL']));
  const facilities = (await ask('getFacilityLookup', { districtCode: hospital }, 'reporter')).data;
  // An array given to toMatchObject must have the same length, so exactly one facility may come
  // back.
  expect(facilities).toMatchObject([{ id: hospital }]);
});

test('who signs in on another device hears of it, and a failed try stands in the audit log', async () => {
  const { method, path } = routeOf('login');
  const email = 'epidemiologist@velto.example';
  // Calls fetch itself because ask sets no user-agent. The last parameter lets something other
  // than the address stand in the email field.
  const login = (password: string, device: string, typed = email) =>
    fetch(world.settings.surveillanceApiBaseUrl + path, {
      method,
      headers: { 'content-type': 'application/json', 'user-agent': device },
      body: JSON.stringify({ email: typed, password }),
    });
  // The sign-ins run one after the other, as each is compared with those before it. The first
  // device brings no letter, 156.0 and 157.0.1 count as the same desk, and only the laptop is new.
  for (const device of ['Desk/156.0', 'Desk/157.0.1', 'Laptop']) await login(SAMPLE_PASSWORD, device);
  const letters = (await world.messages()).filter(({ to }) => to === email).map(({ subject }) => subject);
  expect(letters).toEqual(['Your account was used on another device: Laptop']);
  await login('wrong', 'Laptop');
  const log = (await ask('getAuditLogs', { module: 'Authentication', limit: '5' }, 'epidemiologist')).data;
  expect(log).toContainEqual(
    expect.objectContaining({ action: 'LOGIN_FAILED', payloadJson: expect.objectContaining({ email }) }),
  );
  // Typed into the wrong field.
  await login('', 'Laptop', SAMPLE_PASSWORD);
  // The whole table is searched as text, so the password would be found in whatever field it had
  // landed.
  expect(JSON.stringify(await world.records('surveillance', 'audit-logs'))).not.toContain(SAMPLE_PASSWORD);
});

test('who has to change their password soon is reminded until they have', async () => {
  const { token } = await world.signIn('samoa', 'surveillance');
  // Gives back the bare response, since ask drops the headers that this test reads. Without a body
  // it stays undefined, as fetch refuses a GET that has one.
  const send = (call: SurveillanceCall, body?: object) =>
    fetch(world.settings.surveillanceApiBaseUrl + routeOf(call).path, {
      method: routeOf(call).method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
  // A header that is absent reads as null and so counts as no reminder.
  const isReminded = async () =>
    (await send('getNotifications')).headers.get('x-password-rotation-required') === 'true';
  expect(await isReminded()).toBe(true);
  const password = 'Kumul-Nest-2031!';
  const words = { old_password: SAMPLE_PASSWORD, new_password: password, confirm_password: password };
  expect((await send('changePassword', words)).status).toBe(200);
  expect(await isReminded()).toBe(false);
});

test('of an earlier day coverage tells who had reported by then', async () => {
  // Twelve days of 86,400,000 milliseconds back, cut to the ten characters of the UTC date.
  const day = new Date(Date.now() - 12 * 86_400_000).toISOString().slice(0, 10);
  // An empty date is left out of the query, which asks for the present state.
  const coverageOn = async (date: string) => {
    const found = await ask(
      'getFacilityFreshness',
      { limit: '200', ...(date && { date }) },
      'epidemiologist',
    );
    return (found.data as Held[]).map(each => ({
      id: each.facilityId,
      status: each.status,
      last: String(each.lastSubmittedAt).slice(0, 10),
      ago: each.lastSubmittedAgo,
    }));
  };
  const [now, then] = [await coverageOn(''), await coverageOn(day)];
  // Dates written year first compare correctly as text, so this finds who is offline now but
  // reported after the day asked about.
  const silent = now.filter(each => each.status === 'offline' && each.last > day);
  expect(silent.length).toBeGreaterThan(0);
  // Who has fallen silent since reported in those days.
  for (const { id } of silent)
    expect(then.find(each => each.id === id)).toMatchObject({
      status: 'fresh',
      ago: `on ${formatDay(day)}`,
    });
  // An answer about the past may not mention a report that came later.
  expect(then.filter(({ last }) => last > day)).toEqual([]);
});

test('of a day without reports nobody knows how many came, or how many beds are taken', async () => {
  const asked = { date: '2099-01-01', from: '2099-01-01', to: '2099-01-01' };
  const census = (await ask('getDailyCensus', asked, 'epidemiologist')).data;
  // Null says that the number is unknown, where a nought would claim that nobody was admitted.
  expect(census).toMatchObject({ ipd: { admitted: null }, beds: { utilizationPercent: null } });
  const { stages } = (await ask('getPatientFlow', asked, 'epidemiologist')).data as { stages: object[] };
  expect(stages[0]).toMatchObject({ code: 'presenting', count: null });

  const [today, tomorrow] = [0, 1].map(days =>
    new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10),
  );
  const averagesOf = async (from = '', to = '') =>
    ((await ask('getFacilityActivity', { from, to }, 'epidemiologist')).data as Held).dailyAverages;
  // A day without reports may not thin out the average: with 40 admitted today and nothing for
  // tomorrow, the answer stays 40 and does not become 20.
  expect(await averagesOf(today, tomorrow)).toEqual(await averagesOf(today, today));
  expect(await averagesOf(tomorrow, tomorrow)).toMatchObject({ admitted: null });
});

test('whoever sees a part of an area reads no sums under its name, and the risk of their whole district', async () => {
  const rowsOf = async (call: SurveillanceCall, as: string, given = {}) =>
    (await ask(call, { limit: '50', ...given }, as)).data as Held[];
  // The reporter belongs to a single hospital, so rows named after the country or district would
  // pass off a part as the whole; only facility rows may come.
  for (const geographyLevel of ['country', 'district'])
    for (const row of await rowsOf('getAggregates', 'reporter', { geographyLevel, geographyCode: '' }))
      expect(row.geographyLevel).toBe('facility');
  expect(await rowsOf('getAggregates', 'momase')).toContainEqual(
    expect.objectContaining({ geographyLevel: 'district', geographyCode: 'MPL' }),
  );
  expect(await rowsOf('getRegionalComparison', 'morobe')).toMatchObject([
    { districtName: 'Morobe', subRegion: 'Momase' },
  ]);

  // Keeps just the district MPL, because the epidemiologist also gets others. The reporter must
  // read the same risk for it, not one worked out from a single hospital.
  const risksOf = async (as: string) => {
    const { districts } = (await ask('getOutbreakRisk', {}, as)).data as { districts: Held[] };
    return districts.filter(each => each.districtCode === 'MPL');
  };
  expect(await risksOf('reporter')).toEqual(await risksOf('epidemiologist'));
});

test('a data breach is told where it happened, to whoever declared it, and to the authority of the country', async () => {
  const declared = (await world.records<Held>('surveillance', 'breaches'))[0]!;
  // The copy keeps every other field of the declaration, so that it differs in its id and facility
  // alone.
  const { _id, ...others } = declared;
  const ofMadang = { ...others, _id: 'breach of madang', facility: 'Madang Health Centre' };
  await world.put('surveillance', 'breaches', [ofMadang]);
  // Sorted by name, so the order in which the server answers does not matter.
  const placesFor = async (as: string) =>
    ((await ask('listBreachDeclarations', {}, as)).data as Held[]).map(each => each.facility).sort();
  expect(await placesFor('epidemiologist')).toEqual([
    'Lae General Hospital',
    'Madang Health Centre',
    'Ministry of Health',
  ]);
  // The ministry's own breach is missing here, as it happened in none of the places that this
  // account covers.
  expect(await placesFor('momase')).toEqual(['Lae General Hospital', 'Madang Health Centre']);
  expect(await placesFor('morobe')).toEqual(['Lae General Hospital']);
});
