import type { Person, Violation } from './records';
import { type Away, fitsRole, isBroken, type Limits, type Turn, violationsOf } from './rules';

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

interface Tally {
  all: number;
  nights: number;
  weekends: number;
}
const tallyOf = (turns: readonly Turn[]): Tally => ({
  all: turns.length,
  nights: turns.filter(each => each.isNight).length,
  weekends: turns.filter(each => each.isWeekend).length,
});

/** How each criterion pulls for (or against) somebody. */
function componentsOf(
  turn: Turn,
  turns: readonly Turn[],
  own: Tally,
  mean: Tally,
  wishes: boolean,
  weights: Weights,
) {
  const share = (key: string) => (weights[key] ?? 0) / 50;
  const knows = turns.filter(
    each =>
      each.number >= turn.number - 3 &&
      each.number < turn.number &&
      each.unitId === turn.unitId &&
      each.label === turn.label,
  ).length;
  return {
    nights: turn.isNight ? rounded((mean.nights - own.nights) * share('nights')) : 0,
    weekends: turn.isWeekend ? rounded((mean.weekends - own.weekends) * share('weekends')) : 0,
    requests: wishes ? rounded(-6 * share('requests')) : 0,
    continuity: rounded(knows * share('continuity')),
    // Not for anybody to weigh: nobody works twice as much as the others.
    load: rounded(mean.all - own.all),
  };
}

function meanOf(tallies: readonly Tally[]): Tally {
  const of = (name: keyof Tally) =>
    tallies.reduce((sum, each) => sum + each[name], 0) / Math.max(1, tallies.length);
  return { all: of('all'), nights: of('nights'), weekends: of('weekends') };
}

const isHead = (text: string) => /head/i.test(text);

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
    // Head nurses may take any nurse's place, and are given their own.
    const fitting = people.filter(
      person => fitsRole(person, roleRequired) && isHead(person.role) === isHead(roleRequired),
    );
    const tallies = new Map(fitting.map(({ _id }) => [_id, tallyOf(turnsOf(_id))]));
    const mean = meanOf([...tallies.values()]);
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
      const components = componentsOf(turn, turns, tallies.get(person._id)!, mean, wishes, weights);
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
