/*
 * Turns loaded statistics, newborn stays, due vaccines and child counts into the tiles above a
 * births view. The hooks run first on every render, and then the view, the desk and the presence
 * of own births decide which tiles are built. Each value keeps three states apart: undefined while
 * loading, null after a failure, otherwise the figure. Tiles that lead elsewhere do so by calling
 * onView.
 */
import { childrenCountCards, useChildrenCounts } from '#areas/patients/shared/useChildrenCounts';
import { readAllPages } from '#core/kit/allPages';
import { asNumber, type Fields, firstOf, inside } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import type { StatTile } from '#ui/page/StatTiles';
import type { Birth } from '../services/birth';
import { registryService } from '../services/registryService';
import type { DueList } from '../vaccines/useDueList';
import type { BirthDesk, BirthsView } from './birthDesks';
import { needsVitals, newbornState } from './newborns/newbornRules';
import type { Newborns } from './newborns/useNewborns';

/** A nurse's own babies, all of them: figures and vaccines of "mine" are about these. */
export const useOwnBirths = (enabled: boolean) =>
  useLoaded({
    when: enabled,
    // Reads page after page, because the figures are counted from the rows themselves and a single
    // page would give too low a count.
    load: async signal => {
      const { rows } = await readAllPages<Birth>((page, limit) =>
        registryService.listAllBirths({ scope: 'mine', page, limit }, signal),
      );
      return rows;
    },
    changes: ['births', 'stillbirths', 'nurse-ward-assignments'],
  });

interface FiguresOf {
  /** Those of whoever sees only their own; undefined for the whole hospital. */
  own?: LoadedState<Birth[]>;
  desk: BirthDesk;
  view: BirthsView;
  newborns: Newborns;
  due: DueList;
  onView: (view: BirthsView) => void;
}

/**
 * Looks under totals before the group itself, so { totals: { total: 12 } } and { total: 12 } both
 * give 12.
 */
const figure = (group: unknown, name: string): number | undefined =>
  asNumber(firstOf(inside(inside(group).totals)[name], inside(group)[name]));

/** Undefined while it loads, null where it could not be loaded. */
const stateOf = <Value>(
  { data, error }: { data: unknown; error: unknown },
  value: () => Value | undefined,
): Value | null | undefined => (data ? (value() ?? null) : error ? null : undefined);

