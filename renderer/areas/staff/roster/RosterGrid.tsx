/*
 * Draws a roster as a table with a row for each day and a column for each shift time, and turns
 * every shift into a chip that can be clicked. RosterGrid sorts the shifts into cells and weeks
 * once per change and hands each cell just its own part. Cell is memoised with its own comparison,
 * so it stays as it is while its shifts, issues and settings are the same. Clicks travel up as ids
 * through onOpen and onAdd; the grid changes no data itself. The comparison relies on callbacks
 * that keep their identity between renders.
 */
import { IconPlus } from '@tabler/icons-react';
import { memo, useMemo } from 'react';
import { nameInitials } from '#core/display/names';
import { formatDay, parseDay, weekdayName } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { useToday } from '#ui/data/useToday';
import type { RosterPeriod, RosterShift, ShiftDefinition, SlotViolationRow } from '../services/rosterService';
import { RULE_CODES } from '../vocabulary';
import { cellKey, cellsOf, countOf, isOpenSlot, shortDay, slotState, weeksOf } from './rosterRules';
import './roster-board.css';

/**
 * Lists the label of each broken rule in the order given, so two violations labelled A and B read
 * "Rule issue: A, B". An override adds the closing words. The slot dialog uses the same text, so
 * both places word an issue alike.
 */
export const issueText = ({ violations, wasOverridden }: SlotViolationRow): string =>
  `Rule issue: ${violations.map(({ code }) => RULE_CODES.label(code)).join(', ')}${wasOverridden ? ' (accepted with a reason)' : ''}`;

interface ChipProps {
  slot: RosterShift;
  issue?: SlotViolationRow;
  /** While somebody is searched for: whether it is their shift. */
  found?: boolean;
  /** Where its column has several: "22:00–06:00". */
  times?: string;
  /**
   * Has no effect on a cancelled shift, which is drawn as plain text and not as a button.
   */
  onClick: () => void;
}

/** One place on a shift: who works it, or that somebody is missing. */
export function RosterChip({ slot, issue, found, times, onClick }: ChipProps) {
  const state = slotState(slot);
  // True or undefined, never false: React writes data-faded="false" for a false value, and a style
  // that asks only whether the attribute is there would then match. Without a search found is
  // undefined and nothing fades.
  const faded = found === false || undefined;
  if (state === 'cancelled')
    return (
      <span
        className="rb-chip"
        data-state="cancelled"
        data-faded={faded}
        title={slot.explanation?.detail || undefined}
      >
        Cancelled
      </span>
    );
  const role = slot.roleRequired || 'shift';
  // Empty when there is no issue or its list of violations is empty. The tooltip's second line,
  // the data-issue mark and the exclamation mark all hang on this one string.
  const says = issue && issue.violations.length > 0 ? issueText(issue) : '';
  const extra = slot.isSupernumerary ? ' · extra to the count' : '';
  // Cancelled has returned above, so what remains here is a place without anybody: "Freed" if the
  // state says so, "Unfilled" for whatever else is not filled.
  if (state !== 'filled') {
    const word = state === 'freed' ? 'Freed' : 'Unfilled';
    return (
      <button
        type="button"
        className="rb-open"
        data-faded={faded}
        title={`${word} ${role} shift. Click to fill it.${says && `\n${says}`}`}
        onClick={onClick}
      >
        <IconPlus size={13} aria-hidden /> {word}
        {times && <small> {times}</small>}
        {extra && <small>{extra}</small>}
      </button>
    );
  }
  const name = slot.assignedStaffName || 'Assigned';
  return (
    <button
      type="button"
      className="rb-chip"
      data-issue={says ? (issue?.wasOverridden ? 'accepted' : 'open') : undefined}
      data-faded={faded}
      title={`${name} — ${role}. Click to change.${says && `\n${says}`}`}
      onClick={onClick}
    >
      <i aria-hidden>{nameInitials(name)}</i>
      {name}
      {times && <small> {times}</small>}
      {extra && <small>{extra}</small>}
      {says && (
        <b role="img" aria-label={says}>
          !
        </b>
      )}
    </button>
  );
}

