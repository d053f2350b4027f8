/*
 * Gathers what the other areas contribute to a patient's screens, so that these need not import
 * each area by name. The contributions are collected once, when the module loads, and the
 * functions below pick actions, sections and views from them. Rights and the opened patient decide
 * which actions are offered; for sections it is the patient alone.
 */
import type { ComponentType, ReactNode } from 'react';
import type { HasGrant } from '#core/access/screenRules';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type {
  OpenRecord,
  PatientAction,
  PatientParts,
  PatientSection,
  PatientViews,
} from '../services/patientParts';

/**
 * Vite resolves this pattern at build time. It matches a file directly inside an area's folder, so
 * this module, one folder deeper, does not find itself.
 */
const files = import.meta.glob<{ parts: PatientParts }>('../../*/patientParts.tsx', { eager: true });
const all = Object.values(files).map(({ parts }) => parts);
/**
 * If two areas bring a view of the same name, the later one wins.
 */
const views: Record<string, ComponentType<never>> = Object.assign({}, ...all.map(each => each.views));

export const Observations: OpenRecord['Observations'] = lazyDialog(() =>
  import('./observation-sheet/ObservationSheet').then(module => module.ObservationSheet),
);

/**
 * An action without a right needs no grant, and one without a condition is offered for every
 * patient.
 */
export const offeredActions = (who: OpenRecord, has: HasGrant): PatientAction[] =>
  all
    .flatMap(({ actions = [] }) => actions)
    .filter(
      ({ right, offered }) => (!right || has(right.resource, right.action)) && (offered?.(who) ?? true),
    );

interface Section {
  id: string;
  label: string;
  draw: () => ReactNode;
}

/** The sections of the record with those of other areas, each in its group and at its place. */
export function withAreaSections<Own extends Section>(
  groups: Readonly<Record<PatientSection['group'], readonly Own[]>>,
  who: OpenRecord,
): (Own | Section)[][] {
  // The lists are copied because the splice below would otherwise change the caller's own groups.
  const found = new Map<string, (Own | Section)[]>(
    Object.entries(groups).map(([name, sections]) => [name, [...sections]]),
  );
  const offered = all.flatMap(({ sections = [] }) => sections).filter(each => each.offered?.(who) ?? true);
  for (const { id, label, group, after, draw } of offered) {
    // The neighbour named by "after" is sought in all groups and outranks the section's own group,
    // which counts only when no such neighbour is found.
    const place = [...found.values()].find(sections => sections.some(each => each.id === after));
    const sections = place ?? found.get(group)!;
    // Behind a neighbour at index 1 the place is 2; without one, the section goes to the end. Of
    // two sections with the same neighbour, the later one lands directly behind it, ahead of the
    // earlier.
    const at = place ? place.findIndex(each => each.id === after) + 1 : sections.length;
    sections.splice(at, 0, { id, label, draw: () => draw(who) });
  }
  return [...found.values()];
}

type PatientViewProps<Name extends keyof PatientViews> = PatientViews[Name] & {
  view: Name;
  /** Where no area brings it. */
  otherwise?: ReactNode;
};

/** What another area shows of a patient. */
export function PatientView<Name extends keyof PatientViews>({
  view,
  otherwise = null,
  ...props
}: PatientViewProps<Name>) {
  const View = views[view] as ComponentType<object> | undefined;
  return View ? <View {...props} /> : otherwise;
}
