/*
 * Checks how setFacilityLocation treats a position that changed after its author saw it. The tests
 * write a facility straight into the test server's records, send a correction that rests on an
 * older view, and read the record back to see whether it was written.
 */
import { beforeEach, expect, it } from 'vitest';
import { localCache } from '#core/cache/localCache';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { surveillanceApiClient as client } from './surveillanceApiClient';
import { storeScopeOf } from './surveillanceScope';
import { clearSurveillanceSession } from './surveillanceSession';

type Facility = Held & { name: string; latitude?: number; longitude?: number };

let world: TestWorld;
const held = async (name: string) =>
  (await world.records<Facility>('surveillance', 'facilities')).find(each => each.name === name)!;
/**
 * Puts a stored record into the form in which the client is told what the author saw.
 */
const place = (facility: Facility) => ({ lat: facility.latitude, lng: facility.longitude });

beforeEach(async () => {
  world = await startPage();
  clearSurveillanceSession();
  localCache.setFacilityIdGetter(() => 'officer');
  const answer = await client.login('momase', 'Hospital1!');
  // Signing in may end in a demand for a code; only past this check does the answer carry a user
  // whose scope can be stored.
  if (answer.requires2FA) throw new Error('A code was asked for');
  storeScopeOf(answer.user);
});

it('asks whoever corrects a position that a colleague has corrected meanwhile', async () => {
  const seen = await held('Lae General Hospital');
  await world.put('surveillance', 'facilities', [{ ...seen, latitude: -6.61, longitude: 146.91 }]);
  // Both presses send the same correction with the same old view, so the second differs from the
  // first only in coming after the warning.
  const correct = () =>
    client.setFacilityLocation(seen._id, { latitude: -6.7, longitude: 146.95 }, place(seen));
  await expect(correct()).rejects.toThrow(/latitude -6.61 \(before: .*\).*Press again/);
  expect(await held(seen.name)).toMatchObject({ latitude: -6.61 });
  await correct();
  expect(await held(seen.name)).toMatchObject({ latitude: -6.7, longitude: 146.95 });
});

it('places a facility that has no position, and never over one that has', async () => {
  const seen = await held('Lae General Hospital');
  const found = { latitude: -6.5, longitude: 146.5 };
  // The empty position says that nobody had placed the facility. The hospital has one, so the call
  // is refused.
  await expect(client.setFacilityLocation(seen._id, found, {}, true)).rejects.toThrow(/meanwhile/);
  const unplaced = { ...seen, latitude: undefined, longitude: undefined };
  await world.put('surveillance', 'facilities', [unplaced]);
  await client.setFacilityLocation(seen._id, found, {}, true);
  expect(await held(seen.name)).toMatchObject(found);
});
