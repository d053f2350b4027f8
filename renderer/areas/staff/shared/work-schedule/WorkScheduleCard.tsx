/*
 * Sets out one person's usual week as a strip of weekdays and a list of facts, both taken from a
 * single computeWorkSchedule call. A roster row, if one is handed in, overrules the usual hours
 * for the two facts that concern today; the other facts stay as computed.
 */
import { capital } from '#core/kit/words';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { isAtWork, type OnShiftRow } from '../../services/onShift';
import { todayDayKey, WEEK, type WeeklyHours } from '../../services/weeklyHours';
import { computeWorkSchedule } from '../../services/workSchedule';
import './work-schedule.css';

/**
 * A zero is a value like any other and reads "0 hrs"; undefined alone becomes the dash.
 */
const hours = (value: number | undefined) => (value === undefined ? '—' : `${value} hrs`);

/** When somebody usually works, by their record. Of today the roster knows better, where it tells. */
export function WorkScheduleCard({ staff, row }: { staff: WeeklyHours; row?: OnShiftRow }) {
  // `days` is searched with capitalised names, so a WEEK key passes through capital() first, while
  // `today` is compared with the bare key.
  const { days, timing, perDay, weekHours, lastWorked, worksToday } = computeWorkSchedule(staff);
  // Without a row this and isOnLeave are both false, and lastWorked and worksToday decide.
  const isHere = row !== undefined && isAtWork(row);
  const isOnLeave = row?.status === 'on_leave';
  const today = todayDayKey().key;
  return (
    <PageCard title="Work Schedule" tools={<span className="wsc-note">This week</span>}>
      <ol className="wsc-days">
        {WEEK.map(day => (
          <li
            key={day}
            title={capital(day)}
            data-on={days.includes(capital(day)) || undefined}
            aria-current={day === today ? 'date' : undefined}
          >
            {capital(day).slice(0, 3).toUpperCase()}
          </li>
        ))}
      </ol>
      <FactList
        facts={[
          ['Shift Timing', timing],
          ['Hours / Day', hours(perDay)],
          ['Days / Week', days.length > 0 ? `${days.length} days` : '—'],
          ['This Week', hours(weekHours)],
          ['Last Worked', isHere ? 'Today' : isOnLeave ? '—' : lastWorked],
          [
            'On Duty Today',
            isHere ? 'Yes' : isOnLeave ? 'No' : days.length === 0 ? '—' : worksToday ? 'Yes' : 'No',
          ],
        ]}
      />
    </PageCard>
  );
}
