/*
 * Turns the comparison of a draft with the live form into sentences, and works out where a
 * discharge will newly wait for the form. `changeLines` goes through the groups of the diff in a
 * fixed order and adds notes on what happens to old entries and totals. `newlyAwaited` puts draft
 * and live placements to the same test, drops the draft places that a live one covers, and names
 * the rest with the roles that can fill them in. Everything is computed from the arguments;
 * nothing is loaded or stored.
 */
import { capital } from '#core/kit/words';
import {
  CHANGE_WORDS,
  DISCHARGE_CHECK_PLACES,
  FORM_ENTRY_RESTRICTIONS,
  wordFor,
} from '../../services/builderWords';
import { type FormDiff, written } from '../../services/draftChanges';
import { type FormBuilderMeta, pointLabel } from '../../services/formBuilding';
import type { FormDraft, FormPlacement } from '../../services/formPlaces';
import { workspaceTabSuffix } from '../../vocabulary';

export interface ChangeLine {
  text: string;
  /** What follows from it for whoever reads the entries. */
  note?: string;
}

/** "Discharge (selected departments)", from the key by which a comparison names a place. */
function placeOfKey(key: string, labelOf: (touchpoint: string) => string): string {
  // The key is split at `|` into touchpoint, limit and workspace tab. Any text in the second part
  // counts as a limit: `a|x|b` gives the label of `a`, the bracket and the suffix for tab `b`,
  // while `a||b` goes without the bracket.
  const [touchpoint = '', isLimited, workspaceTab] = key.split('|');
  return `${labelOf(touchpoint)}${isLimited ? ' (selected departments)' : ''}${workspaceTabSuffix({ touchpoint, workspaceTab })}`;
}

/**
 * A question that is missing from `scales` arrives as `undefined` and passes through, so its line
 * has no note.
 */
const scaleNote = (scores: readonly string[] | undefined) =>
  scores &&
  `Its points count in ${scores.map(score => `“${score}”`).join(' and ')}: totals of earlier versions can't be compared.`;

/** What publishing changes, line by line. */
export function changeLines(
  diff: FormDiff,
  labelOf: (touchpoint: string) => string,
  scales: ReadonlyMap<string, readonly string[]> = new Map(),
): ChangeLine[] {
  const { fields, sections, placements, request, restriction } = diff;
  const place = (key: string) => placeOfKey(key, labelOf);
  const words = (code: string) => wordFor(FORM_ENTRY_RESTRICTIONS, code);
  // Leaving `none` closes the entries to others and reaching it opens them, and either way entries
  // already written are affected. A switch between two other restrictions is neither, and gets
  // just the line with both names.
  const isClosed = restriction?.from === 'none';
  const isOpened = restriction?.to === 'none';
  return [
    ...fields.added.map(({ label }) => ({ text: `Added “${label}”` })),
    ...fields.changed.map(({ code, label, changes }) => ({
      text: `Changed “${label}”: ${changes.map(name => wordFor(CHANGE_WORDS, name)).join(', ')}`,
      note: scaleNote(scales.get(code)),
    })),
    ...fields.removed.map(({ label }) => ({ text: `Removed “${label}” (old entries keep it)` })),
    ...sections.added.map(() => ({ text: 'New section' })),
    ...sections.renamed.map(({ from, to }) => ({ text: `Section “${from}” renamed to “${to}”` })),
    ...sections.removed.map(() => ({ text: 'Section removed' })),
    ...placements.added.map(key => ({ text: `Now appears at ${place(key)}` })),
    ...placements.changed.map(key => ({ text: `Changed how it appears at ${place(key)}` })),
    ...placements.removed.map(key => ({ text: `No longer appears at ${place(key)}` })),
    ...(request
      ? [
          {
            text: request.to
              ? 'Each entry is sent as a request to another department'
              : 'Entries are no longer sent as requests',
          },
        ]
      : []),
    ...(restriction
      ? [
          {
            text: `Who reads the entries: ${words(restriction.from)} → ${words(restriction.to)}${isClosed ? ' (earlier entries move inside the department too)' : ''}`,
            note: isOpened
              ? 'Earlier entries, written for the department alone, open to them too.'
              : undefined,
          },
        ]
      : []),
  ];
}

/**
 * A missing `isActive` counts as active; only an explicit `false` takes the place out. A required
 * form with frequency `once_per_day` doesn't count as awaited, nor does a suspended place.
 */
const isAwaited = ({ touchpoint, requirement, frequency, isActive, suspendedReason }: FormPlacement) =>
  requirement === 'required' &&
  frequency !== 'once_per_day' &&
  isActive !== false &&
  !suspendedReason &&
  DISCHARGE_CHECK_PLACES.has(touchpoint);

/** Whether one place awaits the form from nobody but those who have to fill it in already. */
const isCovered = (place: FormPlacement, live: readonly FormPlacement[]) =>
  live.some(
    ({ touchpoint, departmentIds = [], audience, frequency }) =>
      touchpoint === place.touchpoint &&
      // Whoever filled it at an earlier stay lacks it at this one.
      (frequency !== 'once_per_patient' || place.frequency === 'once_per_patient') &&
      (!audience || written(audience) === written(place.audience)) &&
      (departmentIds.length === 0 ||
        (place.departmentIds?.length && place.departmentIds.every(id => departmentIds.includes(id)))),
  );

/**
 * Both texts are ready for a sentence, already joined by `listed`.
 */
export interface AwaitedForm {
  places: string;
  /** Who can fill it in there. */
  fillers: string;
}

const plural = (role: string) => `${role.toLowerCase()}s`;
/**
 * No names give an empty text and one stands alone; three become "a, b and c".
 */
const listed = (names: readonly string[]) =>
  names.length < 2 ? names.join() : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`;

/** Where a discharge will wait for this form as soon as it is live, and who can help then. */
export function newlyAwaited(
  { placements }: Pick<FormDraft, 'placements'>,
  live: readonly FormPlacement[],
  meta: FormBuilderMeta,
): AwaitedForm | undefined {
  // Live places pass the same test first, so one that was optional until now covers nothing, and
  // making it required counts as new.
  const before = live.filter(isAwaited);
  // With the rest alike, a live place for departments 1 and 2 covers a draft place for 1, but not
  // one for 1 and 3, nor one without departments, which reaches further than the two.
  const places = placements.filter(place => isAwaited(place) && !isCovered(place, before));
  if (places.length === 0) return undefined;
  // Roles given at a place win over the default roles of its touchpoint; a touchpoint that `meta`
  // doesn't know adds none.
  const roles = places.flatMap(({ touchpoint, roles: given = [] }) =>
    given.length > 0 ? given : (meta.touchpoints.find(({ code }) => code === touchpoint)?.defaultRoles ?? []),
  );
  // The set comes after the places are merged, so a role that two of them share is named once.
  const fillers = listed([...new Set(roles)].map(plural));
  return {
    places: listed([...new Set(places.map(({ touchpoint }) => pointLabel(meta, touchpoint)))]),
    fillers: capital(fillers),
  };
}
