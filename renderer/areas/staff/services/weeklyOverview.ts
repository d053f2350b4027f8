import { asText } from '#core/kit/answers';
import { type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { staffService } from './staffService';

/** What somebody works in this week, as the roster has it. */
const weeklyRowOf = recordReader('roster', {
  staffId: reference('staffId', '_id', 'id'),
  userId: reference('userId', 'user'),
  name: row => [text('firstName')(row), text('lastName')(row)].filter(Boolean).join(' ') || text('name')(row),
  role: text('role'),
  department: text('department.name', 'department'),
  /** "off" or a record for each weekday. */
  week: ({ week }): unknown => week,
  availability: ({ availability }): unknown => availability,
  shifts: ({ shifts }): unknown => shifts,
  workingDays: ({ workingDays }): string[] => (Array.isArray(workingDays) ? workingDays.map(asText) : []),
  startTime: text('startTime'),
  endTime: text('endTime'),
  shift: text('shift'),
  timing: text('timing'),
});
export type WeeklyOverviewEntry = RecordBy<typeof weeklyRowOf>;

/** This week of everybody, or of one person. */
export const loadWeek = async (staffId?: string, signal?: AbortSignal): Promise<WeeklyOverviewEntry[]> =>
  weeklyRowOf.list(await staffService.getWeeklyRoster(staffId ? { staffId } : {}, signal));
