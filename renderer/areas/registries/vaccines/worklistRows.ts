/*
 * Turns children with planned doses into what the vaccination worklist shows. `withWaitingGroups`
 * lays unsent changes over the server's groups, `worklistRows` narrows them by filter and search
 * and sorts the doses, and `doseLines` joins doses into lines of text. The groups that come in are
 * not altered; changed ones are copied. A child whose doses all fall away leaves the list.
 */
import type { WaitingChange } from '#core/http/waitingChanges';
import { asText } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { type DoseStatusKey, getDoseStatus, givenByText } from '../services/doseStatus';
import type { DueListGroup } from '../services/immunizationService';
import type { PlannedDose } from '../services/plannedDose';
import { NOT_ACCEPTED, withWaitingDoses } from '../services/waitingDoses';
import { doseName } from './giveRules';

export type WorklistView = 'due' | 'upcoming' | 'given';
export type WorklistFilter = 'all' | 'due' | 'overdue' | 'defaulter';

interface ListOfView {
  id: WorklistView;
  label: string;
  /** What its doses are called. */
  doses: string;
  /** Over them in the list. */
  column: string;
  intro: string;
  none: readonly [title: string, description: string];
}

export const WORKLIST_VIEWS: readonly ListOfView[] = [
  {
    id: 'due',
    label: 'Needs vaccine',
    doses: 'Vaccines due',
    column: 'Vaccines due · Dose · Due date',
    intro:
      'Due in the next 14 days, overdue, or deferred and coming up. Defaulters (more than 4 weeks late) first.',
    none: ['No vaccines due.', 'Babies with a dose due in the next 14 days show here.'],
  },
  {
    id: 'upcoming',
    label: 'Upcoming',
    doses: 'Coming up',
    column: 'Coming up · Dose · Due date',
    intro: 'Doses due in the next 15 to 60 days.',
    none: ['Nothing coming up.', 'Doses due in the next 15 to 60 days show here.'],
  },
  {
    id: 'given',
    label: 'Recently given',
    doses: 'Recently given',
    column: 'Vaccine · Dose · Given on · By',
    intro: 'Doses given here in the last 30 days, and who gave them.',
    none: ['No vaccines given in the last 30 days.', 'Doses given here show in this list.'],
  },
];

/**
 * What was given or put off here and waits to be sent is nobody's next dose, in the list and in its figures. What the server
 * refused to record stays and is marked, so that nobody calls the mother for it.
 */
export function withWaitingGroups(
  groups: readonly DueListGroup[],
  changes: readonly WaitingChange[],
): readonly DueListGroup[] {
  // With nothing waiting the same array comes back, and further down an untouched child keeps its
  // own group object, so comparisons by identity still hold.
  if (changes.length === 0) return groups;
  return groups.flatMap(group => {
    const { plan, waiting } = withWaitingDoses(group.doses, changes, '');
    if (plan.every((dose, at) => dose === group.doses[at])) return group;
    // A dose that now counts as complete leaves the list; one that stays but still waits gets that
    // as its reason.
    const doses = plan
      .filter(({ status }) => status !== 'complete')
      .map(dose => (waiting.has(dose._id) ? { ...dose, deferredReason: 'waits to be sent' } : dose));
    if (doses.length === 0) return [];
    // The server's figures still include what was just taken out, so they are counted anew.
    // Whatever is not overdue counts as due, deferred doses too: 3 doses with 1 overdue give a
    // `dueCount` of 2.
    const overdueCount = doses.filter(({ status }) => status === 'overdue').length;
    const isDefaulter = doses.some(dose => dose.isDefaulter);
    return { ...group, doses, overdueCount, dueCount: doses.length - overdueCount, isDefaulter };
  });
}

const isDue = ({ status }: PlannedDose) => status === 'due' || status === 'deferred';

/**
 * `fits` judges a single dose and `counts` a whole child. A child with one due and one overdue
 * dose counts under both filters, but each filter shows only its own dose.
 */
