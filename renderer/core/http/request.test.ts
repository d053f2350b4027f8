import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { applySettings } from '#core/config/settings';
import { listen, type WindowEventName } from '#core/events/windowEvents';
import { db } from '#core/offline/database';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { postAuthJson } from '#core/session/authCalls';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { exchange, refusalOf } from './exchange';
import {
  getAuthToken,
  request,
  setApiCountryCodeGetter,
  setApiFacilityIdGetter,
  setAuthToken,
  setTokenRestorer,
} from './request';
import { serverNow } from './serverTime';

let world: TestWorld;
let heard: [WindowEventName, unknown][];
let stored: string | null;
const stops: (() => void)[] = [];

function hear(...names: WindowEventName[]) {
  for (const name of names) stops.push(listen(name, detail => heard.push([name, detail])));
}

const lastRequest = async () => (await world.requests('ehr')).at(-1)!;
const answerWith = (status: number, body: unknown) => world.fail({ mode: 'status', status, body, times: 1 });

beforeEach(async () => {
  world = await startPage({ sample: false });
  heard = [];
  const { token } = await world.signIn('frontdesk');
  stored = token;
  setTokenRestorer(() => {
    if (stored) setAuthToken(stored);
  });
  setAuthToken(token);
});

afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  setApiFacilityIdGetter(() => null);
  setApiCountryCodeGetter(null);
});

