/*
 * Makes the places a unit needs in a roster period and works out whom to put on them. makePlaces
 * writes what is missing; planLines, by repeating patterns, and planFill, by the scores of
 * fillPlaces, only reckon, and putOn writes what either returns. Both plans read the empty places
 * from the table, so one has to be written before the other is reckoned, or both may give away the
 * same place.
 */
import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { awayOf, checkPerson, limitsOf, needsIn, placesIn, poolOf, timesIn, turnsOf } from './book';
import { type Filled, fillPlaces, type Gap, USUAL_WEIGHTS, type Weights } from './fill';
import type { Period, Person, Place, PlaceRow } from './records';
import { fitsRole, isBroken, type Turn, turnOf } from './rules';
import { daysBetween, isWeekend, momentsOf, mondayOf, weekdayOf, weeksBetween } from './times';

type PeriodRow = Period & Row;

export interface Line {
  name: string;
  cycleWeeks: number;
  /**
   * A week runs from 0 to cycleWeeks - 1, a dayOfWeek from 0 for Monday to 6 for Sunday. planLines
   * matches no cell outside these ranges.
   */
  pattern: readonly { week: number; dayOfWeek: number; shiftDefinitionId: string }[];
  unitId: string;
  unitType: string;
  isRetired?: boolean;
  facilityId: string;
}
export interface LineMember {
  templateId: string;
  staffId: string;
  /**
   * Sets week 0 of the cycle. weeksBetween rounds, so an anchor from Monday to Thursday starts the
   * cycle in its own week, a later one in the week after.
   */
  anchorDate: string;
  effectiveTo?: string;
  facilityId: string;
}
interface Settings {
  weights?: Weights;
  isAutoAssigned?: boolean;
  timezone?: string;
}

export const settingsOf = (call: Call, facilityId = call.facilityId): Settings =>
  call.table<Settings>('ehr:roster-settings').get(facilityId) ?? {};
export function saveSettings(call: Call, facilityId: string, fields: Settings): void {
  const table = call.table<Settings>('ehr:roster-settings');
  if (table.get(facilityId)) table.update(facilityId, fields);
  else table.add({ _id: facilityId, ...fields });
}
/**
 * Merged key by key: a facility that saved only nights as 80 keeps the usual 60, 80 and 40 for the
 * rest.
 */
export const weightsOf = (call: Call): Weights => ({ ...USUAL_WEIGHTS, ...settingsOf(call).weights });

export const placesOf = (call: Call, period: PeriodRow): PlaceRow[] =>
  placesIn(call).by('rosterPeriodId', period._id) as PlaceRow[];
/**
 * A vacated place counts as empty once nobody is named on it; a cancelled one does not.
 */
export const isEmpty = (place: Place): boolean => !place.assignedNurseId && place.status !== 'cancelled';

export function newPlace(
  call: Call,
  period: PeriodRow,
  fields: Pick<Place, 'shiftDate' | 'shiftDefinitionId' | 'roleRequired'> & Partial<Place>,
): PlaceRow {
  const shift = timesIn(call).need(fields.shiftDefinitionId);
  const { code, label, startTime, endTime, isNight, colour, timezone } = shift;
  // The caller's fields are spread last, so they win over the defaults here, such as the status.
  return placesIn(call).add({
    rosterPeriodId: period._id,
    unitId: period.unitId,
    unitType: period.unitType,
    ...momentsOf(fields.shiftDate, shift),
    shiftDefinition: { code, label, startTime, endTime, isNight, colour, timezone },
    status: 'open',
    explanation: { reason: 'AWAITING_ASSIGNMENT', detail: 'Nobody has been picked for it yet.' },
    facilityId: call.facilityId,
    updatedAt: new Date().toISOString(),
    ...fields,
  }) as PlaceRow;
}

/** One place for every need of every day; those that are there already stay, whoever is on them. */
export function makePlaces(call: Call, period: PeriodRow): { created: number; kept: number } {
  // One that was cancelled is not needed: it counts, so that it is not made anew.
  const existing = placesOf(call, period).filter(each => !each.isSupernumerary);
  // The role comes last because it may hold spaces: the key is split at spaces again below, so the
  // day and the shift id must hold none.
  const keyOf = (day: string, shift: string, role: string) => `${day} ${shift} ${role}`;
  const there = new Map<string, number>();
  for (const { shiftDate, shiftDefinitionId, roleRequired } of existing) {
    const key = keyOf(shiftDate, shiftDefinitionId, roleRequired);
    there.set(key, (there.get(key) ?? 0) + 1);
  }
  let created = 0;
  const needs = needsIn(call)
    .by('unitId', period.unitId)
    .filter(each => !timesIn(call).get(each.shiftDefinitionId)?.isRetired);
  for (const day of daysBetween(period.startDate, period.endDate)) {
    const kind = isWeekend(day) ? 'weekend' : 'weekday';
    const wanted = new Map<string, number>();
    for (const need of needs) {
      if (!['any', kind].includes(need.dayType)) continue;
      const key = keyOf(day, need.shiftDefinitionId, need.roleRequired);
      // Needs for the same shift and role add up: 2 on any day and 1 at weekends make 3 on a
      // Saturday.
      wanted.set(key, (wanted.get(key) ?? 0) + need.requiredCount);
    }
    // With 3 wanted and 1 there, have starts at 1 and two places are made. Where there are more
    // than wanted, none is taken away, so a second run adds nothing.
    for (const [key, count] of wanted)
      for (let have = there.get(key) ?? 0; have < count; have++) {
        const [shiftDate = '', shiftDefinitionId = '', ...role] = key.split(' ');
        newPlace(call, period, { shiftDate, shiftDefinitionId, roleRequired: role.join(' ') });
        created++;
      }
  }
  return { created, kept: existing.filter(each => each.status !== 'cancelled').length };
}

