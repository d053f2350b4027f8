/*
 * Checks when researchContext asks the server and when it answers from what it already holds,
 * counting requests through a spy on researchService.context. The steps build on each other: later
 * counts include earlier requests.
 */
import { expect, test, vi } from 'vitest';
import { startPage, workAs } from '#ui/testing/startWork';
import { researchContext } from './researchContext';
import { researchService } from './researchService';

test('screens share one question, a failed one is asked again, and another facility has its own answer', async () => {
  const world = await startPage();
  const asked = vi.spyOn(researchService, 'context');
  expect(await researchContext()).toMatchObject({ active: false });
  expect(asked).not.toHaveBeenCalled();

  await workAs(world, 'doctor');
  await world.fail({ mode: 'status', status: 500, path: '/research', times: 1 });
  expect(await researchContext()).toMatchObject({ active: false });
  const both = await Promise.all([researchContext(), researchContext()]);
  expect(both).toEqual([both[0], { active: true, askAtRegistration: true }]);
  // The first request got the 500; the second served both parallel reads, because the later one
  // finds the promise already stored.
  expect(asked).toHaveBeenCalledTimes(2);

  // Hilltop has no research, which its features say before anybody asks for more.
  await workAs(world, 'admin2');
  localStorage.removeItem('velto_facility_features');
  expect(await researchContext()).toMatchObject({ active: false });
  expect(asked).toHaveBeenCalledTimes(2);
});
