/*
 * Turns a repeating line between two shapes: the sparse list of cells that is stored, and the full
 * grid of weeks by seven days that can be edited. Empty cells exist in the grid alone, so going
 * back to a pattern drops them. The rest words a line's length and where each member stands in its
 * cycle.
 */
import { formatDay, parseDay } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import type { LineAssignment, LineCell, RosterLine } from '../services/rosterService';
import { countOf } from './rosterRules';

export const LINE_CYCLE_WEEKS = [1, 2, 3, 4, 6, 8] as const;

/** A week for each row, Monday first; an empty cell is a day off. */
export type LineGrid = string[][];
const WEEK_MS = 604_800_000;
const emptyWeek = () => Array.from({ length: 7 }, () => '');

/**
 * Rows past the new length are dropped, not hidden: growing again adds empty weeks. Kept rows are
 * the same arrays as before, not copies.
 */
export const resizeGrid = (grid: LineGrid, weeks: number): LineGrid =>
  Array.from({ length: weeks }, (_, week) => grid[week] ?? emptyWeek());

export const gridToPattern = (grid: LineGrid): LineCell[] =>
  grid.flatMap((days, week) =>
    days.flatMap((shiftDefinitionId, dayOfWeek) =>
      shiftDefinitionId ? [{ week, dayOfWeek, shiftDefinitionId }] : [],
    ),
  );

export function patternToGrid(pattern: readonly LineCell[], weeks: number): LineGrid {
  const grid = resizeGrid([], weeks);
  // Cells outside the weeks or the seven days are skipped, so a pattern longer than the cycle
  // can't widen the grid.
  for (const { week, dayOfWeek, shiftDefinitionId } of pattern)
    if (grid[week] && dayOfWeek in grid[week]) grid[week][dayOfWeek] = shiftDefinitionId;
  return grid;
}

export const mondayOfWeek = (day: string): string => weekOf(day).start;

/** "3 shifts over 2 weeks" */
export function lineSummary({ pattern, cycleWeeks }: Pick<RosterLine, 'pattern' | 'cycleWeeks'>): string {
  const over = cycleWeeks === 1 ? 'every week' : `over ${cycleWeeks} weeks`;
  return `${countOf(pattern.length)} ${over}`;
}

/** In which week of the cycle somebody begins, compared with the first of the line. */
export function memberPosition(
  member: LineAssignment,
  members: readonly LineAssignment[],
  cycleWeeks: number,
): string {
  const until = member.effectiveTo ? ` · until ${formatDay(member.effectiveTo)}` : '';
  const anchors = members.map(({ anchorDate }) => anchorDate).filter(Boolean);
  const [own, first] = [parseDay(member.anchorDate), parseDay(anchors.toSorted()[0])];
  if (cycleWeeks < 2 || !own || !first) return `from ${formatDay(member.anchorDate)}${until}`;
  // With four weeks, an anchor four weeks after the first gives 4 % 4 = 0, so week 1 again. Adding
  // the cycle before the second remainder keeps a negative offset in range: -1 becomes 3, so week
  // 4.
  const weeks = Math.round((own.getTime() - first.getTime()) / WEEK_MS);
  return `starts on week ${(((weeks % cycleWeeks) + cycleWeeks) % cycleWeeks) + 1}${until}`;
}
