import { asNumber, asText, expectList, type Fields, firstOf } from '#core/kit/answers';
import { laboratory } from './labCalls';
import type { LabRoute } from './labRoutes';

/** How much is planned for a day, and of which kinds. */
export interface CalendarDaySummary {
  /** "YYYY-MM-DD" */
  day: string;
  count: number;
  types: string[];
}

function daySummary(entry: Fields): CalendarDaySummary {
  const { date, day, scheduledDate, referenceDate, count, itemCount, taskCount, types } = entry;
  return {
    day: asText(firstOf(date, day, scheduledDate, referenceDate)).slice(0, 10),
    count: asNumber(firstOf(count, itemCount, taskCount)) ?? 0,
    types: Array.isArray(types) ? types.map(asText).filter(Boolean) : [],
  };
}

/** A step of a schedule event, and the state to which it leads: shown at once, also while it waits here. */
const step =
  <Body extends object = Record<never, never>>(route: LabRoute, status: string) =>
  (id: string, body?: Body): Promise<unknown> =>
    laboratory.write(route, [id], body, {
      collection: 'schedule-events',
      itemId: id,
      localOnlyFields: { status },
    });

/** What the laboratory has planned: schedule events, and the requests that are due. */
export const labCalendarService = {
  getFacilityTasks: async (
    query: { period: string; referenceDate: string },
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    expectList(
      await laboratory.read('getFacilityTasks', [], { ...query, _noMerge: true }, signal),
      'tasks',
      'events',
    ),
  getCalendarSummary: async (
    query: { startDate: string; endDate: string },
    signal?: AbortSignal,
  ): Promise<CalendarDaySummary[]> =>
    expectList(
      await laboratory.read('getCalendarSummary', [], { ...query, _noMerge: true }, signal),
      'days',
    ).map(daySummary),

  accept: step('acceptEvent', 'accepted'),
  start: step('startEvent', 'in_progress'),
  resume: step('resumeEvent', 'in_progress'),
  hold: step<{ holdReason: string }>('holdEvent', 'on_hold'),
  complete: step<{ completedAt: string; completionNotes: string }>('completeEvent', 'completed'),
  decline: step<{ reason: string }>('declineEvent', 'declined'),
};
