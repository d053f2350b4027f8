/*
 * Holds the decisions behind the roster screen, apart from any drawing: which period opens, how
 * shifts fall into weeks, columns and cells, what the next step is and how answers from the server
 * are worded. The state of a place is worked out in one function, which the grid, the strip, the
 * column times and the list of those who lose a shift all build on. Days are ISO text and are
 * compared as such. Nothing is kept between calls; the current day or time is an argument or read
 * from the clock as its default.
 */
import { serverNow } from '#core/http/serverTime';
import { isRecord, listOf } from '#core/kit/answers';
import {
  addDays,
  dayAndMonth,
  formatDay,
  hospitalDay,
  parseDay,
  parseMoment,
  toIsoDay,
  weekdayName,
} from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import { publishRefusalOf, rosterViolationOf } from '../services/rosterRecords';
import type {
  GenerateResult,
  PublishRefusal,
  PublishResult,
  RosterPeriod,
  RosterShift,
  RosterViolation,
  ShiftDefinition,
  SlotViolationRow,
  StaffingRequirement,
  UnitType,
} from '../services/rosterService';
import { isBroken } from '../vocabulary';

/**
 * What is shown after an action. The detail is left undefined where there is nothing to add.
 */
export interface Notice {
  kind: 'info' | 'warn' | 'error';
  text: string;
  detail?: string;
}

/**
 * Adds a plain 's', so it suits words that form their plural that way. Zero takes the plural: "0
 * shifts".
 */
export const countOf = (count: number, one = 'shift'): string => `${count} ${one}${count === 1 ? '' : 's'}`;

/** "11 Jan" */
export function shortDay(day: string): string {
  // Text that can't be read as a day is shown as it came, not as an error.
  const date = parseDay(day);
  return date ? dayAndMonth(date) : day;
}
/** "Tue 12 Jan" */
export function weekdayAndDay(day: string): string {
  const date = parseDay(day);
  return date ? `${weekdayName(date).slice(0, 3)} ${shortDay(day)}` : day;
}

/** "14 Dec – 10 Jan 2027", or the name that somebody gave it. */
export function periodLabel({
  name,
  startDate,
  endDate,
}: Pick<RosterPeriod, 'name' | 'startDate' | 'endDate'>) {
  const [start, end] = [parseDay(startDate), parseDay(endDate)];
  if (name) return name;
  if (!start || !end) return `${startDate} – ${endDate}`;
  // The first year is named just where the two differ; the second always follows.
  const year = start.getFullYear() === end.getFullYear() ? '' : ` ${start.getFullYear()}`;
  return `${shortDay(startDate)}${year} – ${shortDay(endDate)} ${end.getFullYear()}`;
}

/** The same without years, for those around today. */
export const shortPeriodLabel = (period: RosterPeriod): string =>
  period.name || `${shortDay(period.startDate)} – ${shortDay(period.endDate)}`;

/** The period that a unit opens with: the one asked for, else that of today, else the newest. */
export function firstPeriod(
  periods: readonly RosterPeriod[],
  preferred?: string | null,
  day = hospitalDay(),
): RosterPeriod | undefined {
  // A missing or outdated id matches nothing and falls through to the next choice. The sort works
  // on a copy, so the caller's list keeps its order, and an empty list gives undefined.
  return (
    periods.find(({ _id }) => _id === preferred) ??
    periods.find(({ startDate, endDate }) => startDate <= day && endDate >= day) ??
    periods.toSorted((a, b) => b.startDate.localeCompare(a.startDate))[0]
  );
}

/**
 * Without periods this is empty text, which nextDates takes as "nothing to follow on".
 */
export const lastEnd = (periods: readonly RosterPeriod[]): string =>
  periods
    .map(({ endDate }) => endDate)
    .sort()
    .at(-1) ?? '';

/** Four weeks from the day after the last period, or from the next Monday. */
export function nextDates(last: string, day = hospitalDay()): { startDate: string; endDate: string } {
  // On Wednesday 6 February with no period to follow, the week began on the 4th and the start is
  // the 11th. On a Monday it is the Monday after, not the same day. Empty text sorts before any
  // day and so takes this way too.
  const startDate = last >= day ? addDays(last, 1) : addDays(weekOf(day).start, 7);
  return { startDate, endDate: addDays(startDate, 27) };
}

