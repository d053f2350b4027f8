/*
 * Runs the map routes against a sample world over HTTP, signed in as users of different reach. It
 * first compares the case totals of two routes, then tries to move facilities from inside and
 * outside a user's area. The attempts share one world, so a move that succeeds is still there for
 * those after it.
 */
import { expect, test } from 'vitest';
import { routeOf, type SurveillanceCall } from '#areas/surveillance/services/surveillanceRoutes';
import { openWorld } from '#servers/kit/testWorld';

test('a map counts the same cases as the list of diseases, and an officer moves only facilities of their own area', async () => {
  const world = await openWorld({ sample: true });
  const base = world.settings.surveillanceApiBaseUrl;
  const as = async (name: string) => {
    const { token } = await world.signIn(name, 'surveillance');
    return async (call: SurveillanceCall, query = '', id = '', body?: object) => {
      // Method and path come from the application's own route table, so the test follows it when a
      // path changes. An id left out puts an empty text in place of ":id".
      const { method, path } = routeOf(call);
      const response = await fetch(`${base}${path.replace(':id', id)}?${query}`, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: body && JSON.stringify(body),
      });
      return { status: response.status, data: ((await response.json()) as { data: never }).data };
    };
  };
  const officer = await as('surveillance');
  // Clusters carry count and categories carry total; one helper adds up either.
  const sum = (rows: { count?: number; total?: number }[]) =>
    rows.reduce((total, row) => total + (row.count ?? row.total ?? 0), 0);
  const { clusters } = (await officer('getDiseaseClusters')).data as { clusters: { count: number }[] };
  const { categories } = (await officer('getDiseaseMix')).data as { categories: { total: number }[] };
  expect(sum(clusters)).toBe(sum(categories));
  // Two empty answers would also be equal, so the sum has to be above zero as well.
  expect(sum(clusters)).toBeGreaterThan(0);

  type Place = { id: string; districtCode: string };
  const { facilities } = (await officer('getFacilitiesGeo')).data as { facilities: Place[] };
  const of = (district: string) => facilities.find(each => each.districtCode === district)!.id;
  const local = await as('morobe');
  const seen = (await local('getFacilitiesGeo')).data as { facilities: Place[] };
  expect(new Set(seen.facilities.map(each => each.districtCode))).toEqual(new Set(['MPL']));
  const place = { latitude: -6.7, longitude: 146.9 };
  expect((await local('setFacilityLocation', '', of('NCD'), place)).status).toBe(403);
  const abroad = await as('samoa');
  expect((await abroad('setFacilityLocation', '', of('NCD'), place)).status).toBe(403);
  expect((await local('setFacilityLocation', '', of('MPL'), place)).data).toMatchObject({
    districtCode: 'MPL',
  });
  // The facility is the officer's own and no district is named, so the refusal comes from the
  // district in which the new position lies.
  const capital = { latitude: -9.45, longitude: 147.19 };
  expect((await local('setFacilityLocation', '', of('MPL'), capital)).status).toBe(403);
  const viewer = await as('reporter');
  // The same move succeeded for the officer above; here the user is refused although place and
  // facility are the same.
  expect((await viewer('setFacilityLocation', '', of('MPL'), place)).status).toBe(403);
  await world.close();
});
