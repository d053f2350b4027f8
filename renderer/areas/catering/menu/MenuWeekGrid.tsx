/*
 * Lays out the dishes of one week as a table, for a dated week as well as for a week of the cycle.
 * Each cell picks its own dishes and gaps out of the flat lists by day and meal, so the caller
 * need not group them. It keeps no state: clicks on a dish or on "Add" go back through `onEdit`
 * and `onAdd`, and new props bring the result.
 */
import { Button } from '@mantine/core';
import { addDaysIso, formatOpsDayMonth } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import type { MenuGap, MenuItem } from '../services/cateringRecords';
import { DishText } from '../shared/DishText';
import { CATERING_MEALS, DAY_LABELS, formatOpsMoney, mealLabel, NO_ALLERGENS } from '../vocabulary';
import { dishesAt } from './menuRules';

interface MenuWeekGridProps {
  /**
   * An empty `allergens` list on a dish gets an urgent tag, as nobody has answered yet. A list
   * with only `NO_ALLERGENS` is an answer and shows no tag at all.
   */
  items: readonly MenuItem[];
  /** Its Monday; a week of the cycle has none. */
  weekStart?: string;
  /**
   * Compared as text with the date of each column, so it must be written the same way as
   * `weekStart`, such as '2026-03-02'.
   */
  today: string;
  currency: string;
  /**
   * Read by day index, 0 for the first column. A day that is undefined or 0 shows no cost.
   */
  dayCosts: readonly (number | undefined)[];
  gaps: readonly MenuGap[];
  /**
   * When false the dishes still show, but their buttons are disabled and "Add" is left out.
   */
  editable: boolean;
  onEdit: (item: MenuItem) => void;
  onAdd: (dayIndex: number, meal: string) => void;
}

/** A week's dishes: a row a meal, a column a day. */
export function MenuWeekGrid(props: MenuWeekGridProps) {
  const { items, weekStart, today, currency, dayCosts, gaps, editable, onEdit, onAdd } = props;
  return (
    <div className="ml-week-scroll">
      <table className="ml-week ml-week-edit">
        <thead>
          <tr>
            <td />
            {DAY_LABELS.map((name, day) => {
              // Day 2 of the week from '2026-03-02' is '2026-03-04'. A cycle week gets no date, so
              // its columns show only the day name and none is marked as today.
              const date = weekStart && addDaysIso(weekStart, day);
              return (
                <th key={name} scope="col" aria-current={date === today ? 'date' : undefined}>
                  {name} {date && formatOpsDayMonth(date)}
                  {dayCosts[day] !== undefined && dayCosts[day] > 0 && (
                    <small title="What the dishes of this day cost per serve">
                      {formatOpsMoney(dayCosts[day], currency)}
                    </small>
                  )}
                </th>
              );
            })}
          </tr>
        </thead>
        <tbody>
          {CATERING_MEALS.map(meal => (
            <tr key={meal}>
              <th scope="row">{mealLabel(meal)}</th>
              {DAY_LABELS.map((name, day) => {
                // An empty cell gives an empty list, and the gaps and the "Add" button still
                // appear in it.
                const dishes = dishesAt(items, day, meal);
                // One changed dish marks the whole cell, and the tag appears once however many
                // changed. Where the mark is set, false becomes undefined so that the attribute is
                // absent; React would otherwise write it out as "false", and a style that looks
                // for the attribute would match.
                const isChanged = dishes.some(({ changedAt }) => changedAt);
                return (
                  <td key={name} data-changed={isChanged || undefined}>
                    {dishes.map(item => (
                      <button
                        key={item._id}
                        type="button"
                        disabled={!editable}
                        title={editable ? 'Edit dish' : undefined}
                        onClick={() => onEdit(item)}
                      >
                        <DishText of={item} />{' '}
                        {item.allergens
                          .filter(each => each !== NO_ALLERGENS)
                          .map(each => (
                            <Tag key={each} color="neutral">
                              {each}
                            </Tag>
                          ))}
                        {item.allergens.length === 0 && <Tag color="urgent">Allergens not entered</Tag>}
                      </button>
                    ))}
                    {gaps
                      .filter(gap => gap.dayIndex === day && gap.meal === meal)
                      .map(({ diet }) => (
                        <Tag key={diet} color="warning">
                          No {diet} dish
                        </Tag>
                      ))}
                    {isChanged && <Tag color="info">Changed</Tag>}
                    {editable && (
                      <Button
                        variant="subtle"
                        size="compact-xs"
                        aria-label={`Add a dish, ${name} ${mealLabel(meal)}`}
                        onClick={() => onAdd(day, meal)}
                      >
                        + Add
                      </Button>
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