interface CellProps {
  slots: readonly RosterShift[];
  /**
   * Runs parallel to slots: the issue at index 2 belongs to the slot at index 2, and a slot
   * without one holds undefined so that the positions still match.
   */
  issues: readonly (SlotViolationRow | undefined)[];
  /** A unit that needs several roles names them, each once. */
  namesRoles: boolean;
  namesTimes: boolean;
  search: string;
  onOpen: (slotId: string) => void;
  /** Described by what it adds; missing where nothing can be added. */
  addLabel?: string;
  /**
   * Gets the day and column back from the cell, so the grid can pass one shared function to all
   * cells instead of a new closure for each, which would defeat the memo.
   */
  onAdd: (day: string, definitionId: string) => void;
  /**
   * Neither this nor definitionId takes part in the memo comparison. That holds because rows are
   * keyed by day and cells by column id, so a mounted cell keeps the same pair for as long as it
   * lives.
   */
  day: string;
  definitionId: string;
}

const timesOf = ({ shiftDefinition: { startTime, endTime } }: RosterShift) => `${startTime}–${endTime}`;
/**
 * Compares length and then the identity of each item. The grid builds a new issues array for every
 * cell on every render, so comparing the arrays themselves would never find them equal. A shift
 * that was changed in place, without a new object, would not be noticed.
 */
const sameItems = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, at) => item === other[at]);

/** A thousand chips stand in four weeks: what others change draws its own cell anew, and no other one. */
const Cell = memo(
  function Cell(props: CellProps) {
    const { slots, issues, namesRoles, namesTimes, search, onOpen, addLabel, onAdd, day, definitionId } =
      props;
    return (
      <td>
        <div>
          {slots.map((slot, at) => {
            const chip = (
              <RosterChip
                key={slot._id}
                slot={slot}
                issue={issues[at]}
                times={namesTimes ? timesOf(slot) : undefined}
                found={search ? holdsTyped(slot.assignedStaffName, search) : undefined}
                onClick={() => onOpen(slot._id)}
              />
            );
            // Names a role only where it differs from the shift before, so nurse, nurse, porter
            // gives a name before the first and the third chip. Shifts of one role must therefore
            // stand next to each other in slots. A first shift without a role matches the missing
            // predecessor and gets no name.
            if (!namesRoles || slot.roleRequired === slots[at - 1]?.roleRequired) return chip;
            return (
              // A role never ends a line without anybody behind it.
              <span key={slot._id}>
                <small>{slot.roleRequired}</small>
                {chip}
              </span>
            );
          })}
          {addLabel && (
            <button
              type="button"
              className="rb-add"
              aria-label={addLabel}
              onClick={() => onAdd(day, definitionId)}
            >
              + Add
            </button>
          )}
        </div>
      </td>
    );
  },
  (before, after) =>
    sameItems(before.slots, after.slots) &&
    sameItems(before.issues, after.issues) &&
    before.namesRoles === after.namesRoles &&
    before.namesTimes === after.namesTimes &&
    before.search === after.search &&
    before.addLabel === after.addLabel &&
    before.onOpen === after.onOpen &&
    before.onAdd === after.onAdd,
);

/**
 * The id set on the row of that day, exported so that other code can find the row in the page
 * without building the string itself.
 */
export const rowId = (day: string): string => `roster-day-${day}`;

interface GridProps {
  period: RosterPeriod;
  columns: readonly ShiftDefinition[];
  slots: readonly RosterShift[];
  issues: ReadonlyMap<string, SlotViolationRow>;
  search: string;
  onlyUnfilled: boolean;
  showCancelled: boolean;
  canAdd: boolean;
  /** Weeks that are over are shown on request. */
  showsPast: boolean;
  onOpen: (slotId: string) => void;
  onAdd: (day: string, definitionId: string) => void;
}

