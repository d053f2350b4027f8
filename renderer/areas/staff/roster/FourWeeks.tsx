/*
 * Draws a roster period as a table, with a row for each shift and a column for each day, where
 * only cells with something to report can be pressed. stripOf turns the slots and their violations
 * into cells, and cellKey finds the one for a day and a shift. The component keeps no choice of
 * its own: a press reports the day, and the marked week follows the `day` handed in.
 */
import { UnstyledButton } from '@mantine/core';
import { useMemo } from 'react';
import { formatDay, parseDay, weekdayName } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import type { RosterPeriod, RosterShift, ShiftDefinition, SlotViolationRow } from '../services/rosterService';
import { cellKey, countOf, stripOf, weeksOf } from './rosterRules';

interface FourWeeksProps {
  period: RosterPeriod;
  /**
   * One row of the table for each of these, in the order given.
   */
  columns: readonly ShiftDefinition[];
  slots: readonly RosterShift[];
  issues: ReadonlyMap<string, SlotViolationRow>;
  /** The day that the person has gone to last. */
  day: string;
  onDay: (day: string) => void;
}

/** The whole period in one look: who is missing where. A press leads to the day. */
export function FourWeeks({ period, columns, slots, issues, day: chosen, onDay }: FourWeeksProps) {
  // The weeks are laid end to end into one run of days, which the heading and each row share, so
  // that their columns line up.
  const days = useMemo(() => weeksOf(period).flatMap(week => week.days), [period]);
  // Built once for the given slots and issues, not for each cell; both have to be listed, or the
  // table would go on showing old gaps.
  const cells = useMemo(() => stripOf(slots, issues), [slots, issues]);
  // A day belongs to the shown week if its own week starts on the same day, so the whole week of
  // the chosen day is marked.
  const shownWeek = weekOf(chosen).start;
  // getDay counts from Sunday as 0, so 1 is Monday. A day that can't be parsed is none.
  const isMonday = (day: string) => parseDay(day)?.getDay() === 1;
  return (
    <div className="rb-strip">
      <table className="rb-weeks" aria-label="The period in one look">
        <thead>
          <tr>
            <th aria-label="Shift" />
            {days.map(day => (
              <th
                key={day}
                scope="col"
                data-monday={isMonday(day) || undefined}
                data-shown={weekOf(day).start === shownWeek || undefined}
              >
                <UnstyledButton aria-label={`Go to ${formatDay(day)}`} onClick={() => onDay(day)}>
                  <small aria-hidden>{weekdayName(parseDay(day)!)[0]}</small>
                  {Number(day.slice(8))}
                </UnstyledButton>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {columns.map(({ _id, label, code }) => (
            <tr key={_id}>
              <th scope="row">{label || code}</th>
              {days.map(day => {
                // No cell means nothing to report, and an empty place is drawn.
                const cell = cells.get(cellKey(day, _id));
                // Missing people come before broken rules: a cell with 2 missing shows "−2" even
                // if a rule is broken as well, and "!" is left for cells where nobody is missing.
                const says = cell?.missing ? `${countOf(cell.missing)} unfilled` : 'Breaks a rule';
                return (
                  <td key={day} data-monday={isMonday(day) || undefined}>
                    {cell ? (
                      <UnstyledButton
                        data-state={cell.missing ? 'gap' : 'open'}
                        aria-label={`${says}: ${label || code}, ${formatDay(day)}`}
                        title={says}
                        onClick={() => onDay(day)}
                      >
                        {cell.missing ? `−${cell.missing}` : '!'}
                      </UnstyledButton>
                    ) : (
                      <span />
                    )}
                  </td>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
