import { asText, entriesIn, type Fields, isEmptyValue, isRecord } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import {
  collectPostmortemImages,
  EXAMINATION_SECTIONS,
  type ExaminationSection,
  type PostmortemCase,
} from '../../services/postmortem';
import { FIELD_WORDS, type PartKey } from './examinationTables';

const ROOT_FIELDS = [
  'primaryCauseOfDeath',
  'primaryCauseIcdCode',
  'mannerOfDeath',
  'causeChangedByAutopsy',
  'doctorNotes',
] as const;
type RootField = (typeof ROOT_FIELDS)[number];

/** What a doctor records at an autopsy: five parts, and the conclusion beside them. */
export type AutopsyExamination = Record<ExaminationSection, Fields> & Record<RootField, unknown>;

export const examinationOf = (found: PostmortemCase): AutopsyExamination => ({
  examinerInfo: found.examinerInfo,
  externalExamination: found.externalExamination,
  internalExamination: found.internalExamination,
  ancillaryStudies: found.ancillaryStudies,
  findings: found.findings,
  primaryCauseOfDeath: found.primaryCauseOfDeath || null,
  primaryCauseIcdCode: found.primaryCauseIcdCode,
  mannerOfDeath: found.mannerOfDeath || null,
  causeChangedByAutopsy: found.causeChangedByAutopsy,
  doctorNotes: found.doctorNotes,
});

/** The value under a path such as "lividity.present". */
export const getAtPath = (part: unknown, path: string): unknown =>
  path
    .split('.')
    .reduce<unknown>(
      (value, name) =>
        isRecord(value) || Array.isArray(value) ? (value as unknown as Fields)[name] : undefined,
      part,
    );

/** A new part with the value there; the one that was given stays as it is. */
export function setAtPath<Part extends object>(part: Part, path: string, value: unknown): Part {
  const [name = '', ...rest] = path.split('.');
  const copy = (Array.isArray(part) ? [...part] : { ...part }) as Fields;
  const inner = copy[name];
  const next = isRecord(inner) || Array.isArray(inner) ? inner : {};
  copy[name] = rest.length > 0 ? setAtPath(next, rest.join('.'), value) : value;
  return copy as Part;
}

export const partIn = (form: AutopsyExamination, part: PartKey): Fields =>
  part === 'root' ? (form as Fields) : form[part];

/** Values by their place in the whole record. A list is one value: its entries belong together. */
export type Leaves = Record<string, unknown>;

function leavesUnder(value: Fields, before: string, leaves: Leaves): void {
  for (const [name, inner] of Object.entries(value)) {
    const place = before ? `${before}.${name}` : name;
    if (isRecord(inner)) leavesUnder(inner, place, leaves);
    else leaves[place] = inner;
  }
}

export function leavesOf(form: AutopsyExamination): Leaves {
  const leaves: Leaves = {};
  for (const name of ROOT_FIELDS) leaves[name] = form[name];
  for (const name of EXAMINATION_SECTIONS) leavesUnder(form[name], name, leaves);
  return leaves;
}

const isSame = (one: unknown, other: unknown) =>
  (isEmptyValue(one) && isEmptyValue(other)) || JSON.stringify(one) === JSON.stringify(other);

const changedPlaces = (before: Leaves, after: Leaves): string[] =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    place => !isSame(before[place], after[place]),
  );

/** The parts in which something is different, in the order in which they are saved. */
export function changedParts(before: AutopsyExamination, after: AutopsyExamination): PartKey[] {
  const places = changedPlaces(leavesOf(before), leavesOf(after));
  const parts = new Set(places.map(place => (place.includes('.') ? place.split('.')[0]! : 'root')));
  return ([...EXAMINATION_SECTIONS, 'root'] as PartKey[]).filter(part => parts.has(part));
}

const isPhotoList = (place: string) => place.endsWith('.images');

const photosIn = (list: readonly unknown[]) =>
  new Map(list.filter(isRecord).map(photo => [asText(photo.id) || asText(photo.key), photo]));

