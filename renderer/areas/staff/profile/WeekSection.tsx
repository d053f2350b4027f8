/*
 * Shows a person's week as a list of days, with the sum of its hours in the heading. WeekSection
 * loads the overview and picks the person's row; that row and the person then go to both the list
 * and the sum. Both ask resolveDayShift for each day, so that the letters and the hours rest on
 * the same shifts.
 */
import { capital } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson } from '../services/staffService';
import { resolveDayShift, todayDayKey, WEEK } from '../services/weeklyHours';
import { loadWeek, type WeeklyOverviewEntry } from '../services/weeklyOverview';
import { hoursOfDay } from '../services/workSchedule';
import { shiftCode } from '../vocabulary';

/** Seven letters, one a day, and how long the week is. */
export function WeekOf({ entry, person }: { entry?: WeeklyOverviewEntry; person?: StaffMember }) {
  // Read once for the whole list, so that each day is compared with the same "today".
  const today = todayDayKey().key;
  return (
    <ol className="spn-week">
      {WEEK.map((day, index) => {
        const { code, blocks } = resolveDayShift(entry, person, day, index);
        const { letter, label, color } = shiftCode(code);
        const hours = blocks.map(({ startTime, endTime }) => `${startTime}–${endTime}`).join(', ');
        return (
          <li
            key={day}
            title={[capital(day), label, hours].filter(Boolean).join(' · ')}
            aria-current={day === today ? 'date' : undefined}
            style={code === 'off' ? undefined : { background: `var(--mantine-color-${color}-0)` }}
          >
            <small>{capital(day).slice(0, 3)}</small>
            <span aria-hidden>{letter}</span>
            <span className="spn-spoken">{label}</span>
          </li>
        );
      })}
    </ol>
  );
}

const hoursOfWeek = (entry: WeeklyOverviewEntry | undefined, person: StaffMember) => {
  // A day of leave adds nothing, even where it has blocks: four days of 8 hours and one of leave
  // make 32.
  const sum = WEEK.reduce((hours, day, index) => {
    const { code, blocks } = resolveDayShift(entry, person, day, index);
    return code === 'leave' ? hours : hours + hoursOfDay(blocks);
  }, 0);
  // Rounded to one decimal for the heading: 37.25 becomes 372.5, then 373, and is shown as 37.3.
  return Math.round(sum * 10) / 10;
};

/** Somebody's present week, by the roster where they are on one. */
export function WeekSection({ person }: { person: StaffMember }) {
  const week = useLoaded({
    choice: [person._id],
    // Somebody without a row gives null, not undefined: the heading takes undefined for "not
    // loaded yet" and would otherwise show no hours for them.
    load: async signal => (await loadWeek(person._id, signal)).find(row => isSamePerson(row, person)) ?? null,
    changes: ['staff'],
  });
  const entry = week.data ?? undefined;
  // A row whose week is missing, null or has no days doesn't count as a roster, and the heading
  // then says "by usual hours".
  const isRostered = entry?.week !== undefined && Object.keys(entry.week ?? {}).length > 0;
  return (
    <section>
      <h3>
        This week{week.data !== undefined && ` · ${hoursOfWeek(entry, person)} h`}
        {week.data !== undefined && !isRostered && <small> by usual hours</small>}
      </h3>
      <Loaded from={week} failed="This week could not be loaded.">
        {() => <WeekOf entry={entry} person={person} />}
      </Loaded>
    </section>
  );
}
