import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { apartFromReaction, namesSomething } from './allergyWords';
import { writtenWords } from './medicineWords';

export interface KnownAllergy {
  /** None for one that only the patient's own list names. */
  id?: string;
  substance: string;
  /** What it does, such as "anaphylaxis"; empty when nobody wrote it down. */
  reaction: string;
  severity: string;
  /** Unpleasant and not dangerous, such as nausea. */
  isIntolerance: boolean;
  recordedAt?: string;
}

/** What is known of somebody's allergies. Only `none` means that there are none. */
export type AllergyState = Known & {
  /** Not on the patient's list, and compared all the same: what stands only in a form or in an older record. */
  beside?: readonly Fields[];
};

type Known =
  | {
      kind: 'named';
      /** The most severe first. */
      allergies: KnownAllergy[];
      /** There may be more than these: the rest could not be loaded, or is still to come. */
      rest?: 'failed' | 'loading';
      oldness?: string;
    }
  /** Somebody asked and there is none; `text` is narrower where only some kinds were asked about. */
  | { kind: 'none'; text: string; by?: string; at?: string; oldness?: string }
  | { kind: 'notAsked'; oldness?: string }
  | { kind: 'failed' }
  | { kind: 'loading' };

export interface AllergySources {
  /** The allergy records; null when they could not be loaded, left out where only the patient's list is at hand. */
  entries?: readonly Fields[] | null;
  /** The patient's own `allergies`: names in a list, or in a text parted by commas. */
  listed?: unknown;
  /** What the patient's record knows beside their list; null where it could not be read, left out where nobody asked. */
  beside?: readonly Fields[] | null;
  /** What has to be said of their age, such as "as of 08:40"; nothing for a fresh answer. */
  oldness?: string;
}

const ALLERGY = 'allerg(?:y|ies)';
const NO = '(?:no|nil|denies(?: any)?)';
const KNOWN = '(?: known| reported)?(?: \\((?:nka|nkda|(?:no|nil) known[\\w ]*)\\))?\\.?$';
/** Not "No known food allergies but penicillin allergy". */
const NONE_OF_A_KIND = new RegExp(
  `^(?:(?:no|nil) known\\b(?:(?!allerg|\\b(?:but|except|only|other than|apart)\\b).)*|${NO} (?:drug|food)) ${ALLERGY}${KNOWN}`,
  'i',
);
const NONE = new RegExp(`^(?:nka|nkda|(?:nil|none|no) known|${NO} ${ALLERGY})${KNOWN}`, 'i');
const EMPTY =
  /^(-+|—+|n\/?a|none|nil|(not |un)known|not (asked|recorded)|none (reported|recorded)|null)\.?$/i;

/** Whether an entry says that there is no allergy, so that nothing warns of it. */
export const isNoKnownAllergy = (name: unknown): boolean =>
  NONE_OF_A_KIND.test(asText(name).trim()) || NONE.test(asText(name).trim());

/** Whether it names nothing that a medicine could be compared with: "NKDA", "N/A". */
export const namesNoAllergy = (name: unknown): boolean =>
  isNoKnownAllergy(name) || EMPTY.test(asText(name).trim());

/** "None known" doesn't stay beside a named allergy. */
export function withoutNoneKnown(names: readonly string[]): string[] {
  const known = names.filter(name => !isNoKnownAllergy(name));
  return known.length > 0 ? known : [...names];
}

const OVER = /^(resolved|inactive|ended|refuted|removed|deleted|entered.in.error)$/i;

/** Hidden is only what is known to be over: "unconfirmed" and words that nobody here knows still warn. */
export const isEndedAllergy = (entry: Fields): boolean =>
  entry.isActive === false ||
  Boolean(entry.deletedAt) ||
  [entry.clinicalStatus, entry.status, entry.verificationStatus].some(word => OVER.test(asText(word).trim()));

const NAMES = ['allergen', 'name', 'substance', 'label'];
const nameOf = (entry: unknown) =>
  asText(isRecord(entry) ? firstOf(...NAMES.map(field => entry[field])) : entry)
    .replace(/\s+/g, ' ')
    .trim();

const withReaction = (name: string, reactions: readonly string[]): string =>
  reactions.length > 0 ? `${name}${name.includes(':') ? ',' : ':'} ${reactions.join(', ')}` : name;