export const WORKLIST_FILTERS: readonly {
  value: WorklistFilter;
  label: string;
  fits: (dose: PlannedDose) => boolean;
  counts: (group: DueListGroup) => boolean;
}[] = [
  { value: 'all', label: 'All', fits: () => true, counts: () => true },
  { value: 'due', label: 'Due', fits: isDue, counts: ({ doses }) => doses.some(isDue) },
  {
    value: 'overdue',
    label: 'Overdue',
    fits: dose => dose.status === 'overdue',
    counts: ({ overdueCount }) => (overdueCount ?? 0) > 0,
  },
  {
    value: 'defaulter',
    label: 'Defaulters',
    fits: dose => dose.isDefaulter,
    counts: ({ isDefaulter }) => isDefaulter,
  },
];

/**
 * Given doses come newest first, the others by due date and then by vaccine. The dates are
 * compared as text, which gives the order in time only while they are written alike with the year
 * first. Sorting works in place, hence the copy.
 */
const sorted = (doses: readonly PlannedDose[], view: WorklistView) =>
  [...doses].sort((a, b) =>
    view === 'given'
      ? b.administeredAt.localeCompare(a.administeredAt)
      : a.dueDate.localeCompare(b.dueDate) || a.vaccineName.localeCompare(b.vaccineName),
  );

interface Wanted {
  view: WorklistView;
  filter: WorklistFilter;
  search: string;
}

/** The children that a filter and a search leave, in the server's order, with the doses that fit. */
export function worklistRows(groups: readonly DueListGroup[], { view, filter, search }: Wanted) {
  // Each value of `WorklistFilter` needs its entry in `WORKLIST_FILTERS`; without one this would
  // throw.
  const { fits } = WORKLIST_FILTERS.find(({ value }) => value === filter)!;
  const text = search.trim();
  return groups.flatMap(group => {
    // The filter applies to the due view only; the other two keep all their doses whatever is
    // chosen.
    const doses = view === 'due' ? group.doses.filter(fits) : group.doses;
    if (doses.length === 0) return [];
    const { patient } = group;
    const about = [patient.name, patient.fullName, patient.mrn].map(asText);
    // The search sees only the doses that the filter left. A hit on one vaccine keeps all of
    // these, not just the one that matched.
    if (text && !holdsTyped([...about, ...doses.map(dose => dose.vaccineName)].join(' '), text)) return [];
    return [{ ...group, doses: sorted(doses, view) }];
  });
}

export interface DoseLine {
  key: DoseStatusKey;
  when: string;
  doses: string[];
}

/** What is as late as each other stands in one line, and every dose has its place. */
export function doseLines(doses: readonly PlannedDose[], view: WorklistView, now: Date): DoseLine[] {
  // A Map keeps the order of insertion, so the lines follow the order in which the doses come in.
  const lines = new Map<string, DoseLine>();
  for (const dose of doses) {
    const { key, label, detail } = getDoseStatus(dose, now);
    const by = view === 'given' ? givenByText(dose.administeredByName, dose.administeredByRole) : '';
    // "Overdue · 3 days" becomes "3 days overdue"; other labels stay as they are.
    const when = label.replace(/^Overdue · (.+)$/, '$1 overdue');
    // A name ending in "1st dose" is cut to end in "1st". Parts that do not apply are falsy and
    // fall out before joining. The refusal is compared with undefined, so even an empty one is
    // marked.
    const name = [
      doseName(dose).replace(/(\d\w\w) dose$/, '$1'),
      key === 'deferred' && detail?.toLowerCase(),
      dose.prescriptionReason && `prescribed: ${dose.prescriptionReason}`,
      dose.refusal !== undefined && NOT_ACCEPTED.toLowerCase(),
    ]
      .filter(Boolean)
      .join(', ');
    // Doses share a line when their time and giver agree; the line keeps the status key of its
    // first dose. In the given view the first entry of `doses` can be the giver, not a dose.
    const line = lines.get(`${when} ${by}`);
    if (line) line.doses.push(name);
    else lines.set(`${when} ${by}`, { key, when, doses: by ? [by, name] : [name] });
  }
  return [...lines.values()];
}
