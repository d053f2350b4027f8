import { number, type RecordBy, recordReader, text } from '#core/kit/records';
import {
  type AvailabilityBlock,
  classifyShiftBlock,
  dayOfBlocks,
  normalizeAvailability,
  type Weekday,
  type WeeklyAvailability,
} from '../services/weeklyHours';
import { spanOf } from '../services/workSchedule';

/** A time at which a doctor can be booked each week. */
export const weeklySlotOf = recordReader('slot', {
  /** 0 is Sunday. */
  dayOfWeek: number('dayOfWeek'),
  startTime: text('startTime'),
  endTime: text('endTime'),
  slotDurationMinutes: number('slotDurationMinutes'),
  maxPatientsPerSlot: number('maxPatientsPerSlot'),
  department: text('department.name', 'department'),
  clinic: text('clinic'),
  roomNumber: text('roomNumber'),
});
export type WeeklySlot = RecordBy<typeof weeklySlotOf>;

export const SLOT_DAYS: readonly Weekday[] = [
  'sunday',
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
];

interface Times {
  dayOfWeek?: number;
  startTime: string;
  endTime: string;
}

const hour = (time: string) => time.slice(0, 5);
const hasTimes = (block: AvailabilityBlock, { startTime, endTime }: Times) =>
  hour(block.startTime) === hour(startTime) && hour(block.endTime) === hour(endTime);

/** Patients are mostly booked within the hours that the doctor works anyway: counted twice, the day would be too long. */
function holds(block: AvailabilityBlock, slot: Times): boolean {
  const [[from, to], [begins, ends]] = [spanOf(block), spanOf(slot)];
  return from <= begins && ends <= to;
}

/**
 * The usual week of a doctor with the hours of a bookable time: what it was before leaves its own day, what it is now
 * joins its new one, unless that has them already.
 */
export function weekWithSlot(
  week: WeeklyAvailability | undefined,
  slot: Times,
  former?: Times,
): Required<WeeklyAvailability> {
  const days = normalizeAvailability(week);
  const change = (
    dayOfWeek: number | undefined,
    blocksOf: (blocks: AvailabilityBlock[]) => AvailabilityBlock[],
  ) => {
    const day = SLOT_DAYS[dayOfWeek ?? -1];
    if (day) days[day] = dayOfBlocks(blocksOf(days[day].blocks)) as (typeof days)[Weekday];
  };
  if (former) change(former.dayOfWeek, blocks => blocks.filter(block => !hasTimes(block, former)));
  const { startTime, endTime } = slot;
  const block = { shift: classifyShiftBlock({ startTime, endTime }), startTime, endTime };
  change(slot.dayOfWeek, blocks =>
    blocks.some(each => holds(each, slot))
      ? blocks
      : [...blocks, block].sort((a, b) => a.startTime.localeCompare(b.startTime)),
  );
  return days;
}
