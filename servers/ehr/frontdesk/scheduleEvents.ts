import { paged, type Query, select } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import { tasks } from '#servers/sample/care';

interface ScheduleEvent {
  _id: string;
  doctorId?: string;
  status: string;
  facilityId: string;
}

/** Each step with the state after it, and the time it notes. */
const STEPS: Record<string, { to: string; stamp?: string }> = {
  start: { to: 'in_progress', stamp: 'startedAt' },
  hold: { to: 'on_hold', stamp: 'heldAt' },
  resume: { to: 'in_progress', stamp: 'resumedAt' },
  complete: { to: 'completed', stamp: 'completedAt' },
  reschedule: { to: 'pending', stamp: 'rescheduledAt' },
  snooze: { to: 'snoozed' },
  decline: { to: 'declined', stamp: 'declinedAt' },
  accept: { to: 'accepted', stamp: 'acceptedAt' },
  'request-reassignment': { to: 'reassignment_requested' },
};

const eventsOf = (call: Call) => call.table<ScheduleEvent>('schedule-events');

function list(call: Call, more: Query = {}) {
  const rows = select(eventsOf(call), { ...call.query, ...more }, { date: 'startTime', sort: 'startTime' });
  return paged(rows, call.query);
}

/** The days around the reference date that a facility's task list covers. */
function periodOf({ period, referenceDate, tz }: Query): Query {
  const [today = ''] = new Date().toLocaleString('sv-SE', { timeZone: tz }).split(' ');
  const day = referenceDate ?? today;
  if (period !== 'WEEKLY') return { date: day };
  const end = new Date(`${day}T00:00:00Z`);
  end.setUTCDate(end.getUTCDate() + 6);
  return { startDate: day, endDate: end.toISOString().slice(0, 10) };
}

export default routes(ehr => {
  const own = (call: Call) => list(call, { doctorId: call.user._id });
  ehr.get('/schedule-events/doctor/list', own);
  ehr.get('/schedule-events/doctor/agenda', own);
  ehr.get('/schedule-events/doctor/timeline', own);
  ehr.get('/schedule-events/facility/tasks', call => list(call, periodOf(call.query)));
  ehr.resource('/schedule-events', { date: 'startTime', defaults: { status: 'pending' }, sample: tasks });
  for (const [name, { to, stamp }] of Object.entries(STEPS)) {
    ehr.patch(`/schedule-events/:id/${name}`, call => {
      const noted = stamp ? { [stamp]: new Date().toISOString() } : {};
      return eventsOf(call).update(call.params.id, { ...noted, ...call.body, status: to });
    });
  }
  ehr.patch('/schedule-events/:id/note', call =>
    eventsOf(call).update(call.params.id, { note: call.body.reason }),
  );
});