/**
 * Of "Aspirin, wheezing, rash" all but the first is what that one does: "Aspirin: wheezing, rash". Others begin with it: "Rash,
 * aspirin".
 */
export function withReactions(parts: readonly string[]): string[] {
  const beginsWithIt = parts[0] !== undefined && !namesSomething(parts[0]);
  const found: string[] = [];
  let open: string[] = [];
  for (const part of parts) {
    if (namesSomething(part)) {
      found.push(withReaction(part, open));
      open = [];
    } else if (beginsWithIt) open.push(part);
    else found.push(withReaction(found.pop()!, [part]));
  }
  if (open.length > 0) found.push(found.length > 0 ? withReaction(found.pop()!, open) : open.join(', '));
  return found;
}

const isGiven = (name: string) => name !== '' && !EMPTY.test(name);
/** Not within brackets: "Penicillin (rash, swollen lips)". */
const APART = /[,;\n](?![^(]*\))/;
/** The names in a patient's own list, be it a list or a text. */
export const listedAllergies = (listed: unknown): string[] =>
  Array.isArray(listed)
    ? listed.map(nameOf).filter(isGiven)
    : withReactions(asText(listed).split(APART).map(nameOf).filter(isGiven));

/** "Penicillins" and "penicillin allergy" are one. */
const keyOf = (name: string) => writtenWords(name).join(' ') || name.toLowerCase();
const same = (a: string, b: string) => keyOf(a) === keyOf(b);
/** Whether two entries name one substance, whatever it does: "Penicillins" and "penicillin (rash)". */
export const isSameAllergen = (one: string, other: string): boolean =>
  same(apartFromReaction(one)[0], apartFromReaction(other)[0]);

const WORST = 5;
/** Without a severity it may be a severe one. */
const rankOf = ({ substance, severity, reaction, isIntolerance }: KnownAllergy): number => {
  if (/anaphyla/i.test(`${substance} ${reaction}`) || /life/i.test(severity)) return WORST;
  if (/severe|high|critical/i.test(severity)) return 4;
  if (isIntolerance) return 0;
  return /mild|low/i.test(severity) ? 1 : severity ? 2 : 3;
};

const isNameAlone = ({ substance, reaction, severity }: KnownAllergy): boolean =>
  !reaction && !severity && !apartFromReaction(substance)[1];

/** "Penicillin: rash" tells all of "penicillin allergy", but nothing of "Penicillins: anaphylaxis". */
function isToldBy(told: KnownAllergy, each: KnownAllergy): boolean {
  if (told.isIntolerance && !each.isIntolerance) return false;
  if (isNameAlone(each)) return isSameAllergen(told.substance, each.substance);
  const isSameName = told.substance.toLowerCase() === each.substance.toLowerCase();
  return isSameName && !isNameAlone(told) && rankOf(told) >= rankOf(each);
}

function readAllergy(entry: Fields): KnownAllergy {
  const reactions = [entry.reaction, entry.reactions, entry.manifestation].flat().map(nameOf);
  return {
    id: idOf(entry) || undefined,
    substance: nameOf(entry),
    reaction: reactions.filter(Boolean).join(', '),
    severity: asText(firstOf(entry.severity, entry.criticality)),
    isIntolerance: [entry.type, entry.allergyType, entry.category].some(word =>
      /intoleran/i.test(asText(word)),
    ),
    // Somebody may tell today of an allergy that began years ago.
    recordedAt: firstOf(...[entry.recordedDate, entry.createdAt, entry.onsetDate].map(asText)),
  };
}

/** Of several entries for one allergy the one that tells of the worst, among these the newest. */
export const gravestAllergy = <Entry extends Fields>(entries: readonly Entry[]): Entry | undefined =>
  entries.toReversed().sort((a, b) => rankOf(readAllergy(b)) - rankOf(readAllergy(a)))[0];

/**
 * The one reading of a patient's allergies, for every screen:
 *
 *     allergyState({ entries: allergies.data, listed: patient.allergies })
 */
export const allergyState = (sources: AllergySources): AllergyState => ({
  ...ownAllergies(sources),
  ...(sources.beside && { beside: sources.beside }),
});

