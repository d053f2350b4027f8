export const computerZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

/** The zones that a facility's shift times can be meant in, the likeliest first. */
export const zonesToOffer = (...likely: readonly string[]): string[] => [
  ...new Set(
    [...likely, computerZone(), 'Pacific/Port_Moresby', 'Pacific/Apia', 'Pacific/Fiji', 'UTC'].filter(
      Boolean,
    ),
  ),
];

/** What most hospitals work by. */
export const DEFAULT_SHIFT_DEFINITIONS = [
  {
    code: 'AM',
    label: 'Morning',
    startTime: '06:00',
    endTime: '14:00',
    isNight: false,
    sortOrder: 1,
    colour: '#4599F6',
  },
  {
    code: 'PM',
    label: 'Afternoon',
    startTime: '14:00',
    endTime: '22:00',
    isNight: false,
    sortOrder: 2,
    colour: '#F59E0B',
  },
  {
    code: 'N',
    label: 'Night',
    startTime: '22:00',
    endTime: '06:00',
    isNight: true,
    sortOrder: 3,
    colour: '#7C5CFC',
  },
] as const;