export type SlotState = 'cancelled' | 'filled' | 'freed' | 'open';
export const SLOT_STATES: Readonly<Record<SlotState, { label: string; color: string }>> = {
  cancelled: { label: 'Cancelled', color: 'neutral' },
  filled: { label: 'Filled', color: 'good' },
  freed: { label: 'Freed', color: 'critical' },
  open: { label: 'Unfilled', color: 'critical' },
};

/**
 * The order of the checks is the rule. A cancelled shift stays cancelled even with a person on it,
 * and a person makes a place filled whatever else the status says. An unknown status ends as open.
 */
export function slotState({
  status,
  assignedNurseId,
}: Pick<RosterShift, 'status' | 'assignedNurseId'>): SlotState {
  if (status === 'cancelled') return 'cancelled';
  if (assignedNurseId) return 'filled';
  return status === 'vacated' ? 'freed' : 'open';
}
/** Somebody is missing. A shift that is over needs nobody any more. */
export const isOpenSlot = (slot: RosterShift, now = serverNow().getTime()): boolean =>
  ['open', 'freed'].includes(slotState(slot)) && !(Date.parse(slot.shiftEnd) < now);

/**
 * The first day is the first within the period, so it need not be a Monday.
 */
export interface Week {
  first: string;
  days: string[];
}

/** Every day of a period, by weeks that begin on Monday. */
export function weeksOf({ startDate, endDate }: Pick<RosterPeriod, 'startDate' | 'endDate'>): Week[] {
  const weeks: Week[] = [];
  // A period that was typed wrong would else fill the page for ever.
  for (let day = startDate, count = 0; day && day <= endDate && count < 366; day = addDays(day, 1), count++) {
    const { start } = weekOf(day);
    const week = weeks.at(-1);
    // Compares the Mondays of both days, because the week's own first day may be a Thursday.
    if (week && weekOf(week.first).start === start) week.days.push(day);
    else weeks.push({ first: day, days: [day] });
  }
  return weeks;
}

const byTime = (a: ShiftDefinition, b: ShiftDefinition) =>
  a.sortOrder - b.sortOrder || a.startTime.localeCompare(b.startTime);

/** When the places of a column begin and end: shifts keep the times with which they were made. */
function timesOf(definition: ShiftDefinition, slots: readonly RosterShift[]): ShiftDefinition {
  // Cancelled shifts and those that carry no start time have no say in the times of the column.
  const own = slots.filter(
    slot =>
      slot.shiftDefinitionId === definition._id &&
      slot.shiftDefinition.startTime &&
      slotState(slot) !== 'cancelled',
  );
  const [first] = own;
  if (!first) return definition;
  const { startTime, endTime } = first.shiftDefinition;
  const isAlike = own.every(
    ({ shiftDefinition: each }) => each.startTime === startTime && each.endTime === endTime,
  );
  // Two shifts from 06:00 to 14:00 give the column those times. If one of them ran from 07:00 to
  // 19:00 instead, both times would be emptied.
  return { ...definition, ...(isAlike ? { startTime, endTime } : { startTime: '', endTime: '' }) };
}

/**
 * The shift times that a unit works by. One that is no longer offered stays where a roster has it; without times it has
 * several, which then stand with each place.
 */
export function columnsOf(
  definitions: readonly ShiftDefinition[],
  slots: readonly RosterShift[],
  requirements: readonly Pick<StaffingRequirement, 'shiftDefinitionId'>[],
): ShiftDefinition[] {
  // The current definition is preferred. The copy that a shift carries serves where the definition
  // is gone, and takes its id from the shift so that cell keys still match.
  const known = new Map(definitions.map(each => [each._id, each]));
  const used = new Map<string, ShiftDefinition>();
  for (const { shiftDefinitionId: id, shiftDefinition } of slots)
    if (!used.has(id)) used.set(id, known.get(id) ?? { ...shiftDefinition, _id: id });
  // A need for a shift time that is no longer offered adds no column, as there is no copy to fall
  // back on.
  for (const { shiftDefinitionId: id } of requirements) {
    const definition = known.get(id);
    if (definition) used.set(id, definition);
  }
  // With neither shifts nor needs, all definitions are offered. Both branches spread into a new
  // array, so sorting in place leaves the caller's list alone. Sorting has to come before timesOf:
  // an emptied start time would otherwise move its column to the front of those with the same sort
  // order.
  const columns = (used.size > 0 ? [...used.values()] : [...definitions]).sort(byTime);
  return columns.map(each => timesOf(each, slots));
}

