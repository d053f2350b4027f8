/*
 * Checks that decisions taken while the server is down already show in the lists read afterwards.
 * One operation is marked ready, one request is rejected and another reviewed, and the reads that
 * follow must reflect all three.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { filterOf, requestsIn } from '../administration/requestRules';
import { operatingTheatresService as theatres } from '../services/operatingTheatresService';

test('what was confirmed or declined without a connection is not asked for again', async () => {
  const { world } = await startWork('admin');

  const scheduled = () => theatres.getBookings({ status: 'scheduled' });
  const pending = async () => {
    const { rows } = await theatres.getBookingsPaged({ status: 'requested', page: 1, limit: 100 });
    return requestsIn(filterOf('pending'), rows).map(each => each._id);
  };
  const operation = (await scheduled()).find(each => !each.nursePreOpReady)!;
  // At least two pending requests have to exist here. The others must come back in the same order
  // too, since toEqual compares arrays by position.
  const [declined, reviewed, ...others] = await pending();
  await world.fail({ server: 'ehr', mode: 'down' });
  await theatres.setPreOpReadiness(operation._id, { ready: true, checks: { fasting: true } });
  await theatres.rejectBooking(declined!, { reason: 'No anaesthetist' });
  await theatres.reviewBooking(reviewed!);
  expect((await scheduled()).find(each => each._id === operation._id)).toMatchObject({
    nursePreOpReady: true,
  });
  expect(await pending()).toEqual(others);
});
