import { Alert, Button, Group } from '@mantine/core';
import { useState } from 'react';
import { addDaysIso, formatOpsDateShort, formatOpsDayMonth, weekStartIso } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { cateringService } from '../services/cateringService';
import { DishText } from '../shared/DishText';
import { CATERING_MEALS, DAY_LABELS, mealLabel } from '../vocabulary';

/** The published menu of a week, as the wards read it. */
export function WardWeekMenuDialog({ today, onClose }: { today: string; onClose: () => void }) {
  const [weekStart, setWeekStart] = useState(() => weekStartIso(today));
  const menu = useLoaded({
    choice: [weekStart],
    load: signal => cateringService.getMenu({ weekStart }, signal),
    changes: ['catering'],
  });
  return (
    <Dialog
      title="Menu for the week"
      size={1080}
      onClose={onClose}
      foot={
        <>
          <p className="ml-sign">Dishes outlined in blue were changed after the menu was published.</p>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <Group justify="space-between" mb="sm">
        <Button variant="default" size="xs" onClick={() => setWeekStart(addDaysIso(weekStart, -7))}>
          Previous week
        </Button>
        <b>Week of {formatOpsDateShort(weekStart)}</b>
        <Button variant="default" size="xs" onClick={() => setWeekStart(addDaysIso(weekStart, 7))}>
          Next week
        </Button>
      </Group>
      <Loaded from={menu} failed="The menu could not be loaded.">
        {({ items, week }) =>
          week?.status === 'published' ? (
            <div className="ml-week-scroll">
              <table className="ml-week">
                <thead>
                  <tr>
                    <td />
                    {DAY_LABELS.map((name, day) => {
                      const date = addDaysIso(weekStart, day);
                      return (
                        <th key={name} scope="col" aria-current={date === today ? 'date' : undefined}>
                          {name}
                          <small>{formatOpsDayMonth(date)}</small>
                        </th>
                      );
                    })}
                  </tr>
                </thead>
                <tbody>
                  {CATERING_MEALS.map(meal => (
                    <tr key={meal}>
                      <th scope="row">{mealLabel(meal)}</th>
                      {DAY_LABELS.map((name, day) => (
                        <td key={name}>
                          {items
                            .filter(item => item.dayIndex === day && item.meal === meal)
                            .map(item => (
                              <p key={item._id} data-changed={Boolean(item.changedAt) || undefined}>
                                <DishText of={item} />
                              </p>
                            ))}
                        </td>
                      ))}
                    </tr>
                  ))}
                </tbody>
              </table>
            </div>
          ) : (
            <Alert color="info">Catering has not published this week’s menu yet.</Alert>
          )
        }
      </Loaded>
    </Dialog>
  );
}