describe('the headers of a call', () => {
  it('carry who asks, from where and when; a caller may name another facility', async () => {
    setApiFacilityIdGetter(() => '');
    setApiCountryCodeGetter(() => 'PG');
    await request('/patients', { headers: { Authorization: 'Bearer other' } });
    const { headers } = await lastRequest();
    expect(headers).toMatchObject({ authorization: `Bearer ${stored}`, 'x-country-code': 'PG' });
    expect(headers['x-timezone']).toMatch(/./);
    expect(Object.keys(headers)).not.toContain('x-facility-id');
    expect(Object.keys(headers)).not.toContain('idempotency-key');

    setApiFacilityIdGetter(() => 'f1');
    await request('/patients', { headers: { 'x-facility-id': 'f2' } }).catch(() => {});
    expect((await lastRequest()).headers['x-facility-id']).toBe('f2');
  });

  it('give each write one key, or the one of its caller', async () => {
    const ask = async (headers?: Record<string, string>) => {
      await request('/patients/none', { method: 'delete', headers }).catch(() => {});
      const sent = (await lastRequest()).headers;
      return [sent['idempotency-key'], sent['x-idempotency-key']];
    };
    const [first, same] = await ask();
    expect(first).toMatch(/^[0-9a-f-]{36}$/);
    expect(same).toBe(first);
    expect((await ask())[0]).not.toBe(first);
    expect(await ask({ 'Idempotency-Key': 'k1' })).toEqual(['k1', undefined]);
  });

  it('leave the type of a form to the platform', async () => {
    const body = new FormData();
    body.set('firstName', 'Ada');
    await request('/patients', { method: 'POST', body }).catch(() => {});
    expect((await lastRequest()).headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
  });
});

describe('answers', () => {
  it('tell the time to a workstation whose clock is a day ahead', async () => {
    const real = Date.now();
    vi.useFakeTimers({ toFake: ['Date'], now: real + 86_400_000 });
    await request('/patients');
    expect(Math.abs(serverNow().getTime() - real)).toBeLessThan(30_000);
    vi.useRealTimers();
    await request('/patients');
    expect(Math.abs(serverNow().getTime() - Date.now())).toBeLessThan(30_000);
  });

  it('of somebody else are none at all: neither "there is none" nor "saved"', async () => {
    await world.fail({ mode: 'nonsense' });
    await expect(request('/patients')).rejects.toMatchObject({ isOffline: true });
    const write = request('/patients', { method: 'POST', body: '{}' });
    await expect(write).rejects.toMatchObject({ isOffline: true });
  });

  it.each([
    ['OK', 'saved'],
    ['Down for maintenance', 'not saved'],
  ])('to a write that are plain text, "%s", mean %s', async (text, outcome) => {
    const type = { 'content-type': 'text/plain; charset=utf-8' };
    vi.stubGlobal('fetch', async () => new Response(text, { headers: type }));
    const write = request('/patients', { method: 'POST', body: '{}' }).finally(() => vi.unstubAllGlobals());
    if (outcome === 'saved') await expect(write).resolves.toBeUndefined();
    else await expect(write).rejects.toMatchObject({ isOffline: true });
  });

  it.each([302, 308])('to a POST that is sent on with %i come from a POST', async status => {
    const posted: string[] = [];
    const gate = createServer(({ method, url }, response) => {
      if (method === 'POST') posted.push(url ?? '');
      if (url === '/patients') return response.writeHead(status, { location: '/moved' }).end();
      const data = method === 'POST' ? { _id: 'made' } : [];
      return response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify({ data }));
    }).listen(0, '127.0.0.1');
    await once(gate, 'listening');
    applySettings({ apiBaseUrl: `http://127.0.0.1:${(gate.address() as AddressInfo).port}` });
    const write = request('/patients', { method: 'POST', body: '{}' });
    await expect(write).resolves.toEqual({ data: { _id: 'made' } });

    // The code of a sign-in works only once.
    posted.length = 0;
    await postAuthJson('/patients', { code: '1' }).finally(() => gate.close());
    expect(posted).toEqual(status === 308 ? ['/patients', '/moved'] : ['/patients']);
  });

  it('a status without words gets its own', () => {
    const answer = { ok: false, statusText: '', headers: new Headers(), body: undefined };
    const said = (status: number) => refusalOf({ ...answer, status }).message;
    expect([502, 413, 429, 599].map(said)).toEqual([
      'HTTP 502: Bad Gateway',
      'HTTP 413: Content Too Large',
      'HTTP 429: Too Many Requests',
      'HTTP 599: Server Error',
    ]);
  });

  it.each([
    [422, { message: ['a', 'b'] }, { message: 'a,b', status: 422, data: { message: ['a', 'b'] } }],
    [500, 'no JSON', { message: 'HTTP 500: Internal Server Error', data: {} }],
    [403, { message: 'Not you' }, { isForbidden: true, forbiddenMessage: 'Not you' }],
    [
      503,
      { message: 'Busy' },
      {
        message: 'Network error. Please check your connection.',
        originalMessage: 'Busy',
        isOffline: true,
        status: 503,
        data: { message: 'Busy' },
      },
    ],
  ])('of status %i become one kind of error', async (status, body, expected) => {
    await answerWith(status, body);
    await expect(request('/patients')).rejects.toMatchObject(expected);
  });

  it('that never come, or break off, mean offline', async () => {
    for (const mode of ['down', 'cut'] as const) {
      await world.fail({ mode, times: 1 });
      await expect(request('/patients')).rejects.toMatchObject({
        message: 'Network error. Please check your connection.',
        isOffline: true,
      });
    }
  });

  it('are waited for until the time is up or the caller gives up', async () => {
    await world.fail({ mode: 'slow' });
    const timedOut = {
      message: 'Request timed out. Please check your connection.',
      isOffline: true,
      isTimeout: true,
    };
    await expect(request('/patients', { timeoutMs: 50 })).rejects.toMatchObject(timedOut);
    const caller = new AbortController();
    const call = request('/patients', { signal: caller.signal });
    caller.abort();
    await expect(call).rejects.toMatchObject(timedOut);
    await expect(request('/patients', { signal: caller.signal })).rejects.toMatchObject(timedOut);
  });

  it('without a body mean success; each new version of the features is told once', async () => {
    hear('velto:features-version');
    const { facilityId } = await world.signIn('frontdesk');
    for (const version of [3, 3, 4]) {
      await world.put('ehr', 'facility-features', [{ _id: facilityId, version }]);
      await request('/patients');
      await request('/patients');
    }
    expect(heard.map(([, detail]) => detail)).toEqual([{ version: '3' }, { version: '4' }]);
    await answerWith(204, '');
    expect(await request('/patients')).toEqual({ success: true });
  });

  it('tell the page about features, departments and pharmacies', async () => {
    hear('velto:feature-denied', 'velto:data-changed', 'velto:no-pharmacy-linked');
    const refusals: [number, object][] = [
      [403, { code: 'FEATURE_OFF', featureKey: 'nicu' }],
      [409, { code: 'DEPARTMENT_READ_ONLY' }],
      [409, { code: 'NO_PHARMACY_LINKED' }],
    ];
    for (const [status, body] of refusals) {
      await answerWith(status, body);
      await request('/patients').catch(() => {});
    }
    expect(heard).toMatchObject([
      ['velto:feature-denied', { code: 'FEATURE_OFF', featureKey: 'nicu' }],
      ['velto:data-changed', { collection: 'departments', action: 'update' }],
      ['velto:no-pharmacy-linked', null],
    ]);
  });
});

