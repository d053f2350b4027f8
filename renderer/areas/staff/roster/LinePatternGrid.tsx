/*
 * Draws a repeating line as a table with one row per week of the cycle and one column per weekday.
 * Without `onChange` the cells are plain text; with it each becomes a select. The component holds
 * no state: a choice builds a new grid and hands it to the caller, who must pass it back in for
 * the change to show.
 */
import type { ShiftDefinition } from '../services/rosterService';
import type { LineGrid } from './lineRules';

/**
 * The position here is the day index within a week of the grid, so Monday is 0 and the order can't
 * change without shifting every stored pattern.
 */
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

interface LinePatternGridProps {
  grid: LineGrid;
  shiftDefs: readonly ShiftDefinition[];
  /** Makes the cells choices. */
  onChange?: (grid: LineGrid) => void;
}

/** Which shift is worked on which day of the cycle. */
export function LinePatternGrid({ grid, shiftDefs, onChange }: LinePatternGridProps) {
  // Looks up a shift's short code by id, or its label where the code is empty. An id missing from
  // this map still gets its own "removed" option in the select, so the cell keeps its value until
  // somebody picks another.
  const known = new Map(shiftDefs.map(each => [each._id, each.code || each.label]));
  /** A shift time that is no longer offered is no day off. */
  const codeOf = (id: string) => (id ? (known.get(id) ?? 'removed') : '·');
  // Copies the outer array and the one week that changes, and leaves the grid passed in untouched.
  // For example, `put(1, 2, id)` replaces Wednesday of week 2 and reuses the other weeks as they
  // are. An empty id clears the day.
  const put = (week: number, day: number, id: string) =>
    onChange?.(grid.map((days, at) => (at === week ? days.map((old, on) => (on === day ? id : old)) : days)));
  return (
    <table className="ro-pattern">
      <thead>
        <tr>
          <th aria-label="Week" />
          {DAYS.map(day => (
            <th key={day} scope="col">
              {day}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {grid.map((days, week) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a week is its place in the cycle
          <tr key={week}>
            <th scope="row">Week {week + 1}</th>
            {days.map((id, day) => (
              <td key={DAYS[day]}>
                {onChange ? (
                  <select
                    aria-label={`Week ${week + 1}, ${DAYS[day]}`}
                    value={id}
                    onChange={event => put(week, day, event.currentTarget.value)}
                  >
                    <option value="">·</option>
                    {id && !known.has(id) && <option value={id}>removed</option>}
                    {shiftDefs.map(({ _id, code, label }) => (
                      <option key={_id} value={_id}>
                        {code || label}
                      </option>
                    ))}
                  </select>
                ) : (
                  codeOf(id)
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
