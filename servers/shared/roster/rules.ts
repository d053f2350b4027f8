/*
 * Tells what speaks against somebody working a turn. turnOf turns a stored place into plain
 * numbers, violationsOf holds it against the person's other turns, absences and limits, and
 * isBroken separates findings that forbid the turn from mere warnings. Nothing is read from a
 * table here: the caller gathers all of it in a Checked. Days in a row are reckoned with the day
 * number, rest and hours with start and end in milliseconds.
 */
import type { Person, Place, Violation } from './records';
import { dayNumber, HOUR, isWeekend, shortDay } from './times';

/** One turn of somebody, as the rules see it. */
export interface Turn {
  slotId: string;
  day: string;
  /** The day, counted through. */
  number: number;
  isWeekend: boolean;
  start: number;
  end: number;
  isNight: boolean;
  label: string;
  unitId: string;
}
/**
 * A night that ends the next morning counts wholly for the day on which it begins, also for the
 * weekend.
 */
export const turnOf = (place: Place & { _id: string }): Turn => ({
  slotId: place._id,
  day: place.shiftDate,
  number: dayNumber(place.shiftDate),
  isWeekend: isWeekend(place.shiftDate),
  start: Date.parse(place.shiftStart),
  end: Date.parse(place.shiftEnd),
  isNight: place.shiftDefinition?.isNight === true,
  label: place.shiftDefinition?.label ?? 'Shift',
  unitId: place.unitId,
});
/**
 * Both the first and the last day belong to it.
 */
export interface Away {
  startDate: string;
  endDate: string;
  leaveType?: string;
  /** Only asked for so far. */
  isWish?: boolean;
}
/**
 * What is missing here falls back to USUAL. Nights are excluded only by an explicit false.
 */
export interface Limits {
  minRestHours?: number;
  maxConsecutiveShifts?: number;
  maxConsecutiveNights?: number;
  contractHoursPerFortnight?: number;
  nightEligible?: boolean;
}

const USUAL = {
  minRestHours: 11,
  maxConsecutiveShifts: 6,
  maxConsecutiveNights: 4,
  contractHoursPerFortnight: 84,
};
const LEAVE: Record<string, string> = {
  annual: 'annual leave',
  sick: 'sick leave',
  study: 'study leave',
  maternity: 'maternity leave',
  bereavement: 'bereavement leave',
};

const FAR = 16;

/**
 * Makes "Head_Nurse" and "head-nurse" both "head nurse", so that spellings of a role compare
 * equal.
 */
const plain = (text: string) =>
  text
    .replace(/[\s_-]+/g, ' ')
    .trim()
    .toLowerCase();

/** What somebody works as. A midwife is listed among the nurses, and is none on a surgical ward. */
const workOf = ({ role, title = '' }: Pick<Person, 'role' | 'title'>): string =>
  /midwife/i.test(title) ? 'Midwife' : role;

const DOCTORS = /doctor|physician/;

/** Head nurses are nurses too. */
export function fitsRole(person: Pick<Person, 'role' | 'title'>, wanted: string): boolean {
  // A head nurse fits a nurse's place by the ending, but a nurse does not fit a head nurse's.
  // Somebody with the role nurse and a midwife's title fits only a midwife's place.
  const [work, role] = [plain(workOf(person)), plain(wanted)];
  if (role === 'doctor') return DOCTORS.test(work);
  return work === role || (role === 'nurse' && /\bnurse$/.test(work));
}

/**
 * Turns that merely touch, one ending at 14:00 and the next beginning then, do not overlap.
 */
const overlaps = (one: Turn, other: Turn) => one.start < other.end && one.end > other.start;

/** How many days in a row somebody works with this one among them. */
function inARow(day: number, turns: readonly Turn[], counts: (turn: Turn) => boolean): number {
  // A set, so that two turns on one day count as one day.
  const days = new Set(turns.filter(counts).map(({ number }) => number));
  // Starts at 1 for the day itself: day 100 with turns on 98, 99 and 101 gives 4.
  let count = 1;
  for (let before = day - 1; days.has(before); before--) count++;
  for (let after = day + 1; days.has(after); after++) count++;
  return count;
}

export interface Checked {
  person: Pick<Person, 'role' | 'title' | 'isActive'>;
  /** Their other turns, this one left out. */
  turns: readonly Turn[];
  away: readonly Away[];
  limits?: Limits;
}