export interface LinePlan {
  placed: { slotId: string; staffId: string; explanation: Record<string, unknown> }[];
  skipped: { shiftDate: string; detail: string }[];
  /**
   * Every cell counted here ends in either placed or skipped, so this equals the length of both
   * together.
   */
  cellsDue: number;
}

/** Whom the repeating lines of a unit put on its open places. Nothing is written. */
export function planLines(call: Call, period: PeriodRow): LinePlan {
  const plan: LinePlan = { placed: [], skipped: [], cellsDue: 0 };
  const open = placesOf(call, period).filter(isEmpty);
  // Nothing of the plan is written yet, so that no check of somebody's shifts sees it.
  const planned = new Map<string, Turn[]>();
  const lines = call
    .table<Line>('roster-templates')
    .by('unitId', period.unitId)
    .filter(each => !each.isRetired);
  for (const line of lines)
    for (const member of call.table<LineMember>('roster-template-members').by('templateId', line._id)) {
      const person = call.table<Person>('staff').get(member.staffId);
      if (!person) continue;
      for (const day of daysBetween(period.startDate, period.endDate)) {
        // With the anchor 2027-01-04, the day 2027-01-20 has its Monday on the 18th: 2 weeks on,
        // which is week 0 again in a cycle of two. Weeks before the anchor come out negative and
        // are passed over.
        const weeks = weeksBetween(member.anchorDate, mondayOf(day));
        if (weeks < 0 || (member.effectiveTo && day > member.effectiveTo)) continue;
        const cycleWeek = weeks % line.cycleWeeks;
        // weekdayOf has Sunday as 0; the pattern begins with Monday, so Sunday becomes 6.
        const dayOfWeek = (weekdayOf(day) + 6) % 7;
        const cell = line.pattern.find(each => each.week === cycleWeek && each.dayOfWeek === dayOfWeek);
        if (!cell) continue;
        plan.cellsDue++;
        const skip = (detail: string) => plan.skipped.push({ shiftDate: day, detail });
        const at = open.findIndex(
          each =>
            each.shiftDate === day &&
            each.shiftDefinitionId === cell.shiftDefinitionId &&
            fitsRole(person, each.roleRequired),
        );
        const place = open[at];
        if (!place) {
          skip(`${person.name}: no place is open on this shift.`);
          continue;
        }
        const turn = turnOf(place);
        const own = planned.get(person._id) ?? [];
        if (own.some(each => each.start < turn.end && each.end > turn.start)) {
          skip(`${person.name}: another line has them at this time.`);
          continue;
        }
        // Warnings do not stop a line: hours over the contract pass here, while fillPlaces refuses
        // them.
        const broken = checkPerson(call, place, person).find(isBroken);
        if (broken) {
          skip(`${person.name}: ${broken.message}`);
          continue;
        }
        // Taken off the list only once every check has passed, so that a place refused for one
        // member is still there for the next.
        open.splice(at, 1);
        planned.set(person._id, [...own, turn]);
        const { anchorDate } = member;
        plan.placed.push({
          slotId: place._id,
          staffId: person._id,
          explanation: { assignedBy: 'template', templateName: line.name, cycleWeek, anchorDate },
        });
      }
    }
  return plan;
}

/** Whom the automatic fill would put on what is open. Nothing is written. */
export function planFill(
  call: Call,
  period: PeriodRow,
): { filled: Filled[]; gaps: Gap[]; considered: number } {
  // A shift that is already running can still be filled; one that has ended is left alone.
  const open = placesOf(call, period).filter(each => isEmpty(each) && Date.parse(each.shiftEnd) > Date.now());
  const people = poolOf(call, period);
  const turns = new Map<string, Turn[]>();
  // Has to hand out the same array each time: fillPlaces pushes every turn it gives into it, and
  // reads it again for the next place. With a fresh array the rest, the days in a row and the
  // hours would miss what was just filled.
  const own = (staffId: string) => {
    const known =
      turns.get(staffId) ?? turnsOf(call, staffId, { shiftDate: period.startDate }, period.endDate);
    turns.set(staffId, known);
    return known;
  };
  const away = new Map(people.map(person => [person._id, awayOf(call, person)]));
  const result = fillPlaces(
    open.map(place => ({ turn: turnOf(place), roleRequired: place.roleRequired })),
    {
      people,
      turnsOf: own,
      awayOf: id => away.get(id) ?? [],
      limitsOf: id => limitsOf(call, id),
      weights: weightsOf(call),
    },
  );
  return { ...result, considered: open.length };
}

/**
 * Takes the placed of planLines as well as the filled of planFill. No rule is checked again here,
 * so it relies on the plan still matching the roster.
 */
export function putOn(call: Call, filled: readonly Omit<Filled, never>[]): void {
  const updatedAt = new Date().toISOString();
  for (const { slotId, staffId, explanation } of filled)
    placesIn(call).update(slotId, { assignedNurseId: staffId, status: 'assigned', explanation, updatedAt });
}
