import type { Person, Violation } from './records';
import {
  type Away,
  countsAsWeekend,
  fitsRole,
  isBroken,
  type Limits,
  type Turn,
  violationsOf,
} from './rules';
import { addDays } from './times';

export type Weights = Readonly<Record<string, number>>;
/** nights, weekends, requests and continuity, from 0 to 100 each. */
export const USUAL_WEIGHTS: Weights = { nights: 60, weekends: 60, requests: 80, continuity: 40 };

export interface OpenPlace {
  turn: Turn;
  roleRequired: string;
}
export interface Pool {
  people: readonly Person[];
  /** All turns of somebody; those that are filled are added. */
  turnsOf: (staffId: string) => Turn[];
  awayOf: (staffId: string) => readonly Away[];
  limitsOf?: (staffId: string) => Limits | undefined;
  weights?: Weights;
}
export interface Filled {
  slotId: string;
  staffId: string;
  explanation: Record<string, unknown>;
}
export interface Gap {
  slotId: string;
  day: string;
  blockedBy: { nurseId: string; violations: string[] }[];
}

const rounded = (value: number) => Math.round(value * 10) / 10;

/** How each criterion pulls for (or against) somebody. */
function componentsOf(turn: Turn, turns: readonly Turn[], mean: Turns, wishes: boolean, weights: Weights) {
  const share = (key: string) => (weights[key] ?? 0) / 50;
  const nights = turns.filter(each => each.isNight).length;
  const weekends = turns.filter(countsAsWeekend).length;
  const lately = turns.filter(({ day }) => day >= addDays(turn.day, -3) && day < turn.day);
  const knows = lately.filter(each => each.unitId === turn.unitId && each.label === turn.label).length;
  return {
    nights: turn.isNight ? rounded((mean.nights - nights) * share('nights')) : 0,
    weekends: countsAsWeekend(turn) ? rounded((mean.weekends - weekends) * share('weekends')) : 0,
    requests: wishes ? rounded(-6 * share('requests')) : 0,
    continuity: rounded(knows * share('continuity')),
    // Not for anybody to weigh: nobody works twice as much as the others.
    load: rounded(mean.all - turns.length),
  };
}

interface Turns {
  all: number;
  nights: number;
  weekends: number;
}

function meanOf(lists: readonly (readonly Turn[])[]): Turns {
  const of = (pick: (turn: Turn) => boolean) =>
    lists.reduce((sum, turns) => sum + turns.filter(pick).length, 0) / Math.max(1, lists.length);
  return { all: of(() => true), nights: of(each => each.isNight), weekends: of(countsAsWeekend) };
}

/** Gives open places to those who may work them, one after the other, and says for each why. */
export function fillPlaces(open: readonly OpenPlace[], pool: Pool): { filled: Filled[]; gaps: Gap[] } {
  const { people, turnsOf, awayOf, limitsOf, weights = USUAL_WEIGHTS } = pool;
  const filled: Filled[] = [];
  const gaps: Gap[] = [];
  // Nights first: whoever works one can't work the day before or after.
  const order = [...open].sort(
    (a, b) =>
      a.turn.day.localeCompare(b.turn.day) ||
      Number(b.turn.isNight) - Number(a.turn.isNight) ||
      a.turn.start - b.turn.start,
  );
  for (const { turn, roleRequired } of order) {
    const fitting = people.filter(person => fitsRole(person, roleRequired));
    const mean = meanOf(fitting.map(({ _id }) => turnsOf(_id)));
    const blockedBy: Gap['blockedBy'] = [];
    const able = fitting.flatMap(person => {
      const turns = turnsOf(person._id);
      const checked = { person, turns, away: awayOf(person._id), limits: limitsOf?.(person._id) };
      const violations = violationsOf(turn, roleRequired, checked);
      // More hours than a contract has are for a manager to decide on.
      const against = violations.filter(each => isBroken(each) || each.code === 'MAX_HOURS');
      if (against.length > 0) {
        blockedBy.push({ nurseId: person._id, violations: against.map(({ code }) => code) });
        return [];
      }
      const wishes = violations.some(({ code }) => code === 'REQUESTED_OFF');
      const components = componentsOf(turn, turns, mean, wishes, weights);
      const score = rounded(Object.values(components).reduce((sum, each) => sum + each, 0));
      return [{ person, components, score, warnings: violations }];
    });
    able.sort((a, b) => b.score - a.score);
    const [best, ...others] = able;
    if (!best) {
      gaps.push({ slotId: turn.slotId, day: turn.day, blockedBy });
      continue;
    }
    turnsOf(best.person._id).push(turn);
    filled.push({
      slotId: turn.slotId,
      staffId: best.person._id,
      explanation: {
        assignedBy: 'optimiser',
        score: best.score,
        consideredCount: able.length,
        components: best.components,
        weights,
        warnings: best.warnings.map(({ message }: Violation) => ({ message })),
        runnersUp: others.slice(0, 3).map(({ person, score }) => ({
          nurseId: person._id,
          behindBy: rounded(best.score - score),
        })),
      },
    });
  }
  return { filled, gaps };
}
