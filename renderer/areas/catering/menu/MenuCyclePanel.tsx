/*
 * Shows the weeks of the repeating menu beside the settings that steer them. A single load of the
 * cycle feeds both halves: the table of weeks with their state, and the facts and controls next to
 * it. Each control saves its own setting at once through one shared action, which refreshes the
 * kitchen's settings and is given the cycle to reload. Opening a week is left to the caller
 * through `onOpen`. Those who are not supervisors can look at the weeks but change nothing.
 */
import { Button, Checkbox, Select, Title } from '@mantine/core';
import { type ReactNode, useId } from 'react';
import { formatOpsDateShort, formatOpsDayMonth } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';

interface MenuCyclePanelProps {
  /**
   * Rendered as the tools of the card, so the caller keeps charge of which tab is chosen.
   */
  tabs: ReactNode;
  /**
   * Gets the number of the cycle week, not its place in the list. It is called for viewing as well
   * as for editing.
   */
  onOpen: (cycleWeek: number) => void;
}

/**
 * Only the total in texts such as "18 of 21 meals". Whether a week counts as complete is decided
 * by its `gaps`, not by comparing `meals` with this number.
 */
const MEALS_OF_WEEK = 21;
/**
 * Strings, because Select works with string values; the choice is turned back into a number before
 * it is saved. The list goes from 6 to 8, so 7 cannot be chosen.
 */
const LENGTHS = ['1', '2', '3', '4', '5', '6', '8'];

/** The weeks that repeat, and what they are used for next. */
export function MenuCyclePanel({ tabs, onOpen }: MenuCyclePanelProps) {
  const { isSupervisor, settings, reloadBoot } = useKitchen();
  // Ties the heading to its section for screen readers, and stays unique if the panel is on the
  // page more than once.
  const id = useId();
  const cycle = useLoaded({ load: cateringService.getCycle, changes: ['catering'] });
  // Callers pass only the setting they change, so ticking one box does not send the value of the
  // other.
  const save = useAction(
    async (change: { cycleAutoFill?: boolean; cycleAutoPublish?: boolean; cycleWeeks?: number }) => {
      // The order matters: the kitchen's settings are read again only once the change is stored,
      // or they could come back with the old values. If the update fails, the second call is not
      // made.
      await cateringService.updateSettings(change);
      await reloadBoot();
    },
    { done: 'Saved.', reload: cycle },
  );
  // Also locks the controls while a save runs, so a second change cannot start from them before
  // the first has ended. The boxes show the loaded values, not the click, so a tick appears only
  // when the cycle has been loaded again.
  const isLocked = !isSupervisor || save.busy;
  return (
    // One card, as wide as that of a week: the tabs stay under the pointer.
    <PageCard title="Repeating cycle" tools={tabs} flush>
      <div className="ml-cycle-page">
        <div>
          <Loaded
            from={cycle}
            failed="The cycle could not be loaded."
            isEmpty={({ weeks }) => weeks.length === 0}
            empty="No cycle weeks yet."
          >
            {({ weeks, thisWeekIs }) => (
              <table className="ml-cycle">
                <thead>
                  <tr>
                    {['Cycle week', 'Used for', 'Meals', 'Status'].map(title => (
                      <th key={title} scope="col">
                        {title}
                      </th>
                    ))}
                    <td />
                  </tr>
                </thead>
                <tbody>
                  {weeks.map(({ cycleWeek, usedFor, meals, gaps }) => (
                    <tr key={cycleWeek}>
                      <td>
                        <b>Week {cycleWeek}</b>
                        {cycleWeek === thisWeekIs && ' (this week)'}
                      </td>
                      <td>{usedFor.map(formatOpsDayMonth).join(', ')}</td>
                      <td>
                        {meals} of {MEALS_OF_WEEK} meals
                      </td>
                      <td>
                        {gaps === 0 ? (
                          <Tag color="good">Complete</Tag>
                        ) : (
                          <Tag color="warning">{meals > 0 ? `${gaps} gaps` : 'Empty'}</Tag>
                        )}
                      </td>
                      <td>
                        <Button
                          size="xs"
                          variant="default"
                          aria-label={`${isSupervisor ? 'Edit' : 'View'} week ${cycleWeek}`}
                          onClick={() => onOpen(cycleWeek)}
                        >
                          {isSupervisor ? 'Edit' : 'View'}
                        </Button>
                      </td>
                    </tr>
                  ))}
                </tbody>
              </table>
            )}
          </Loaded>
        </div>
        <section aria-labelledby={id}>
          <Title order={3} id={id} mb="sm">
            How the cycle works
          </Title>
          <ActionError of={save} />
          <Loaded from={cycle}>
            {({ cycleWeeks, cycleStart, thisWeekIs, autoFill, autoPublish }) => {
              // The length that came with the cycle wins, and the kitchen's settings fill in when
              // it has none. With 6 in the cycle and 4 in the settings, 6 is shown.
              const length = cycleWeeks ?? settings.cycleWeeks;
              // If neither source knows the length, the facts are given no length while the Select
              // shows 4. That 4 is only displayed: nothing is saved until someone chooses.
              return (
                <>
                  <FactList
                    facts={[
                      ['Length', length && `${length} weeks`],
                      ['Started', formatOpsDateShort(cycleStart) || 'Not set'],
                      ['This week is', thisWeekIs && `Week ${thisWeekIs}`],
                    ]}
                  />
                  <div className="ml-fields">
                    <Checkbox
                      label="Fill next week from the cycle every Thursday"
                      checked={autoFill}
                      disabled={isLocked}
                      onChange={event => save.run({ cycleAutoFill: event.currentTarget.checked })}
                    />
                    <Checkbox
                      label="Publish it on its own on Friday at 15:00"
                      checked={autoPublish}
                      disabled={isLocked}
                      onChange={event => save.run({ cycleAutoPublish: event.currentTarget.checked })}
                    />
                    <p className="ml-quiet">
                      When this is off, the filled week waits as a draft for you to check and publish.
                    </p>
                    {isSupervisor && (
                      <Select
                        label="Cycle length (weeks)"
                        data={LENGTHS}
                        allowDeselect={false}
                        disabled={isLocked}
                        value={String(length ?? 4)}
                        onChange={chosen => chosen && save.run({ cycleWeeks: Number(chosen) })}
                      />
                    )}
                  </div>
                </>
              );
            }}
          </Loaded>
        </section>
      </div>
    </PageCard>
  );
}
