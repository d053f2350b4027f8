import { capital } from '#core/kit/words';
import {
  type AvailabilityBlock,
  dayOfBlocks,
  normalizeAvailability,
  WEEK,
  type Weekday,
  type WeeklyAvailability,
} from '../services/weeklyHours';

/** Hours that a block can be filled with. */
export const AVAILABILITY_SLOT_PRESETS = {
  morning: { label: 'Morning', timing: 'Morning (8AM - 12PM)', startTime: '08:00', endTime: '12:00' },
  afternoon: { label: 'Afternoon', timing: 'Afternoon (2PM - 4PM)', startTime: '14:00', endTime: '16:00' },
  evening: { label: 'Evening', timing: 'Evening (6PM - 9PM)', startTime: '18:00', endTime: '21:00' },
  night: { label: 'Night', timing: 'Night (9PM - 6AM)', startTime: '21:00', endTime: '06:00' },
  '24hours': { label: '24 Hours', timing: '24 Hours', startTime: '00:00', endTime: '23:59' },
  custom: { label: 'Custom', timing: 'Custom', startTime: '09:00', endTime: '18:00' },
} as const;
export type SlotPreset = keyof typeof AVAILABILITY_SLOT_PRESETS;

export const SLOT_PRESET_OPTIONS = Object.entries(AVAILABILITY_SLOT_PRESETS).map(([value, { label }]) => ({
  value,
  label,
}));

export const presetBlock = (shift: SlotPreset): AvailabilityBlock => {
  const { startTime, endTime } = AVAILABILITY_SLOT_PRESETS[shift];
  return { shift, startTime, endTime };
};

/** Every day with its hours; a day off has none. */
export type EditorWeek = Record<Weekday, AvailabilityBlock[]>;

const weekOf = (hours: (day: Weekday, index: number) => AvailabilityBlock[]): EditorWeek =>
  Object.fromEntries(WEEK.map((day, index) => [day, hours(day, index)])) as EditorWeek;

export interface StaffHours {
  availability?: WeeklyAvailability;
  workingDays: readonly string[];
  startTime: string;
  endTime: string;
  timing: string;
}

const isPreset = (shift: string): shift is SlotPreset => Object.hasOwn(AVAILABILITY_SLOT_PRESETS, shift);

/** By their name, where the times are those that the name stands for. */
const named = (startTime: string, endTime: string): AvailabilityBlock => {
  const known = Object.entries(AVAILABILITY_SLOT_PRESETS).find(
    ([, preset]) => preset.startTime === startTime && preset.endTime === endTime,
  );
  return { shift: known?.[0] ?? 'custom', startTime, endTime };
};

/** An older record names its hours and lists its days; "Night (8PM - 8AM)" begins with the word. */
function usualBlock({ startTime, endTime, timing }: StaffHours): AvailabilityBlock {
  if (startTime && endTime) return named(startTime, endTime);
  const word = timing.toLowerCase();
  const preset = (['morning', 'afternoon', 'evening', 'night', '24'] as const).find(each =>
    word.includes(each),
  );
  return presetBlock(preset === '24' ? '24hours' : (preset ?? 'morning'));
}

/** The week with which the editor opens: day by day where all seven are known, else from the usual hours. */
export function editorWeek(hours: StaffHours): EditorWeek {
  const { availability = {}, workingDays } = hours;
  // Some records name their days "mon".
  const days = WEEK.map(day => availability[day] ?? availability[day.slice(0, 3) as Weekday]);
  if (days.every(Boolean))
    return weekOf((day, index) => {
      const { enabled, blocks, shift = '', startTime, endTime } = days[index]!;
      if (blocks) return [...normalizeAvailability({ [day]: { blocks } })[day].blocks];
      if (enabled === false || shift === 'off') return [];
      if (startTime && endTime) return [{ shift: shift || 'custom', startTime, endTime }];
      return [presetBlock(isPreset(shift) ? shift : 'morning')];
    });
  const block = usualBlock(hours);
  const works = (day: Weekday) => workingDays.some(each => each.toLowerCase().startsWith(day.slice(0, 3)));
  return weekOf(day => (workingDays.length === 0 || works(day) ? [{ ...block }] : []));
}

const WEEKDAYS = WEEK.slice(0, 5);
const onWeekdays = (...blocks: AvailabilityBlock[]) =>
  weekOf((_, index) => (index < 5 ? blocks.map(block => ({ ...block })) : []));

export const QUICK_PRESETS: readonly [label: string, week: () => EditorWeek][] = [
  ['Mon – Fri (Morning)', () => onWeekdays(presetBlock('morning'))],
  ['Mon – Fri (Evening)', () => onWeekdays(presetBlock('evening'))],
  ['Mon – Fri (Night)', () => onWeekdays(presetBlock('night'))],
  [
    'Mon – Fri (Split: 10–12 & 6–9)',
    () =>
      onWeekdays(
        { shift: 'custom', startTime: '10:00', endTime: '12:00' },
        { shift: 'custom', startTime: '18:00', endTime: '21:00' },
      ),
  ],
  ['All 24 Hours', () => weekOf(() => [presetBlock('24hours')])],
  ['All 7 Days (Morning)', () => weekOf(() => [presetBlock('morning')])],
];

/** Monday's hours for the other weekdays too; a Monday off is no pattern. */
export const asOnMonday = (week: EditorWeek): EditorWeek =>
  week.monday.length === 0
    ? week
    : weekOf(day => (WEEKDAYS.includes(day) ? week.monday.map(block => ({ ...block })) : week[day]));

const USUAL = { startTime: '08:00', endTime: '14:00' };

/** What the editor hands on: the week, and its first hours for those who know only one pair of times. */
export function editorResult(week: EditorWeek): StaffHours & { availability: WeeklyAvailability } {
  const working = WEEK.filter(day => week[day].length > 0);
  const [first] = working[0] ? week[working[0]] : [];
  const { startTime, endTime } = first ?? USUAL;
  const isWholeDay = startTime === '00:00' && ['23:59', '00:00'].includes(endTime);
  const preset = first && isPreset(first.shift) ? AVAILABILITY_SLOT_PRESETS[first.shift].timing : 'Custom';
  return {
    workingDays: (working.length > 0 ? working : WEEKDAYS).map(capital),
    startTime,
    endTime,
    timing: isWholeDay ? '24 Hours' : preset,
    availability: Object.fromEntries(WEEK.map(day => [day, dayOfBlocks(week[day])])),
  };
}

/** The first day of whose hours one time is missing. */
export const unfinishedDay = (week: EditorWeek): string | undefined => {
  const day = WEEK.find(each => week[each].some(({ startTime, endTime }) => !startTime || !endTime));
  return day && capital(day);
};
