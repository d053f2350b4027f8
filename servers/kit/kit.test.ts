import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningServers, startServers } from '../main';
import { sampleAccounts } from '../sample/people';
import { openWorld, type TestWorld } from './testWorld';

let servers: RunningServers;
const told = process.env.VELTO_SERVERS;
beforeAll(async () => {
  servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
});
afterAll(async () => {
  await servers.close();
  if (told === undefined) delete process.env.VELTO_SERVERS;
  else process.env.VELTO_SERVERS = told;
});

async function personIn(world: TestWorld, as: string) {
  const { token } = await world.signIn(as);
  return (method: string, path: string, body?: unknown, headers: Record<string, string> = {}) =>
    fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}`, ...headers },
      body: JSON.stringify(body),
    });
}

const key = (value: string) => ({ 'Idempotency-Key': value, 'X-Idempotency-Key': value });
const PATIENT = { firstName: 'Mary', lastName: 'Kaupa', gender: 'female', dateOfBirth: '1990-05-01' };

test('every server file is taken in', async () => {
  expect(await (await fetch(`${servers.address}/_control/problems`)).json()).toEqual([]);
});

test('a key is answered as its published header says', async () => {
  const world = await openWorld();
  const send = await personIn(world, 'frontdesk');
  const create = (name: string, more?: object) =>
    send('POST', '/patients', { ...PATIENT, lastName: name, ...more }, key(name));

  await world.fail({ mode: 'working', method: 'POST', times: 1 });
  const first = create('a');
  await vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(1));
  const outstanding = await create('a');
  expect(outstanding.status).toBe(409);
  expect(await outstanding.json()).not.toHaveProperty('message');
  await world.heal();
  const { data } = await (await first).json();
  expect(await (await create('a')).json()).toMatchObject({ data });
  expect((await create('a', { phone: '1' })).status).toBe(422);

  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST' });
  await expect(create('b')).rejects.toThrow();
  await world.heal();
  expect((await create('b')).ok).toBe(true);
  expect(await world.records('ehr', 'patients')).toHaveLength(2);

  // A refusal is repeated too.
  expect((await create('c', { firstName: '' })).status).toBe(400);
  expect((await create('c', { firstName: '' })).status).toBe(400);
});

test('a world fails as told, only where told, until it heals', async () => {
  const world = await openWorld();
  const send = await personIn(world, 'doctor');
  await world.fail({ server: 'ehr', mode: 'down', path: '/patients' });
  await expect(send('GET', '/patients')).rejects.toThrow();
  expect((await send('GET', '/auth/me')).status).toBe(200);
  await world.failOnly({ mode: 'status', status: 502, times: 1 });
  expect((await send('GET', '/patients')).status).toBe(502);
  expect((await send('GET', '/patients')).status).toBe(200);

  await world.fail({ mode: 'nonsense', times: 1 });
  expect((await send('GET', '/patients')).headers.get('content-type')).toContain('text/html');

  await world.fail({ mode: 'slow' });
  const waiting = send('GET', '/patients');
  expect(await Promise.race([waiting, world.requests().then(() => 'still waiting')])).toBe('still waiting');
  await world.heal();
  expect((await waiting).status).toBe(200);
  expect((await world.requests('ehr')).map(each => each.status)).toEqual([
    undefined,
    200,
    502,
    200,
    undefined,
    200,
  ]);
});

test('who has no right is refused', async () => {
  const world = await openWorld();
  const [frontdesk, elsewhere] = [await personIn(world, 'frontdesk'), await personIn(world, 'frontdesk2')];
  const { data } = await (await frontdesk('POST', '/patients', PATIENT)).json();
  const { facilityId } = await world.signIn('frontdesk');
  const statusOf = async (asked: Promise<Response>) => (await asked).status;

  expect(await statusOf(frontdesk('GET', '/patients', undefined, { authorization: 'Bearer x' }))).toBe(401);
  expect(await statusOf(frontdesk('PATCH', `/facilities/${facilityId}`, { name: 'Mine' }))).toBe(403);
  expect(await statusOf(elsewhere('PATCH', `/patients/${data._id}`, { lastName: 'X' }))).toBe(404);
  expect(await statusOf(elsewhere('GET', '/patients', undefined, { 'x-facility-id': facilityId }))).toBe(403);
  await world.expireSessions();
  expect(await statusOf(frontdesk('GET', '/patients'))).toBe(401);
});

test('only pages of this machine and of the application may ask, with their own headers', async () => {
  const world = await openWorld();
  const preflight = (origin: string) =>
    fetch(`${world.settings.apiBaseUrl}/patients`, {
      method: 'OPTIONS',
      headers: {
        origin,
        'access-control-request-method': 'PATCH',
        'access-control-request-headers': 'authorization,x-facility-id,x-idempotency-key',
      },
    });
  for (const origin of ['app://dashboard', 'http://localhost:5173', 'http://dashboard.localhost']) {
    const { headers } = await preflight(origin);
    expect(headers.get('access-control-allow-origin')).toBe(origin);
    expect(headers.get('access-control-allow-headers')).toContain('x-facility-id');
    expect(headers.get('access-control-allow-methods')).toContain('PATCH');
  }
  expect((await preflight('https://example.com')).status).toBe(403);
});

test('what people change in the kept world is there after a restart, and their session still holds', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velto-servers-'));
  const file = join(folder, 'hospital.json');
  const person = sampleAccounts.find(each => each.username === 'frontdesk');
  const first = await startServers({ file });
  const post = (path: string, body: object, token = '') =>
    fetch(`${first.address}/main/ehr/api/v1${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: token },
      body: JSON.stringify(body),
    }).then(answer => answer.json());
  const signedIn = await post('/auth/login', { username: person?.username, password: person?.password });
  const authorization = `Bearer ${signedIn.data.accessToken}`;
  const { data } = await post('/patients', PATIENT, authorization);
  await first.close();

  const second = await startServers({ file });
  const again = await fetch(`${second.address}/main/ehr/api/v1/patients/${data._id}`, {
    headers: { authorization },
  });
  expect((await again.json()).data).toMatchObject(PATIENT);
  await second.close();
  await rm(folder, { recursive: true });
});
