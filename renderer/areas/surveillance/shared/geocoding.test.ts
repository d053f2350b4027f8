/*
 * Tests the lookup of facility positions and the spreading of markers. A small HTTP server on this
 * machine plays the map service: it notes each requested URL in `asked` and replies with what
 * `answers` returns at that moment, so a test can change the reply between two calls.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applySettings } from '#core/config/settings';
import { storeCountry } from '../services/surveillanceScope';
import { geocodeFacilities, spreadOverlappingMarkers } from './geocoding';

let service: Server;
let asked: URL[];
/**
 * Returning undefined makes the server reply with status 429, which the lookup takes as a failure
 * and not as "no such place".
 */
let answers: () => object | undefined;

beforeEach(async () => {
  localStorage.clear();
  asked = [];
  // Longitude comes first in the reply, latitude second.
  answers = () => ({ features: [{ geometry: { coordinates: [-172.19, -13.67] } }] });
  // The map service is no server of ours, so there is no stand-in for it.
  service = createServer((request, response) => {
    asked.push(new URL(request.url ?? '', 'http://service'));
    const answer = answers();
    response.writeHead(answer ? 200 : 429).end(JSON.stringify(answer ?? {}));
  });
  await new Promise<void>(done => service.listen(0, '127.0.0.1', done));
  const { port } = service.address() as AddressInfo;
  // Only the origin of this address is used for lookups; the path behind it is dropped.
  applySettings({ vectorMapUrl: `http://127.0.0.1:${port}/styles/v1`, vectorMapKey: 'key' });
  storeCountry('WS');
});
afterEach(() => {
  service.close();
  applySettings({ vectorMapUrl: '', vectorMapKey: '' });
});

it('looks for places in the country of now, and only where there is none', async () => {
  const placed = { id: 'a', lat: 0, lng: 10 };
  // Latitude 0 with longitude 10 counts as placed; only 0 and 0 together do not.
  const found = await geocodeFacilities([
    placed,
    { id: 'b', name: 'Tuasivi', lat: 0, lng: 0 },
    { name: 'x' },
    { id: 'c' },
    { id: 'd', name: 'Placed', coords: { latitude: -6, long: 147 } },
  ]);
  expect(found[0]).toBe(placed);
  expect(found[1]).toMatchObject({ lat: -13.67, lng: -172.19, _geocoded: true });
  expect(asked).toHaveLength(1);
  expect(decodeURIComponent(asked[0]!.pathname)).toContain('Tuasivi, Samoa');
  expect(asked[0]!.searchParams.get('country')).toBe('ws');
  // The place found before is remembered under the id 'b', so no second request goes out.
  await geocodeFacilities([{ id: 'b', name: 'Tuasivi' }]);
  expect(asked).toHaveLength(1);
});

it('rests a week where there is no such place, and not where nobody could tell', async () => {
  const facility = [{ id: 'b', name: 'Nowhere' }];
  answers = () => undefined;
  await geocodeFacilities(facility);
  answers = () => ({ features: [] });
  await geocodeFacilities(facility);
  await geocodeFacilities(facility);
  // The failed call left nothing behind, so the second asked again; its empty reply was kept, and
  // the third stayed silent.
  expect(asked).toHaveLength(2);
  await geocodeFacilities(facility, { forceRetry: true });
  expect(asked).toHaveLength(3);
  // Eight days on, the seven days of rest are over. Only `Date` is faked, so the timers behind the
  // real request keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * 86_400_000 });
  await geocodeFacilities(facility);
  vi.useRealTimers();
  expect(asked).toHaveLength(4);
});

it('moves markers of one spot apart', () => {
  const spot = { lat: -6, lng: 147 };
  const moved = spreadOverlappingMarkers([spot, { lat: 0, lng: 0 }, spot, spot]);
  expect(moved.map(point => '_jittered' in point)).toEqual([true, false, true, true]);
  // Three points on the circle and the untouched one make four different positions.
  expect(new Set(moved.map(({ lat, lng }) => `${lat} ${lng}`)).size).toBe(4);
  expect(spreadOverlappingMarkers([spot])).toEqual([spot]);
  // Times 1000 and rounded, these latitudes give 1000 and 1001: two cells, so neither marker
  // moves.
  expect(
    spreadOverlappingMarkers([
      { lat: 1.0004, lng: 1 },
      { lat: 1.0008, lng: 1 },
    ])[0],
  ).not.toHaveProperty('_jittered');
});
