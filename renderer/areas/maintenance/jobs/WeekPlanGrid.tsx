/*
 * Draws one week as a table with a row per person and a column per day. weekRows decides which
 * jobs fall into which cell, and here they become buttons that hand their order back through
 * onOpen. The component keeps no state, so another week only needs another weekStart.
 */
import { addDaysIso, formatOpsDateShort } from '#core/display/facilityTime';
import type { MaintenanceWorkOrder, Worker } from '../services/maintenanceRecords';
import { weekRows } from './jobRules';
import '../maintenance.css';

interface WeekPlanGridProps {
  rows: readonly MaintenanceWorkOrder[];
  workers: readonly Worker[];
  /** Its Monday. */
  weekStart: string;
  /**
   * Compared as text with the days of the columns, so it has to be an ISO date too.
   */
  today: string;
  onOpen: (order: MaintenanceWorkOrder) => void;
}

/** Who does what on which day of a week. */
export function WeekPlanGrid({ rows, workers, weekStart, today, onOpen }: WeekPlanGridProps) {
  // Has to be the same seven days in the same order as weekRows makes from weekStart, because the
  // cells find their day by position.
  const days = Array.from({ length: 7 }, (_, day) => addDaysIso(weekStart, day));
  return (
    <table className="mt-week" aria-label="Week plan">
      <thead>
        <tr>
          <th aria-label="Person" />
          {days.map(day => {
            // Only the first two words are kept: "Tue 5 Jan" becomes "Tue 5".
            const [weekday, date] = formatOpsDateShort(day).split(' ');
            return (
              <th key={day} data-today={day === today || undefined}>
                {weekday} {date}
              </th>
            );
          })}
        </tr>
      </thead>
      <tbody>
        {weekRows(rows, workers, weekStart).map(({ id, name, days: jobs }) => (
          <tr key={id}>
            <th scope="row">{name}</th>
            {jobs.map((ofDay, day) => (
              <td key={days[day]}>
                {ofDay.map(order => (
                  <button
                    key={order._id}
                    type="button"
                    data-kind={order.kind}
                    data-priority={order.priority}
                    data-done={order.status === 'completed' || undefined}
                    onClick={() => onOpen(order)}
                  >
                    {order.plannedStart} {order.location}: {order.title}
                    {order.status === 'waiting_parts' && ', if parts arrive'}
                    {order.priority === 'emergency' && ' (emergency)'}
                    {order.status === 'completed' && ' (done)'}
                  </button>
                ))}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