/** Each photo stands once: described on two computers, it keeps this doctor's own words. */
function joinPhotos(
  now: readonly unknown[],
  before: readonly unknown[],
  after: readonly unknown[],
): Fields[] {
  const [there, known, own] = [photosIn(now), photosIn(before), photosIn(after)];
  const withOwnWords = (photo: Fields, mine: Fields, former: Fields) =>
    Object.assign(
      {},
      photo,
      ...Object.keys(mine)
        .filter(name => !isSame(mine[name], former[name]))
        .map(name => ({ [name]: mine[name] })),
    );
  const joined = [...there].flatMap(([id, photo]) => {
    const [mine, former] = [own.get(id), known.get(id)];
    if (!mine) return former ? [] : [photo];
    return [former ? withOwnWords(photo, mine, former) : mine];
  });
  const added = [...own].filter(([id, photo]) => !there.has(id) && !isSame(photo, known.get(id)));
  return [...joined, ...added.map(([, photo]) => photo)];
}

export interface Joined {
  /** What the doctor goes on with. */
  form: AutopsyExamination;
  /** With what it is to be compared from now on. */
  base: AutopsyExamination;
}

/**
 * Puts together what this doctor has entered since `base` and what the server holds by now. Where both have changed the
 * same, the doctor's own word stays, and saving asks about it. Photos that either added stay.
 */
export function joinExamination(
  base: AutopsyExamination,
  mine: AutopsyExamination,
  theirs: AutopsyExamination,
): Joined {
  const [known, own, now] = [leavesOf(base), leavesOf(mine), leavesOf(theirs)];
  let form = theirs;
  let next = theirs;
  for (const place of changedPlaces(known, own)) {
    if (isPhotoList(place)) {
      const photos = joinPhotos(entriesIn(now[place]), entriesIn(known[place]), entriesIn(own[place]));
      form = setAtPath(form, place, photos);
      continue;
    }
    form = setAtPath(form, place, own[place]);
    const isClash = !isSame(now[place], known[place]) && !isSame(now[place], own[place]);
    if (isClash) next = setAtPath(next, place, known[place]);
  }
  return { form, base: next };
}

export const wordOfPlace = (place: string): string =>
  FIELD_WORDS.get(place) ?? inWords(place.split('.').at(-1));

/** A value of an examination as people read it. */
export const textOf = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(textOf).filter(Boolean).join('; ');
  if (isRecord(value)) return Object.values(value).map(textOf).filter(Boolean).join(', ');
  return value === true ? 'Yes' : value === false ? 'No' : asText(value);
};

/** They are filled in by themselves as a case is opened. */
const EXAMINER = ['examinerInfo.examinerName', 'examinerInfo.examinerLicense'];

export type Entry = readonly [word: string, text: string];

/** What the doctor has entered since `base`, in words. */
export function entriesSince(base: AutopsyExamination, form: AutopsyExamination): Entry[] {
  const [known, own] = [leavesOf(base), leavesOf(form)];
  return changedPlaces(known, own)
    .filter(place => !EXAMINER.includes(place))
    .map(place => [
      wordOfPlace(place),
      isPhotoList(place) ? `${entriesIn(own[place]).length} attached` : textOf(own[place]) || 'emptied',
    ]);
}

/** The parts as the server gets them. What was emptied is sent as nothing: left out, the old value would stay. */
export function savedParts(form: AutopsyExamination, parts: readonly PartKey[]): Fields {
  const body: Fields = {};
  for (const part of parts) {
    if (part !== 'root') body[part] = form[part];
    else for (const name of ROOT_FIELDS) body[name] = form[name] ?? null;
  }
  return body;
}

/** What still keeps the examination from being submitted. */
export function listMissingForSubmit(form: AutopsyExamination): string[] {
  const needed: [value: unknown, text: string][] = [
    [form.examinerInfo.examinationDate, 'Examination date (step 1)'],
    [form.primaryCauseOfDeath, 'Primary cause of death (step 4)'],
    [form.mannerOfDeath, 'Manner of death (step 4)'],
    [form.findings.summary, 'Autopsy summary (step 4)'],
  ];
  return needed.filter(([value]) => !asText(value).trim()).map(([, text]) => text);
}

const PLACES = [
  ['External', 'externalExamination'],
  ['Internal', 'internalExamination'],
  ['Ancillary', 'ancillaryStudies'],
] as const;

/** "9 (External 2, Internal 7)"; empty without any. */
export function summarizeAutopsyPhotos(form: AutopsyExamination): string {
  const counts = PLACES.map(
    ([label, name]) => [label, collectPostmortemImages({ [name]: form[name] }).length] as const,
  );
  const total = counts.reduce((sum, [, count]) => sum + count, 0);
  const parts = counts.filter(([, count]) => count > 0).map(([label, count]) => `${label} ${count}`);
  return total > 0 ? `${total} (${parts.join(', ')})` : '';
}
