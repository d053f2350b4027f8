/*
 * Sums up which patients a nurse sees and what she can do on their charts. The two answers come
 * from separate services and are loaded apart, so one can be shown while the other is still
 * awaited or has failed. Each answer is normalised before it is turned into titles, and each says
 * when it is only the default. The section changes nothing itself: the Set button calls onSet, and
 * without that callback it is not shown.
 */
import { Button } from '@mantine/core';
import { nurseActionsService } from '#areas/nursing/services/nurseActionsService';
import { NURSE_CHART_ACTIONS, normalizeNurseChartActions } from '#areas/nursing/services/nurseChartActions';
import {
  describeNurseScope,
  normalizeNurseScopeLevels,
  nurseScopeOption,
} from '#areas/nursing/services/nurseScopeRules';
import { nurseScopeService } from '#areas/nursing/services/nurseScopeService';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';

interface RightsSectionProps {
  userId: string;
  /** Opens the form in which both are set. */
  onSet?: () => void;
}

/** Which patients a nurse sees, and what she can do on their charts. What nobody has set yet stands out. */
export function RightsSection({ userId, onSet }: RightsSectionProps) {
  // Both loads need an account and are held back while userId is empty. Both name staff among
  // their changes, so they should keep the same condition and the same key.
  const scope = useLoaded({
    choice: [userId],
    when: userId !== '',
    load: signal => nurseScopeService.get(userId, undefined, signal),
    changes: ['staff'],
  });
  const actions = useLoaded({
    choice: [userId],
    when: userId !== '',
    load: signal => nurseActionsService.get(userId, undefined, signal),
    changes: ['staff'],
  });
  return (
    <section>
      <h3>What she sees and does</h3>
      <dl>
        <dt>Patients</dt>
        <dd>
          <Loaded from={scope} failed="What she sees could not be loaded." skeleton="…">
            {known => {
              // The levels may come out empty; the text then falls back to the title of
              // "assigned", so the line is never blank.
              const levels = normalizeNurseScopeLevels(known);
              // With five days left the text ends in "(5 d)". With 0 days left, or once expired,
              // the brackets are omitted and only the date remains.
              const { expired, daysLeft } = describeNurseScope(known);
              return (
                <>
                  {(levels.length > 0 ? levels : ['assigned'])
                    .map(level => nurseScopeOption(level).title)
                    .join(', ')}
                  {known.expiresAt &&
                    ` · ${expired ? 'ended' : 'until'} ${formatDay(known.expiresAt)}${daysLeft && !expired ? ` (${daysLeft} d)` : ''}`}
                  {known.reason && ` · “${known.reason}”`}
                  {known.isDefault && (
                    <>
                      {' '}
                      <Tag color="warning">Nobody has decided yet</Tag>{' '}
                      {onSet && (
                        <Button size="compact-xs" variant="default" onClick={onSet}>
                          Set
                        </Button>
                      )}
                    </>
                  )}
                </>
              );
            }}
          </Loaded>
        </dd>
        <dt>On their charts</dt>
        <dd>
          <Loaded from={actions} failed="What she can do could not be loaded." skeleton="…">
            {({ actions: chosen, isDefault }) => {
              const held = normalizeNurseChartActions(chosen);
              // Filtering the full list of actions, and not the held ones, keeps the titles in one
              // fixed order whatever order the answer has.
              const titles = NURSE_CHART_ACTIONS.filter(({ value }) => held.includes(value)).map(
                ({ title }) => title,
              );
              return `${titles.join(', ')}${isDefault ? ' (as everybody begins)' : ''}`;
            }}
          </Loaded>
        </dd>
      </dl>
    </section>
  );
}