/**
 * The grid's cells and the strip are both keyed by this, so a lookup has to build its key here
 * too.
 */
export const cellKey = (day: string, definitionId: string): string => `${day} ${definitionId}`;

/** The places of each cell of the grid, those of one role beside each other and the open ones last. */
export function cellsOf(slots: readonly RosterShift[]): Map<string, RosterShift[]> {
  const cells = new Map<string, RosterShift[]>();
  for (const slot of slots) {
    const key = cellKey(slot.shiftDate, slot.shiftDefinitionId);
    const cell = cells.get(key);
    if (cell) cell.push(slot);
    else cells.set(key, [slot]);
  }
  // The position in this list is the rank within a role: filled, freed, open, cancelled.
  const order = (slot: RosterShift) => ['filled', 'freed', 'open', 'cancelled'].indexOf(slotState(slot));
  // The arrays were made above, so they can be sorted in place. The id comes last to settle ties,
  // which keeps equal places from swapping when the server sends them in another order.
  for (const cell of cells.values())
    cell.sort(
      (a, b) =>
        a.roleRequired.localeCompare(b.roleRequired) ||
        order(a) - order(b) ||
        a.assignedStaffName.localeCompare(b.assignedStaffName) ||
        a._id.localeCompare(b._id),
    );
  return cells;
}

/** What a cell of the strip shows: how many are missing, and whether somebody's turn breaks a rule. */
export function stripOf(slots: readonly RosterShift[], issues: ReadonlyMap<string, SlotViolationRow>) {
  const cells = new Map<string, { missing: number; isBroken: boolean }>();
  for (const slot of slots) {
    const isOpen = isOpenSlot(slot);
    const issue = issues.get(slot._id);
    // Once somebody has accepted the breaches of a place, none of them counts here any more.
    const breaks = issue !== undefined && !issue.wasOverridden && issue.violations.some(isBroken);
    // Cells with nothing to show get no entry, so a reader must expect undefined for them.
    if (!isOpen && !breaks) continue;
    const key = cellKey(slot.shiftDate, slot.shiftDefinitionId);
    const cell = cells.get(key) ?? { missing: 0, isBroken: false };
    // Adds up over the places of a cell: two open ones and one with a breach give 2 missing and
    // broken.
    cells.set(key, { missing: cell.missing + Number(isOpen), isBroken: cell.isBroken || breaks });
  }
  return cells;
}

export type StepKey = 'setup' | 'newPeriod' | 'generate' | 'publish' | 'showGaps';
interface Step {
  key: StepKey;
  label: string;
}
export interface RosterNextStep {
  /**
   * Runs from 0, setup, through 1, dates and shifts, 2, gaps, and 3, ready to publish, to 4,
   * published or closed.
   */
  step: number;
  text: string;
  primary?: Step;
  secondary?: Step;
}
/**
 * What is left out counts as zero or as not allowed, so a caller without rights gets the text
 * without the button.
 */
interface Situation {
  /** The unit has shift times and needs. */
  configured: boolean;
  hasPeriod: boolean;
  periodStatus?: string;
  slotCount?: number;
  openCount?: number;
  canGenerate?: boolean;
  canPublish?: boolean;
  canCreatePeriod?: boolean;
}

/**
 * Takes the verb in both numbers: "1 shift still needs someone", "2 shifts still need someone".
 */
const still = (count: number, one: string, many: string) =>
  `${countOf(count)} still ${count === 1 ? one : many}`;
const BY_ADMINISTRATOR = 'An administrator publishes it.';

/** Until when leave in a roster can be asked for; nothing once the roster itself is over. */
export function cutoffText({ requestCutoffAt, endDate, status }: RosterPeriod, now: Date): string {
  // The end date is compared as a day, so the text still shows on the last day of the roster.
  const until = parseMoment(requestCutoffAt);
  if (!until || status === 'closed' || endDate < toIsoDay(now)) return '';
  return until > now
    ? `Leave can be asked for until ${formatDay(until)}.`
    : `Leave was to be asked for until ${formatDay(until)}.`;
}