/** One row a day, one column a shift time, one chip a place. */
export function RosterGrid(props: GridProps) {
  const { period, columns, slots, issues, search, onlyUnfilled, showCancelled, showsPast } = props;
  const { canAdd, onOpen, onAdd } = props;
  const today = useToday();
  // Cancelled shifts are dropped before the cells are made. A cell that held nothing else then
  // counts as empty and may offer "+ Add"; with cancelled shifts shown it does not.
  const shown = useMemo(
    () => (showCancelled ? slots : slots.filter(slot => slotState(slot) !== 'cancelled')),
    [slots, showCancelled],
  );
  const cells = useMemo(() => cellsOf(shown), [shown]);
  // A week is over when its last day lies before today, so the present week stays whole, including
  // its days that have passed. Days are compared as text here and below, which works only while
  // text order is also date order.
  const weeks = useMemo(
    () => weeksOf(period).filter(({ days }) => showsPast || days.at(-1)! >= today),
    [period, showsPast, today],
  );
  // Counts open places per day from all slots, not only the shown ones. A day without any gets no
  // entry, which lets the filter below treat a missing count as false.
  const unfilled = useMemo(() => {
    const days = new Map<string, number>();
    for (const slot of slots)
      if (isOpenSlot(slot)) days.set(slot.shiftDate, (days.get(slot.shiftDate) ?? 0) + 1);
    return days;
  }, [slots]);
  // Judged over the whole roster and not per cell, so either all cells name roles or none does. A
  // shift without a role counts as one more kind.
  const namesRoles = useMemo(() => new Set(slots.map(slot => slot.roleRequired)).size > 1, [slots]);

  return (
    <table className="rb-grid" aria-label="Roster">
      <thead>
        <tr>
          <th aria-label="Day" />
          {columns.map(({ _id, label, code, startTime, endTime, colour }) => (
            <th key={_id} scope="col" style={{ borderTopColor: colour }}>
              {label || code}{' '}
              {startTime && (
                <small>
                  {startTime}–{endTime}
                </small>
              )}
            </th>
          ))}
        </tr>
      </thead>
      {weeks.map(({ first, days }) => {
        // With the filter on, a week left without days disappears together with its heading.
        const seen = onlyUnfilled ? days.filter(day => unfilled.get(day)) : days;
        if (seen.length === 0) return null;
        // Summed over the whole week. Days that the filter hides have no open places, so the total
        // is the same with the filter on or off: 2 on Monday and 1 on Friday give 3 either way.
        const missing = days.reduce((sum, day) => sum + (unfilled.get(day) ?? 0), 0);
        return (
          <tbody key={first}>
            <tr className="rb-week">
              <th colSpan={columns.length + 1} scope="rowgroup">
                Week of {shortDay(first)}
                <span data-missing={missing > 0 || undefined}>
                  {missing ? `${countOf(missing)} unfilled` : 'All filled'}
                </span>
              </th>
            </tr>
            {seen.map(day => {
              // Parsed only for the weekday; the key, the row id and the comparisons use the
              // string.
              const date = parseDay(day)!;
              // getDay gives 0 for Sunday and 6 for Saturday, the two values that leave no
              // remainder when divided by 6. As with the chips, undefined keeps the attribute away
              // altogether.
              return (
                <tr
                  key={day}
                  id={rowId(day)}
                  data-weekend={date.getDay() % 6 === 0 || undefined}
                  data-today={day === today || undefined}
                  data-past={day < today || undefined}
                >
                  <th scope="row">
                    {weekdayName(date).slice(0, 3)}
                    <small>{shortDay(day)}</small>
                    {day === today && <em>Today</em>}
                  </th>
                  {columns.map(({ _id, label, code, startTime }) => {
                    // Shifts are found by day and shift definition together. No entry means an
                    // empty cell, which is still drawn so that the columns line up.
                    const own = cells.get(cellKey(day, _id)) ?? [];
                    // Adding is offered only in an empty cell, from today onwards. The label built
                    // from this also decides whether Cell draws the button at all.
                    const mayAdd = own.length === 0 && canAdd && day >= today;
                    // A column without a start time of its own cannot show one in its heading, so
                    // there each chip names its times.
                    return (
                      <Cell
                        key={_id}
                        slots={own}
                        issues={own.map(slot => issues.get(slot._id))}
                        addLabel={mayAdd ? `Add a ${label || code} shift on ${formatDay(day)}` : undefined}
                        namesTimes={!startTime}
                        namesRoles={namesRoles}
                        search={search}
                        onOpen={onOpen}
                        onAdd={onAdd}
                        day={day}
                        definitionId={_id}
                      />
                    );
                  })}
                </tr>
              );
            })}
          </tbody>
        );
      })}
    </table>
  );
}