function ownAllergies({ entries, listed, beside, oldness }: AllergySources): Known {
  const records = (entries ?? []).filter(entry => nameOf(entry) !== '');
  const names = listedAllergies(listed);
  const own = records.filter(entry => !isEndedAllergy(entry));
  // An allergy that has ended stays ended, though the patient's own list may still name it.
  const saysMore = (entry: Fields, name: string) => {
    const [known, told] = [readAllergy(entry), readAllergy({ name })];
    const isWorse = rankOf(told) === WORST && rankOf(known) < WORST;
    return isEndedAllergy(entry) || !(isNameAlone(known) || isWorse);
  };
  const others = names.filter(
    name => !records.some(entry => isSameAllergen(nameOf(entry), name) && saysMore(entry, name)),
  );
  const allergies: KnownAllergy[] = [];
  const all = [...own.map(readAllergy), ...others.map(name => readAllergy({ name }))];
  const byDetail = all.sort(
    (a, b) => Number(isNameAlone(a)) - Number(isNameAlone(b)) || rankOf(b) - rankOf(a),
  );
  for (const each of byDetail)
    if (!isNoKnownAllergy(each.substance) && !allergies.some(told => isToldBy(told, each)))
      allergies.push(each);
  allergies.sort((a, b) => rankOf(b) - rankOf(a));
  const hasFailed = entries === null || beside === null;
  if (allergies.length > 0)
    return { kind: 'named', allergies, oldness, ...(hasFailed && { rest: 'failed' }) };
  // Where a part is missing, a list that names nobody's allergy says nothing.
  if (hasFailed || (entries === undefined && listed === undefined)) return { kind: 'failed' };
  const asked = [...own, ...others.map(name => ({ name }) as Fields)].find(each =>
    isNoKnownAllergy(nameOf(each)),
  );
  if (!asked) return { kind: 'notAsked', oldness };
  const by = isRecord(asked.recordedBy) ? nameOf(asked.recordedBy) : '';
  return {
    kind: 'none',
    text: NONE_OF_A_KIND.test(nameOf(asked)) ? nameOf(asked).replace(/\.$/, '') : 'No known allergies',
    by: firstOf(...[asked.recordedByName, by, asked.createdByName].map(asText)),
    at: firstOf(...[asked.recordedDate, asked.recordedAt, asked.createdAt].map(asText)),
    oldness,
  };
}

/** Whether they are loading, or some of them: nobody gives or approves anything before. */
export const areStillLoading = (state: AllergyState): boolean =>
  state.kind === 'loading' || (state.kind === 'named' && state.rest === 'loading');

/** Whether there may be one that could not be loaded: somebody has to ask the patient. */
export const mayBeMissing = (state: AllergyState): boolean =>
  state.kind === 'failed' || (state.kind === 'named' && state.rest === 'failed');

/** The same with those beside the list: what could harm somebody is compared with all of them. */
export function everyAllergy({ beside = [], ...state }: AllergyState): AllergyState {
  const known = state.kind === 'named' ? state.allergies : [];
  const others = beside.map(readAllergy).filter(each => !known.some(own => isToldBy(own, each)));
  if (others.length === 0) return state;
  const rest = mayBeMissing(state) ? 'failed' : areStillLoading(state) ? 'loading' : undefined;
  const own = known.filter(each => !others.some(other => isToldBy(other, each)));
  const allergies = [...own, ...others].sort((a, b) => rankOf(b) - rankOf(a));
  return { kind: 'named', allergies, rest, oldness: 'oldness' in state ? state.oldness : undefined };
}

/** "penicillin: anaphylaxis", "codeine: nausea (intolerance)". */
export const allergyText = ({ substance, reaction, severity, isIntolerance }: KnownAllergy): string =>
  [substance, reaction || (severity && `${severity.toLowerCase()} reaction`)].filter(Boolean).join(': ') +
  (isIntolerance ? ' (intolerance)' : '');

/** The names that a patient's own list holds by what is known; "No known allergies" is one of them. */
export function allergyNames(state: AllergyState): string[] {
  if (state.kind === 'named') return [...new Set(state.allergies.map(({ substance }) => substance))];
  return state.kind === 'none' ? [state.text] : [];
}

/** The state in words, for lists, prints and questions; the four never read alike. */
export function allergiesInWords(state: AllergyState): string {
  switch (state.kind) {
    case 'named':
      return (
        state.allergies.map(allergyText).join(' · ') + (state.rest === 'failed' ? ' · there may be more' : '')
      );
    case 'none':
      return state.text;
    case 'notAsked':
      return 'Allergies not asked';
    case 'failed':
      return 'Allergies could not be loaded';
    case 'loading':
      return 'Allergies are loading';
  }
}