/** The one thing to do next on a roster. */
export function rosterNextStep(of: Situation): RosterNextStep {
  // The branches below run from what is missing first to what is ready last, and each relies on
  // those before it having returned.
  const { slotCount = 0, openCount = 0, canGenerate, canPublish, canCreatePeriod, periodStatus } = of;
  const showGaps: Step = { key: 'showGaps', label: `Show ${openCount} unfilled` };
  // A unit without setup that has a roster with shifts goes on to the later steps, so the roster
  // can still be filled and published.
  if (!of.configured && !(of.hasPeriod && slotCount > 0))
    return {
      step: 0,
      text: 'This unit needs its shift times and how many staff each shift needs before a roster can be made.',
      primary: { key: 'setup', label: 'Finish setup' },
    };
  if (!of.hasPeriod)
    return {
      step: 1,
      text: 'Choose the dates to roster, usually four weeks at a time.',
      primary: canCreatePeriod ? { key: 'newPeriod', label: 'Create a roster period' } : undefined,
    };
  // Closed and published are settled before shifts and gaps are looked at; otherwise a live roster
  // with gaps would be offered for publishing again.
  if (periodStatus === 'closed')
    return { step: 4, text: 'This period is closed. It is kept as a record and can no longer be changed.' };
  if (periodStatus === 'published')
    return openCount > 0
      ? {
          step: 4,
          text: `Live: staff can see their shifts. ${still(openCount, 'has nobody on it', 'have nobody on them')}.`,
          primary: showGaps,
        }
      : { step: 4, text: 'Live: staff can see their shifts. Any change notifies the people it affects.' };
  if (slotCount === 0)
    return {
      step: 1,
      text: 'Turn this unit’s staffing needs into a shift for every day of the period.',
      primary: canGenerate ? { key: 'generate', label: 'Generate shifts' } : undefined,
    };
  // Showing the gaps is the main step even for those who may publish; publishing with gaps stands
  // second.
  if (openCount > 0) {
    const later = openCount === 1 ? 'it' : 'them';
    const next = canPublish ? `, or publish now and fill ${later} later.` : `. ${BY_ADMINISTRATOR}`;
    return {
      step: 2,
      text: `${still(openCount, 'needs someone', 'need someone')}. Click an unfilled shift on the roster to pick who works it${next}`,
      primary: showGaps,
      secondary: canPublish ? { key: 'publish', label: 'Publish anyway' } : undefined,
    };
  }
  return {
    step: 3,
    text: canPublish
      ? 'Every shift is filled. Publishing sends each person their shifts.'
      : `Every shift is filled. ${BY_ADMINISTRATOR}`,
    primary: canPublish ? { key: 'publish', label: 'Publish roster' } : undefined,
  };
}

/**
 * Matches either spelling. Such a warning says again what the open count tells, so it is taken out
 * before the kind of notice is chosen.
 */
const EXPECTED = /could not be filled by the optimi[sz]er/i;

export function generatedNotice(result: GenerateResult): Notice {
  const { slotsCreated, slotsKept, openSlots, placed, warnings } = result;
  const kept = slotsKept ? ` (${slotsKept} ${slotsKept === 1 ? 'was' : 'were'} already there)` : '';
  const lines = placed ? `, ${placed} filled from repeating patterns` : '';
  const them = openSlots === 1 ? 'it' : 'one';
  // With one open place the text says "click it", with several "click one".
  const open = openSlots
    ? `${still(openSlots, 'needs someone', 'need someone')}: click ${them} on the roster to pick who works it and see who was considered.`
    : 'Every shift has someone on it.';
  // What remains decides between 'warn' and 'info'. Open places alone don't make it a warning.
  const left = warnings.filter(warning => !EXPECTED.test(warning));
  return {
    kind: left.length > 0 ? 'warn' : 'info',
    text: `${countOf(slotsCreated + slotsKept)} on the roster${kept}${lines}. ${open}`,
    detail: left.join(' ') || undefined,
  };
}

/**
 * Depends on the server's exact wording. It has no g flag, which matters because it is shared:
 * with one, test and exec would remember where the last match ended.
 */
const BEDLESS = /^(\d+) ward assignment\(s\) created without bed coverage/i;
function aboutBeds(warning: string): string {
  // No match gives NaN, which is falsy like 0, so any other warning passes through unchanged.
  const count = Number(BEDLESS.exec(warning)?.[1]);
  if (!count) return warning;
  return `${count} of them ${count === 1 ? 'has' : 'have'} no beds yet: give them beds under Ward Staffing.`;
}

/** What is left to do for whoever got a shift of a ward that runs already. */
export const bedsNote = (warnings: readonly string[]): string =>
  warnings.some(warning => BEDLESS.test(warning))
    ? 'They have no beds yet: give them beds under Ward Staffing.'
    : '';