describe('a refused token', () => {
  beforeEach(() => hear('velto:session-expired'));

  it('that is good for everything else leaves the session alone', async () => {
    await answerWith(401, { message: 'Wrong old password' });
    await expect(request('/patients')).rejects.toMatchObject({ status: 401 });
    expect(heard).toEqual([]);
    expect(getAuthToken()).toBe(stored);
  });

  it('ends the session once, though the page still stores it', async () => {
    await world.expireSessions();
    const calls = ['/patients', '/patients', '/patients/1'].map(path => request(path));
    const outcomes = await Promise.allSettled(calls);
    expect(outcomes.map(outcome => outcome.status)).toEqual(['rejected', 'rejected', 'rejected']);
    await request('/patients').catch(() => {});
    expect(heard).toHaveLength(1);
    expect(getAuthToken()).toBeNull();

    stored = (await world.signIn('frontdesk')).token;
    setAuthToken(stored);
    await world.expireSessions();
    await request('/patients').catch(() => {});
    expect(heard).toHaveLength(2);
  });

  it('says nothing about somebody who has signed in since', async () => {
    let user = 'ana';
    setSyncUserGetter('ehr', () => user);
    await world.fail({ mode: 'slow', path: '/patients' });
    const late = request('/patients');
    await vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(1));
    await world.expireSessions();
    const { token } = await world.signIn('frontdesk');
    setAuthToken(token);
    user = 'ben';
    await world.heal();
    await expect(late).rejects.toMatchObject({ isOffline: true });
    expect(await world.requests('ehr')).toHaveLength(1);
    expect(getAuthToken()).toBe(token);
    expect(heard).toEqual([]);
    setSyncUserGetter('ehr', () => null);
  });

  it('is not what a wrong password at sign-in is about', async () => {
    stored = null;
    setAuthToken(null);
    const body = JSON.stringify({ email: 'frontdesk@velto.example', password: 'wrong' });
    await expect(request('/auth/login', { method: 'POST', body })).rejects.toMatchObject({ status: 401 });
    expect(heard).toEqual([]);
  });
});

describe('a path that names a record of this device', () => {
  beforeEach(() => db.idMappings.clear());

  it('is sent, or repeated, with the identifier that the server has given it meanwhile', async () => {
    await world.put('ehr', 'patients', [{ _id: 'p7', firstName: 'Ada', lastName: 'Low' }]);
    await expect(request('/patients/local_x-1')).rejects.toMatchObject({ status: 404 });
    await world.fail({ mode: 'slow' });
    const early = request('/patients/local_x-1');
    await vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(2));
    const mapping = { collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
    await db.idMappings.put({ ...mapping, localId: 'local_x-1', serverId: 'p7' });
    await world.heal();
    expect(await early).toMatchObject({ data: { firstName: 'Ada' } });
    expect(await request('/patients/local_x-1')).toMatchObject({ data: { firstName: 'Ada' } });
    expect((await world.requests('ehr')).map(({ path }) => path.slice(10))).toEqual([
      'local_x-1',
      'local_x-1',
      'p7',
      'p7',
    ]);
  });
});

it('browsers are told to ask anew only where the server does not tell them with its answers', async () => {
  let rule = 'max-age=600';
  const server = createServer((_request, answer) =>
    answer.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': rule }).end('{}'),
  );
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const sent = vi.spyOn(globalThis, 'fetch');
  const modesOf = async (path: string, method = 'GET') => {
    sent.mockClear();
    await exchange(`http://127.0.0.1:${port}/${path}`, { method }, {});
    return sent.mock.calls.map(([, init]) => init?.cache);
  };
  const steps: [rule: string, path: string, modes: (RequestCache | undefined)[]][] = [
    ['max-age=600', 'beds', ['no-cache']],
    ['private, no-cache', 'beds', ['no-cache']],
    ['private, no-cache', 'beds', ['default']],
    ['private, no-cache', 'wards', ['default']],
    // What comes without may be the browser's own copy.
    ['max-age=600', 'wards', ['default', 'no-cache']],
    ['max-age=600', 'wards', ['no-cache']],
  ];
  for (const [said, path, modes] of steps) {
    rule = said;
    expect(await modesOf(path)).toEqual(modes);
  }
  expect(await modesOf('beds', 'POST')).toEqual([undefined]);
  sent.mockRestore();
  server.close();
});
