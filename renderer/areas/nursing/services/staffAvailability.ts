/*
 * Asks a roster several times, for now and for later moments, and boils the answers down to who is
 * working and when each of the others comes on next. `loadStaffAvailability` gathers this,
 * `staffAvailabilityBadge` turns it into a label for one person, and `availabilityRank` orders
 * such badges. The current rows and the next shifts stay apart, because what somebody does now
 * goes before what is planned. A roster that cannot be read ends as null and not as an error, and
 * the badge then makes no claim about anybody.
 */
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { onHospitalClock } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { SHIFT_TYPES, type Shift, type ShiftType, toLocalDateString } from './shifts';

type RosterQuery = Record<string, string>;
/**
 * The answer is left unknown, because it may be a bare list or one wrapped in `data`. It is
 * checked where it is read.
 */
export type RosterReader = (query: RosterQuery) => Promise<unknown>;

export interface NextShift {
  startTime: string;
  endTime: string;
  /**
   * Counted by the hospital's calendar day at the moment of the probe that found the shift.
   */
  day: 'today' | 'tomorrow';
}

/** Who works now, and who comes on next. */
export interface StaffAvailability {
  /** Each person's row of the roster; null when it could not be read. */
  availability: ReadonlyMap<string, Fields> | null;
  /**
   * Also holds people who are on duty now, so it must be read after the current status, as the
   * badge does.
   */
  nextShifts: ReadonlyMap<string, NextShift>;
}

export interface AvailabilityBadge {
  /** Whether work can be given to them. */
  selectable: boolean;
  /**
   * `unknown` means that the roster could not be read, `not_rostered` that it was read and has no
   * row for them.
   */
  status: 'on_shift' | 'on_break' | 'on_leave' | 'next_shift' | 'off_shift' | 'not_rostered' | 'unknown';
  label: string;
  tone: 'on' | 'break' | 'off' | 'next' | 'muted';
  shiftName?: string;
  /** They can be chosen, but are not expected to work. */
  warning?: true;
}

/**
 * Steps of two hours, so a shift that starts and ends between two probes can be missed.
 */
const HOURS_AHEAD = [2, 4, 6, 8, 10, 12];
/**
 * Hours at which the shifts start. `shiftNameOf` has the same bounds written out, so both must
 * change together.
 */
const BEGINS: Record<ShiftType, number> = { morning: 6, afternoon: 14, night: 22 };

/**
 * Two digits in each part make the text sort like the time, which lets start times be compared as
 * strings: '14:00:00' > '12:00:00'.
 */
const clock = (date: Date) =>
  [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
/**
 * Rows name the person under different keys. An empty id means that the row belongs to nobody and
 * is passed over when next shifts are gathered.
 */
const idIn = (row: Fields) => asText(firstOf(row.staffId, row.userId, row.id));
const statusIn = (row: Fields) => asText(row.status).toLowerCase();

/** The moments at which the roster is looked at: through this day, and at each shift of tomorrow. */
function probes(now: Date): { at: Date; shift?: Shift }[] {
  // Midnight of the next day. Day 32 of a month rolls over into the next one by itself.
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1);
  const shifts = SHIFT_TYPES.map(shiftType => {
    // A copy, because `setHours` changes the date it is called on and `tomorrow` is needed for the
    // other shifts.
    const at = new Date(tomorrow);
    at.setHours(BEGINS[shiftType]);
    return { at, shift: { shiftDate: toLocalDateString(tomorrow), shiftType } };
  });
  const hours = HOURS_AHEAD.map(hour => ({ at: new Date(now.getTime() + hour * 3_600_000) }));
  // Earliest first, since the first shift found for a person is the one kept. From noon this gives
  // 14, 16, 18, 20, 22 and 0 o'clock, then tomorrow's 6, 14 and 22.
  return [...hours, ...shifts].sort((a, b) => a.at.getTime() - b.at.getTime());
}

/**
 * Reads the roster of now, of the coming hours and of tomorrow. `getRoster` is usually
 * `staffService.getStaffAvailability`, and the first query the current shift.
 */
