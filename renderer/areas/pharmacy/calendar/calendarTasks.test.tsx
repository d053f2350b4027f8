import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { loadTasks } from './calendarTasks';

test('a week and a month hold all their days, also the first and the last', async () => {
  const { world, facilityId } = await startWork('pharmacist');
  // A Friday before, Monday to Sunday, the day after; and the ends of the month.
  const days = ['2027-01-01', '2027-01-08', '2027-01-11', '2027-01-17', '2027-01-18', '2027-01-31'];
  await world.put(
    'ehr',
    'schedule-events',
    days.map(day => ({
      _id: day,
      title: day,
      startTime: `${day}T12:00:00.000Z`,
      facilityId,
    })),
  );
  const titles = async (view: 'week' | 'month' | 'agenda') =>
    (await loadTasks(view, '2027-01-14')).map(({ title }) => title).filter(title => days.includes(title));
  expect(await titles('week')).toEqual(expect.arrayContaining(['2027-01-11', '2027-01-17']));
  expect(await titles('month')).toEqual(days);
  expect(await titles('agenda')).toEqual(expect.arrayContaining(['2027-01-17', '2027-01-18']));
});