export function publishedNotice(result: PublishResult, unitType: string, unitName: string): Notice {
  const { assignedSlots, gaps, warnings } = result;
  const open = gaps ? `; ${gaps} still ${gaps === 1 ? 'has nobody on it' : 'have nobody on them'}` : '';
  // Types without an entry here get the sentence for wards.
  const next: Record<string, string> = {
    theatre: 'Case teams for each operation are built from it on the theatre case screen.',
    department: 'Each person sees their shifts in My Shifts (doctors in their Calendar).',
  };
  const ward = `They also show on ${unitName || 'the ward'}’s Coverage.`;
  // Gaps alone make this a warning; a note about beds can also stand in an 'info' notice. A
  // department's warnings are not shown.
  return {
    kind: gaps > 0 ? 'warn' : 'info',
    text: `Published. Everyone on its ${countOf(assignedSlots)} has been told${open}. ${next[unitType] ?? ward}`,
    detail: unitType === 'department' ? undefined : warnings.map(aboutBeds).join(' ') || undefined,
  };
}

const MOST_LINES = 12;

/** Who is missing where, as the question before publishing lists it. */
export function shortfallLines({ shortfall }: PublishRefusal): string[] {
  const lines = shortfall
    .slice(0, MOST_LINES)
    .map(
      ({ shiftDate, shift, missing, role }) =>
        `${weekdayAndDay(shiftDate)} · ${shift} — ${missing} ${role}${missing === 1 ? '' : 's'} short`,
    );
  // 15 entries give 12 lines and "…and 3 more"; exactly 12 give no extra line.
  const more = shortfall.length - lines.length;
  return more > 0 ? [...lines, `…and ${more} more`] : lines;
}

/**
 * Anything can be thrown, so an error without a readable body gives an empty one, and the readers
 * below find their fields undefined instead of failing.
 */
const bodyOf = (error: unknown) => (isRecord(error) && isRecord(error.data) ? error.data : {});

/** The gaps for which a roster was not published, or nothing where it failed for another reason. */
export function gapsIn(error: unknown): PublishRefusal | undefined {
  // The count decides, not the list: a refusal whose count is zero is treated as another kind of
  // error.
  const refusal = publishRefusalOf(bodyOf(error));
  return refusal.gaps > 0 ? refusal : undefined;
}

/** The rules for which somebody was not put on a shift; a reason overrules them. */
export function brokenRules(error: unknown): { violations: RosterViolation[]; says: string } | undefined {
  const { code, message, violations } = bodyOf(error);
  const broken = listOf(violations).map(rosterViolationOf);
  // Has to come before the other checks. One blocking violation means that no reason helps, even
  // beside hard ones or with the rule code.
  if (broken.some(({ severity }) => severity === 'blocking')) return undefined;
  const hard = broken.filter(({ severity }) => severity === 'hard');
  // The code or the wording of the message is enough where no hard violation is listed; the list
  // returned is then empty.
  const isRule = code === 'ROSTER_RULE_VIOLATION' || /rostering rule/i.test(String(message ?? ''));
  if (hard.length === 0 && !isRule) return undefined;
  // Joins the messages of the hard rules, and falls back to the general message where they give no
  // text.
  const says =
    hard.map(each => each.message).join(' ') || String(message ?? 'Assignment breaks a rostering rule.');
  return { violations: hard, says };
}

/**
 * Any 409 counts, whatever its message. Refusals for gaps may carry that status too, so ask this
 * about an error from saving dates.
 */
export const isTaken = (error: unknown): boolean =>
  isRecord(error) && (error.status === 409 || /already covers these dates/i.test(String(error.message)));

/** Who is on a ward next, and loses it when its roster goes back to being a draft. */
export function nextToLose(slots: readonly RosterShift[], now: number): RosterShift[] {
  // A start that can't be read gives NaN, which is not later than now, so that shift is left out.
  const coming = slots.filter(slot => slotState(slot) === 'filled' && Date.parse(slot.shiftStart) > now);
  // Starts are sorted and matched as text, so they need one common format. The filter keeps
  // everybody who begins at that moment, and with nobody to come the result is empty.
  const [first] = coming.map(({ shiftStart }) => shiftStart).sort();
  return coming.filter(({ shiftStart }) => shiftStart === first);
}

export const UNIT_WORDS: Readonly<Record<UnitType, string>> = {
  ward: 'ward',
  theatre: 'theatre',
  department: 'department',
};