export async function loadStaffAvailability(
  getRoster: RosterReader,
  firstQuery: RosterQuery | Shift = {},
  moment: Date = serverNow(),
): Promise<StaffAvailability> {
  // Its days and hours are those of the roster.
  const now = onHospitalClock(moment) ?? moment;
  // `now` shows the hospital's time in this computer's zone, so it is not the real instant. This
  // takes the difference off again before a query: with a clock ten hours ahead, 06:00 becomes
  // 20:00 of the day before.
  const momentOf = (at: Date) => new Date(at.getTime() + moment.getTime() - now.getTime());
  const later = probes(now);
  // A rejected query becomes undefined, so one failure neither rejects `Promise.all` nor loses the
  // other answers.
  const ask = (query: RosterQuery) =>
    getRoster(query).then(
      answer => answer,
      () => undefined,
    );
  // The answers come back in the order of the queries, so the one at place n in `others` belongs
  // to `later[n]`.
  const [first, ...others] = await Promise.all([
    ask({ ...firstQuery }),
    ...later.map(({ at, shift }) => ask({ at: momentOf(at).toISOString(), ...shift })),
  ]);
  const inner = isRecord(first) && first.data ? first.data : first;
  // Undefined when no list came, which is different from an empty list, where the roster was read
  // and nobody is on it.
  const rowsNow = Array.isArray(inner) ? inner.filter(isRecord) : undefined;
  const nextShifts = new Map<string, NextShift>();
  const answers = [
    { at: now, rows: rowsNow ?? [] },
    ...others.map((answer, place) => ({ at: later[place]!.at, rows: listOf(answer).filter(isRecord) })),
  ];
  for (const { at, rows } of answers) {
    // The probe twelve hours after noon falls on midnight and so already counts as tomorrow.
    const isSameDay = toLocalDateString(at) === toLocalDateString(now);
    for (const row of rows) {
      const id = idIn(row);
      const status = statusIn(row);
      // The first hit stays, and with the probes in order it is the earliest. A row on leave is
      // passed over without being kept, so a later probe can still find the shift after the leave.
      if (!id || nextShifts.has(id) || status === 'on_leave') continue;
      const startTime = asText(row.startTime);
      const isOnDuty = status === 'on_shift' || status === 'on_break';
      // Off duty today counts only if the start is still ahead: at noon 14:00 is kept and 06:00 is
      // not. On another day any status but leave counts, such as 'scheduled'.
      if (isOnDuty || !isSameDay || startTime > clock(now))
        nextShifts.set(id, {
          startTime,
          endTime: asText(row.endTime),
          day: isSameDay ? 'today' : 'tomorrow',
        });
    }
  }
  // If a person has several rows, the last one stays in the map.
  return { availability: rowsNow ? new Map(rowsNow.map(row => [idIn(row), row])) : null, nextShifts };
}

/**
 * Cuts the seconds off: '06:00:00' becomes '06:00'.
 */
const hourAndMinute = (time: unknown) => asText(time).slice(0, 5);

function shiftTime({ startTime, endTime }: { startTime?: unknown; endTime?: unknown }): string {
  const from = hourAndMinute(startTime);
  const to = hourAndMinute(endTime);
  // Without an end the start stands alone. Without a start the result is empty, even if the end is
  // known.
  return from && to ? `${from} to ${to}` : from;
}

function shiftNameOf(startTime: unknown): string | undefined {
  // Parsing stops at the colon, so '14:00:00' gives 14. An empty text gives NaN and no name.
  const hour = Number.parseInt(asText(startTime), 10);
  if (Number.isNaN(hour)) return undefined;
  // The start hour belongs to the shift and the end hour does not: 13 is Morning, 14 is Afternoon,
  // and 22 to 5 is Night.
  const type = hour >= 6 && hour < 14 ? 'Morning' : hour >= 14 && hour < 22 ? 'Afternoon' : 'Night';
  return `${type} shift`;
}

/** What pickers show beside somebody who could take over. */
export function staffAvailabilityBadge(
  staffId: string,
  availability: StaffAvailability['availability'],
  nextShifts: StaffAvailability['nextShifts'] = new Map(),
): AvailabilityBadge {
  // Nobody is held back by a roster that failed to load. Next shifts that later probes did find
  // are not shown either.
  if (!availability) return { selectable: true, status: 'unknown', label: '', tone: 'muted' };
  const row = availability.get(staffId);
  const status = row && statusIn(row);
  const time = row ? shiftTime(row) : '';
  const shiftName = shiftNameOf(row?.startTime);
  if (status === 'on_shift')
    return { selectable: true, status, label: `On shift ${time}`.trim(), tone: 'on', shiftName };
  if (status === 'on_break')
    return {
      selectable: true,
      status,
      label: time ? `On break · ${time}` : 'On break',
      tone: 'break',
      shiftName,
    };
  // The one status that bars a choice. It comes before the next shift, so somebody on leave today
  // and rostered tomorrow still cannot be picked.
  if (status === 'on_leave') return { selectable: false, status, label: 'On leave', tone: 'off' };
  const next = nextShifts.get(staffId);
  if (next) {
    const when = shiftTime(next);
    // The first wording goes before the hours, the second stands alone when no start is known.
    const [known, unknown] =
      next.day === 'tomorrow' ? ['Tomorrow', 'Rostered tomorrow'] : ['Next shift', 'Next shift'];
    return {
      selectable: true,
      status: 'next_shift',
      label: when ? `${known} ${when}` : unknown,
      tone: 'next',
      shiftName: shiftNameOf(next.startTime),
    };
  }
  // Any other status of the row ends here and is reported as `off_shift`, for example a shift that
  // is over.
  if (row) {
    const label = time ? `Off duty · rostered ${time}` : 'Off duty';
    return { selectable: true, status: 'off_shift', label, tone: 'off', shiftName, warning: true };
  }
  return { selectable: true, status: 'not_rostered', label: 'Not rostered', tone: 'off', warning: true };
}

/**
 * The place in this list is the rank, 0 for on shift and 6 for on leave. A new status must be
 * added here too: `indexOf` gives -1 for a missing one, which would sort it before everybody.
 */
const RANK: AvailabilityBadge['status'][] = [
  'on_shift',
  'on_break',
  'next_shift',
  'unknown',
  'off_shift',
  'not_rostered',
  'on_leave',
];

/** Those who can take over soonest come first. */
export const availabilityRank = ({ status }: AvailabilityBadge): number => RANK.indexOf(status);
