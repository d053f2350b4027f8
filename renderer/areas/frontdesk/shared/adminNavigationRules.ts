import type { Fields } from '#core/kit/answers';

export type ViewOptions = Fields;

export interface AdminNavigation {
  view: string;
  /** Where each view was opened from; a toggle view is never led back to. */
  openedFrom: Readonly<Record<string, string>>;
  /** What the last navigation gave each view; `null` when it gave it nothing. */
  options: Readonly<Record<string, ViewOptions | null>>;
  /** Counts up whenever a view has to start afresh. */
  visits: Readonly<Record<string, number>>;
}

/** Views that a second call closes again. */
const TOGGLE_VIEWS = new Set(['messages', 'calendar', 'profile', 'settings']);

/** Coming back to them without a choice shows the same person, ward or day again. */
const KEEPS_FORMER = new Set([
  'patientDetails',
  'patient-worklist',
  'shift-directory',
  'doctorProfile',
  'staffProfile',
]);

const STARTS_AFRESH = new Set(['staff', 'postmortem']);

/** The two profile views show one and the same choice. */
const slotOf = (view: string) => (view === 'staffProfile' ? 'doctorProfile' : view);

export const firstNavigation = (view: string): AdminNavigation => ({
  view,
  openedFrom: {},
  options: {},
  visits: {},
});

/** Where the view on screen leads back to. */
export const backViewOf = ({ view, openedFrom }: Pick<AdminNavigation, 'view' | 'openedFrom'>): string =>
  openedFrom[view] ?? 'dashboard';

function keptOptions(view: string, given: ViewOptions | null | undefined, former: ViewOptions | null) {
  if (KEEPS_FORMER.has(view)) return given ?? former;
  if (view === 'bedsManagement') return given === null ? former : (given ?? {});
  if (view === 'rosterBoard') return given?.unitId ? given : null;
  if (view === 'postmortem') return given && Object.keys(given).length > 0 ? given : null;
  return given === undefined ? {} : given;
}

export const optionsOf = ({ options }: Pick<AdminNavigation, 'options'>, view: string): ViewOptions | null =>
  options[slotOf(view)] ?? null;

/** Births, deaths and post-mortems have no view where the facility doesn't register them. */
export function offeredView(view: string, enabled: { births: boolean; deaths: boolean }): string {
  if (view === 'registry' && !enabled.births) return 'dashboard';
  if ((view === 'deceased' || view === 'postmortem') && !enabled.deaths) return 'dashboard';
  return view;
}

export function navigateAdminView(
  before: AdminNavigation,
  asked: string,
  given: ViewOptions | null | undefined,
  enabled: { births: boolean; deaths: boolean },
): AdminNavigation {
  const view = offeredView(asked, enabled);
  const back = backViewOf(before);
  const inToggle = TOGGLE_VIEWS.has(before.view);
  if (inToggle && view === before.view) return { ...before, view: back };

  // Coming back from the settings, a patient's record still leads back to the list it was opened from.
  const returns = view === before.view || (inToggle && view === back);
  const openedFrom = returns
    ? before.openedFrom
    : { ...before.openedFrom, [view]: inToggle ? back : before.view };
  const slot = slotOf(view);
  const visits = { ...before.visits };
  const options = { ...before.options, [slot]: keptOptions(view, given, optionsOf(before, view)) };
  if (STARTS_AFRESH.has(view)) visits[view] = (visits[view] ?? 0) + 1;
  // Any view may send on to the appointments: they open with what the last navigation said of them.
  options.appointments = given?.view ? { view: given.view, appointment: given.appointment ?? null } : null;
  if (given?.view) visits.appointments = (visits.appointments ?? 0) + 1;
  return { view, openedFrom, options, visits };
}