/** Everything that speaks against somebody's turn, the gravest first. */
export function violationsOf(turn: Turn, roleRequired: string, checked: Checked): Violation[] {
  const { person, away, limits = {} } = checked;
  // No rule looks further than this, and people have many months of turns.
  const turns = checked.turns.filter(each => Math.abs(each.number - turn.number) <= FAR);
  // The order comes from the order of the checks below: blocking, hard, then warning. A new rule
  // belongs among those of its severity, since planLines reports the first broken one.
  const found: Violation[] = [];
  const say = (severity: Violation['severity'], code: string, message: string) =>
    found.push({ code, severity, message });
  // Only a missing limit takes the usual one; a limit of 0 stands.
  const limit = (name: keyof typeof USUAL) => limits[name] ?? USUAL[name];

  if (person.isActive === false) say('blocking', 'NOT_ACTIVE', 'No longer works here.');
  const same = turns.find(other => overlaps(turn, other));
  if (same) {
    const when = same.day === turn.day ? 'the same day' : shortDay(same.day);
    say('blocking', 'DOUBLE_BOOKED', `Works the ${same.label.toLowerCase()} of ${when}.`);
  }
  const leave = away.find(each => each.startDate <= turn.day && each.endDate >= turn.day);
  if (leave && !leave.isWish) {
    const kind = LEAVE[leave.leaveType ?? ''] ?? 'leave';
    say('hard', 'ON_LEAVE', `On ${kind} until ${shortDay(leave.endDate)}.`);
  }
  if (turn.isNight && limits.nightEligible === false) say('hard', 'NIGHTS_EXCLUDED', 'Works no nights.');

  const rest = limit('minRestHours');
  for (const other of turns) {
    const [first, second] = other.start < turn.start ? [other, turn] : [turn, other];
    // From 22:00 to 07:00 are 9 hours, too few for the usual 11; exactly 11 pass. Overlapping
    // turns come out negative and are skipped, as they are reported as double booked.
    const hours = (second.start - first.end) / HOUR;
    if (hours < 0 || hours >= rest) continue;
    const what = `the ${other.label.toLowerCase()} of ${shortDay(other.day)}`;
    const word = other === first ? 'after' : 'before';
    say(
      'hard',
      'MIN_REST',
      `${hours < 1 ? 'No' : `Only ${Math.round(hours)} hours of`} rest ${word} ${what}; ${rest} hours are needed.`,
    );
    // One finding about rest is enough, be it before or after the turn.
    break;
  }
  const days = inARow(turn.number, turns, () => true);
  if (days > limit('maxConsecutiveShifts'))
    say('hard', 'MAX_CONSECUTIVE_SHIFTS', `Would work ${days} days in a row.`);
  // A day turn gets 0, so a row of nights beside it is not held against it.
  const nights = turn.isNight ? inARow(turn.number, turns, each => each.isNight) : 0;
  if (nights > limit('maxConsecutiveNights'))
    say('hard', 'MAX_CONSECUTIVE_NIGHTS', `Would work ${nights} nights in a row.`);

  if (!fitsRole(person, roleRequired))
    say(
      'warning',
      'ROLE_MISMATCH',
      `Is a ${workOf(person).toLowerCase()}; a ${roleRequired.toLowerCase()} is needed.`,
    );
  // A wish does not forbid the turn, but fillPlaces looks for this code and lowers the score for
  // it.
  if (leave?.isWish) say('warning', 'REQUESTED_OFF', 'Asked for this day off.');
  // Fourteen days with this one among them, six before and seven after. The sum starts with this
  // turn's own hours: seven turns of 12 hours come to 84 and pass the usual contract, an eighth
  // makes 96.
  const hours = turns
    .filter(({ number: day }) => day >= turn.number - 6 && day <= turn.number + 7)
    .reduce((sum, { start, end }) => sum + (end - start) / HOUR, (turn.end - turn.start) / HOUR);
  const contract = limit('contractHoursPerFortnight');
  if (hours > contract)
    say(
      'warning',
      'MAX_HOURS',
      `Comes to ${Math.round(hours)} hours in two weeks; the contract says ${contract}.`,
    );
  return found;
}

export const isBroken = ({ severity }: Violation): boolean => severity !== 'warning';
