import { type Fields, idOf } from '#core/kit/answers';
import type { ViewName } from './views';

/** How a view behaves when it is called, beside the row that draws it. */
export interface ViewHabits {
  /** A second call closes it again; it is never what another view leads back to. */
  toggle?: true;
  /** What it opens with, from what this call gave and what it had. Without a rule: what was given. */
  keep?: (given: Fields | null | undefined, former: Fields | null) => Fields | null;
  /** Forgets what it was asked to show as soon as another view is called. */
  once?: true;
  /** Shows the same choice as this other view. */
  choiceOf?: ViewName;
  /** Whether a call starts it anew, though it may be on screen. */
  afresh?: (given: Fields | null | undefined) => boolean;
  /** Where this says no, the home view takes its place. */
  offered?: () => boolean;
}

export type HabitsOf = (view: string) => ViewHabits;

export interface Navigation {
  view: ViewName;
  /** Where each view was opened from. */
  openedFrom: Readonly<Record<string, ViewName>>;
  /** What the last call gave each view; `null` when it gave nothing. */
  options: Readonly<Record<string, Fields | null>>;
  /** Counts up whenever a view has to start afresh. */
  visits: Readonly<Record<string, number>>;
}

/** The view on screen begins anew, with nothing that was typed in it. */
export const startAfresh = (navigation: Navigation): Navigation => {
  const { view, visits } = navigation;
  return { ...navigation, visits: { ...visits, [view]: (visits[view] ?? 0) + 1 } };
};

export const firstNavigation = (view: ViewName): Navigation => ({
  view,
  openedFrom: {},
  options: {},
  visits: {},
});

/** Where the view on screen leads back to. */
export const backViewOf = ({ view, openedFrom }: Pick<Navigation, 'view' | 'openedFrom'>): ViewName =>
  openedFrom[view] ?? 'dashboard';

export const optionsOf = ({ options }: Navigation, view: string, habitsOf: HabitsOf): Fields | null =>
  options[habitsOf(view).choiceOf ?? view] ?? null;

/** Whether a call means the record that the view had: by its own identifier, or by what names it ("candidateId"). */
const isSameRecord = (given: Fields, former: Fields | null): boolean =>
  idOf(given)
    ? idOf(given) === idOf(former)
    : Object.entries(given).every(([name, value]) => !name.endsWith('Id') || value === former?.[name]);

/** Without a rule of its own a view opens with exactly what the call gave it. */
const asGiven = (given: Fields | null | undefined) => (given === undefined ? {} : given);

export function navigateView(
  before: Navigation,
  asked: ViewName,
  given: Fields | null | undefined,
  habitsOf: HabitsOf,
): Navigation {
  const view = habitsOf(asked).offered?.() === false ? 'dashboard' : asked;
  const back = backViewOf(before);
  const inToggle = habitsOf(before.view).toggle ?? false;
  if (inToggle && view === before.view) return { ...before, view: back };

  // Coming back from the settings, a patient's record still leads back to the list it was opened from.
  // And a record still leads back to its list from what was opened in it; another record to where it is opened now.
  const isSame = !given || isSameRecord(given, optionsOf(before, view, habitsOf));
  const returns = view === before.view || (view === back && isSame);
  const openedFrom = returns
    ? before.openedFrom
    : { ...before.openedFrom, [view]: inToggle ? back : before.view };
  const habits = habitsOf(view);
  const options: Record<string, Fields | null> = {};
  for (const [name, former] of Object.entries(before.options)) {
    options[name] = habitsOf(name).once ? null : former;
  }
  options[habits.choiceOf ?? view] = (habits.keep ?? asGiven)(given, optionsOf(before, view, habitsOf));
  const next = { view, openedFrom, options, visits: before.visits };
  return habits.afresh?.(given) ? startAfresh(next) : next;
}
