/*
 * Renders one card with everything that waits for a decision, from three lists that the parent
 * loads and passes in. Two further loads start here: the names of staff, and the checks that
 * belong to the swaps. Lists are shown as they arrive, so a list that failed gets its own retry
 * notice while the others stay usable. A list that was refused is left out without a word. The
 * rows get the parent's reload to use with what they decide.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { isForbidden } from '#core/kit/errors';
import { InTurn } from '#ui/data/InTurn';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { areAllThere } from '#ui/data/useAllThere';
import { useSteadyButtons } from '#ui/data/useJustChanged';
import type { LoadedState } from '#ui/data/useLoaded';
import { useLoaded } from '#ui/data/useLoaded';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { useSwapChecks } from '../../roster/useSwapChecks';
import type { Competency, ShiftSwap, StaffingException } from '../../services/rosterService';
import { staffService } from '../../services/staffService';
import { CompetencyRenewalRow } from './CompetencyRenewalRow';
import { StaffingExceptionRow } from './StaffingExceptionRow';
import { SwapDecisionRow } from './SwapDecisionRow';

interface CommandCentreDecisionsProps {
  /**
   * Each list brings its own data, error and reload, so one can fail or be retried without
   * touching the other two.
   */
  swaps: LoadedState<ShiftSwap[]>;
  exceptions: LoadedState<StaffingException[]>;
  competencies: LoadedState<Competency[]>;
  reload: () => Promise<void>;
}

/**
 * Every person is entered twice, under _id and under userId, so a lookup by either id finds the
 * name. Somebody with _id "a1" and userId "u7" gives two entries with one name. Only active nurses
 * and head nurses are asked for; anybody else has no entry.
 */
async function loadNames(signal: AbortSignal): Promise<ReadonlyMap<string, string>> {
  const people = await staffService.getAllPaginated({ role: 'Nurse,Head Nurse', status: 'active' }, signal);
  return new Map(people.flatMap(({ _id, userId, name }) => [_id, userId].map(id => [id, name] as const)));
}

/**
 * One shared array, so that useSwapChecks is not handed a new reference on each render while there
 * are no swaps yet.
 */
const NO_SWAPS: readonly ShiftSwap[] = [];

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title}>
      <h4 className="cc-head">{title}</h4>
      <SteadyList className="ui-cards">{children}</SteadyList>
    </section>
  );
}

/** What waits for a head nurse: swaps, shifts that ran short, certificates that expire. */
export function CommandCentreDecisions(props: CommandCentreDecisionsProps) {
  const { swaps, exceptions, competencies, reload } = props;
  // Expired ones come first. The sort is stable, so within each half the order of the loaded list
  // stays: valid A, expired B, valid C becomes B, A, C. toSorted copies, which leaves the loaded
  // data as it was.
  const expiring = (competencies.data ?? []).toSorted((a, b) => Number(b.expired) - Number(a.expired));
  // A list without data counts as 0, so the number can grow while the lists come in.
  const count = (swaps.data?.length ?? 0) + (exceptions.data?.length ?? 0) + expiring.length;
  // Names are fetched only once there is a swap or a competency to show; the exception rows take
  // no name from here.
  const names = useLoaded({ when: (swaps.data?.length ?? 0) + expiring.length > 0, load: loadNames });
  const checks = useSwapChecks(swaps.data ?? NO_SWAPS);
  // A late check has more to say than its placeholder, and moves the buttons under somebody's pointer.
  const steady = useSteadyButtons(
    (swaps.data ?? NO_SWAPS).map(({ _id }) => {
      // The key changes when a check ends or finds another number of violations, for example from
      // "s1 true undefined" to "s1 false 2".
      const { loading, data } = checks.of(_id);
      return { key: `${_id} ${loading} ${data?.violations.length}` };
    }),
  );
  // Empty while the names load and for whoever is not among them. Competency rows put "A nurse" in
  // its place; swap rows do their own lookup with this function.
  const nameOf = (staffId: string) => names.data?.get(staffId) ?? '';
  const parts = [
    ['Shift swaps', swaps],
    ['Staffing exceptions', exceptions],
    ['Expiring competencies', competencies],
  ] as const;
  // Data from an earlier load outweighs an error, so a failed refresh does not put a notice above
  // rows that can still be used.
  const failed = parts.filter(([, part]) => part.error && !part.data && !isForbidden(part.error));
  // An empty list counts as known, a missing one does not. "Nothing waiting on you." therefore
  // needs an answer from all three lists, and a failed or refused one keeps it away.
  const isKnown = parts.every(([, part]) => part.data);
  const isWhole = areAllThere(swaps, exceptions, competencies);
  // One row or one failure is enough to open the card before all lists are there; it counts as
  // whole only when names and swap checks have finished loading too.
  return (
    <PageCard title="Needs your decision" count={count > 0 ? count : undefined} flush>
      <InTurn
        ready={isWhole || count + failed.length > 0}
        whole={isWhole && !names.loading && !checks.from.loading}
        placeholder={<SkeletonRows />}
      >
        {() => (
          <>
            {failed.map(([what, part]) => (
              <LoadFailed
                key={what}
                error={part.error}
                what={`${what} could not be loaded.`}
                onRetry={part.reload}
                busy={part.refreshing}
              />
            ))}
            {count === 0 && isKnown && (
              <Text p="md" size="sm" c="gray.7">
                Nothing waiting on you.
              </Text>
            )}
            <NoticeRoom name="swaps" awaited={!areAllThere(swaps, checks.from)}>
              {swaps.data && swaps.data.length > 0 && (
                <Group title="Shift swaps">
                  {swaps.data.map(swap => (
                    <SwapDecisionRow
                      key={swap._id}
                      swap={swap}
                      check={checks.of(swap._id)}
                      steady={steady}
                      nameOf={nameOf}
                      reload={reload}
                    />
                  ))}
                </Group>
              )}
            </NoticeRoom>
            <NoticeRoom name="exceptions" awaited={!areAllThere(exceptions)}>
              {exceptions.data && exceptions.data.length > 0 && (
                <Group title="Staffing exceptions">
                  {exceptions.data.map(exception => (
                    <StaffingExceptionRow key={exception._id} exception={exception} reload={reload} />
                  ))}
                </Group>
              )}
            </NoticeRoom>
            {expiring.length > 0 && (
              <Group title="Competencies expiring">
                {expiring.map(competency => (
                  <CompetencyRenewalRow
                    key={competency._id || `${competency.staffId} ${competency.competencyId}`}
                    competency={competency}
                    name={nameOf(competency.staffId) || 'A nurse'}
                    reload={reload}
                  />
                ))}
              </Group>
            )}
          </>
        )}
      </InTurn>
    </PageCard>
  );
}