/** The figures on top of each view; those that have a list of their own open it. */
export function useBirthFigures({ desk, view, newborns, due, own, onView }: FiguresOf): StatTile[] {
  const stats = useLoaded({
    load: signal => registryService.getBirthDashboardStats(undefined, signal),
    changes: ['births', 'stillbirths', 'nicu-admissions'],
  });
  // The register has its total, too, where the statistics can't be read.
  const registered = useLoaded({
    when: !own && !stats.data && Boolean(stats.error),
    // Only the total of the answer is used, so a page of one row is enough.
    load: async signal => (await registryService.listAllBirths({ page: 1, limit: 1 }, signal)).total,
    changes: ['births', 'stillbirths'],
  });
  const children = useChildrenCounts({ enabled: view === 'children' });
  const all: Fields = stats.data ?? {};
  const stays = newborns.data ?? [];
  // Counts only once the stays are there. The fallback list above is empty while loading and after
  // a failure too, and its length alone would show 0 in both cases.
  const ofUnit = (count: () => number) => stateOf(newborns, count);
  const discharged = stateOf(stats, () => figure(all.nicu, 'discharged'));
  const overdue = due.summary.dosesDue + due.summary.dosesOverdue;
  const doses = due.isVisible
    ? [
        {
          label: 'Doses Due / Overdue',
          // Whose doses these are is known only with the own babies.
          value: own && !own.data ? stateOf(own, () => undefined) : stateOf(due.loaded, () => overdue),
          onClick: () => onView('vaccinations'),
        },
      ]
    : [];

  // The early returns start here, below the hooks, since React needs the same hooks in the same
  // order on every render, whatever the view.
  if (view === 'vaccinations') return [];
  if (view === 'children') {
    const vaccinations = due.isVisible && due.loaded.data ? overdue : undefined;
    // The last figure has its place before it is known, or the others would move aside for it.
    const isToCome = due.isVisible && !due.loaded.data && !due.loaded.error;
    // This placeholder and a known vaccination figure exclude each other: one needs the due list
    // to be missing, the other needs it loaded. The tile therefore never appears twice.
    const toCome = isToCome ? [{ label: 'Vaccinations Due', value: undefined }] : [];
    if (!children.counts) {
      // Without counts, all four tiles share one state: undefined while they load, null once
      // loading has ended without any.
      const value = children.loading ? undefined : null;
      return [
        ...['Total Children', 'Born Here', 'External', 'Needs Attention'].map(label => ({ label, value })),
        ...(vaccinations === undefined ? toCome : [{ label: 'Vaccinations Due', value: vaccinations }]),
      ];
    }
    const cards = childrenCountCards(children.counts, vaccinations).map(({ key, label, value }) => ({
      label,
      value,
      color: key === 'attention' && value > 0 ? 'critical' : undefined,
      onClick: key === 'vaccinations' ? () => onView('vaccinations') : undefined,
    }));
    return [...cards, ...toCome];
  }
  // A figure of 0 gets no colour, and neither does one that is loading or failed; 3 babies with
  // vitals due show as a warning.
  const raised = (value: number | null | undefined, color: string) => ({
    value,
    color: value ? color : undefined,
  });
  const needing = {
    label: 'Vitals due',
    ...raised(
      ofUnit(() => stays.filter(stay => needsVitals(stay)).length),
      'warning',
    ),
  };
  if (view === 'newborns') {
    const ofLevel = (level: string) =>
      ofUnit(() => stays.filter(stay => newbornState(stay).level === level).length);
    // Counts the stable babies whose state rests on the birth alone. They are already part of the
    // Stable figure, so this is a detail of it and not an addition: 5 stable with 2 of these still
    // reads 5.
    const ofBirth = stays.map(newbornState).filter(each => each.isOfBirth && each.level === 'stable').length;
    return [
      { label: 'NICU Babies', value: ofUnit(() => stays.length) },
      {
        label: 'Stable',
        value: ofLevel('stable'),
        detail: ofBirth > 0 && `${ofBirth} judged at birth only`,
      },
      { label: 'Warning', ...raised(ofLevel('warning'), 'warning') },
      { label: 'Critical', ...raised(ofLevel('critical'), 'critical') },
      ...(desk === 'nurse' ? [needing] : []),
      // Known for the whole hospital alone.
      ...(own ? [] : [{ label: 'Discharged', value: discharged }]),
    ];
  }
  if (own) {
    // Stillbirths are left out before mothers are counted, so a mother whose only birth here was a
    // stillbirth is not in that figure either.
    const live = own.data?.filter(birth => !birth.isStillbirth) ?? [];
    // Each mother counts once, by identifier or else by name. Twins with motherId m1 and a birth
    // with neither field give 1, as the filter drops the empty entry.
    const mothers = new Set(live.map(({ motherId, motherName }) => motherId || motherName).filter(Boolean));
    return [
      { label: 'Live births', value: stateOf(own, () => live.length) },
      { label: 'Mothers', value: stateOf(own, () => mothers.size) },
      { label: 'NICU Admissions', value: ofUnit(() => stays.length), onClick: () => onView('newborns') },
      { ...needing, onClick: () => onView('newborns') },
      ...doses,
    ];
  }
  return [
    {
      label: 'Total Births',
      value: stats.data
        ? stateOf(stats, () => figure(all.births, 'total'))
        : stateOf(registered, () => registered.data),
    },
    { label: 'NICU Admissions', value: ofUnit(() => stays.length), onClick: () => onView('newborns') },
    ...(desk === 'nurse' ? [{ ...needing, onClick: () => onView('newborns') }] : []),
    { label: 'Healthy Discharges', value: discharged },
    ...doses,
    {
      label: 'Mothers Under Care',
      value: stateOf(stats, () => figure(all.registry, 'mothersUnderCare')),
    },
  ];
}
