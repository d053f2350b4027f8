/*
 * Checks how weekWithSlot moves a slot's hours between days, skips hours a day already covers, and
 * opens a day that had none. Results are compared mostly by the start times of the blocks, in
 * order.
 */
import { expect, test } from 'vitest';
import { weekWithSlot } from './slotRules';

const block = (startTime: string, endTime: string) => ({ shift: 'custom', startTime, endTime });
const times = (blocks: { startTime: string }[] | undefined) => blocks?.map(each => each.startTime);

test('a slot that moves to another day takes its hours along and leaves those of others', () => {
  const week = {
    monday: {
      enabled: true,
      shift: '',
      startTime: '',
      endTime: '',
      blocks: [block('08:00', '12:00'), block('18:00', '21:00')],
    },
    tuesday: { enabled: true, shift: '', startTime: '', endTime: '', blocks: [block('10:00', '12:00')] },
  };
  // The former times carry seconds and the blocks do not. They still match, because only the first
  // five characters are compared.
  const moved = weekWithSlot(
    week,
    { dayOfWeek: 2, startTime: '08:00', endTime: '12:00' },
    { dayOfWeek: 1, startTime: '08:00:00', endTime: '12:00:00' },
  );
  // Monday keeps the 18:00 block, which is not the slot's. On Tuesday 08:00 sorts before 10:00.
  expect([times(moved.monday.blocks), times(moved.tuesday.blocks)]).toEqual([['18:00'], ['08:00', '10:00']]);
});

test('hours that are there already are not added twice, and a day off becomes a working day', () => {
  const slot = { dayOfWeek: 0, startTime: '22:00', endTime: '06:00' };
  const once = weekWithSlot({}, slot);
  expect(once.sunday).toMatchObject({ enabled: true, shift: 'night' });
  // The second call finds a block with the same span, which counts as holding the slot.
  expect(weekWithSlot(once, slot).sunday.blocks).toHaveLength(1);
});

test('a slot within the usual hours of its day makes that day no longer', () => {
  const week = weekWithSlot({}, { dayOfWeek: 1, startTime: '08:00', endTime: '16:30' });
  const add = (startTime: string, endTime: string) =>
    times(weekWithSlot(week, { dayOfWeek: 1, startTime, endTime }).monday.blocks);
  // 09:00 to 12:00 lies inside 08:00 to 16:30, so nothing is added.
  expect(add('09:00', '12:00')).toEqual(['08:00']);
  // 17:00 begins after the block ends at 16:30, so it becomes a second block.
  expect(add('17:00', '19:00')).toEqual(['08:00', '17:00']);
});
