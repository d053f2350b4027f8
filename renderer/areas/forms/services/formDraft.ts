/*
 * Edits a form draft as plain data: adding, changing, moving and removing sections, questions,
 * choices and table columns returns a new value and leaves what was passed in as it was. Adding,
 * copying and moving a question go through withFieldAt and removing goes through without; both end
 * in renumbered, so orders run from 1 within each section. Rules and scores point to questions by
 * code, so updateField also rewrites references when a code or a choice value changes. The helpers
 * for choices and columns see one question alone and return it, so their result still has to be
 * put into the draft. The readers at the end work out what a rule, formula or score can use.
 */
import { type Fields, isRecord } from '#core/kit/answers';
import { movedTo } from '#core/kit/words';
import { FIELD_TYPE_NAMES } from './builderWords';
import { codeFrom, codeProblem, followsLabel, freeCode, freeValue } from './draftCodes';
import { conditionsOf, dropRemovedReferences, withRenamedCode, withRenamedValue } from './draftReferences';
import type { FieldOption, FormField, FormSection } from './formDefinition';
import type { FormDraft, FormPlacement } from './formPlaces';
import { fieldsOfSection, isDisplayField } from './formRules';

export { dropRemovedReferences } from './draftReferences';

/**
 * Types that answer from a list of `options`; withFittingOptions gives these a list and takes it
 * from every other type.
 */
const CHOICE_TYPES = new Set(['select', 'radio', 'checkbox', 'multiselect']);
export const isChoiceField = ({ type }: Pick<FormField, 'type'>): boolean => CHOICE_TYPES.has(type);

export const EMPTY_DRAFT: FormDraft = { sections: [], fields: [], placements: [] };

/**
 * Anything but an array becomes an empty list, and entries that are not records drop out. The row
 * type is only asserted: the properties inside a record are not checked here.
 */
const listIn = <Row>(value: unknown): readonly Row[] =>
  Array.isArray(value) ? (value.filter(isRecord) as Row[]) : [];

/** A draft as the editor works on it, from whatever the server sent. */
export function normalizeDraft(raw: unknown): FormDraft {
  const draft: Fields = isRecord(raw) ? raw : {};
  const { requestTo } = draft;
  // Only a literal true counts. restrictedSharing survives only together with this flag, so a raw
  // draft with restrictedSharing alone comes out with neither.
  const isKept = draft.restrictedToDepartment === true;
  return {
    sections: listIn<FormSection>(draft.sections),
    fields: listIn<FormField>(draft.fields),
    placements: listIn<FormPlacement>(draft.placements),
    ...(Array.isArray(draft.blocks) && { blocks: draft.blocks as FormDraft['blocks'] }),
    ...(isKept && { restrictedToDepartment: true }),
    ...(isKept && draft.restrictedSharing === true && { restrictedSharing: true }),
    ...(isRecord(requestTo) &&
      Boolean(requestTo.departmentId) && { requestTo: requestTo as unknown as FormDraft['requestTo'] }),
  };
}

/** Codes that no new question may get: those of questions that earlier versions had. */
interface Retired {
  retiredCodes?: ReadonlySet<string> | readonly string[];
}
/** Codes of published questions, which never change. */
interface Locked extends Retired {
  lockedCodes?: ReadonlySet<string> | readonly string[];
}

/** Every code that is in use, but for that of one question. */
const takenCodes = ({ fields }: FormDraft, { retiredCodes = [] }: Retired, except?: string): Set<string> =>
  new Set([...fields.map(({ code }) => code).filter(code => code !== except), ...retiredCodes]);

/** The list as it is read, with orders that follow it. What keeps its place stays the same record. */
function renumbered(draft: FormDraft, fields: readonly FormField[]): FormDraft {
  // The count is kept per section, so mixed sections still number from 1 each: questions of
  // sections a, b, a get the orders 1, 1, 2. Questions without a section share one count.
  const counts = new Map<string, number>();
  return {
    ...draft,
    fields: fields.map(field => {
      const order = (counts.get(field.section ?? '') ?? 0) + 1;
      counts.set(field.section ?? '', order);
      return field.order === order ? field : { ...field, order };
    }),
  };
}

/** Section by section, each in its order. */
const inOrder = (fields: readonly FormField[]): FormField[] =>
  [...new Set(fields.map(({ section }) => section))].flatMap(key =>
    fields.filter(({ section }) => section === key).sort((a, b) => (a.order ?? 0) - (b.order ?? 0)),
  );

/**
 * Puts a question at a place in a section, whether it is new or already in the draft. A question
 * with the same code is taken out first, so `index` counts among the others: in A, B, C, moving A
 * to index 1 gives B, A, C. An index out of range is clamped, and without one the question goes
 * last.
 */
function withFieldAt(draft: FormDraft, field: FormField, section: string, index = Infinity): FormDraft {
  // Sorting comes before the insert because renumbered derives each order from the place in the
  // list; unsorted records would get their numbers from wherever they happen to lie.
  const others = inOrder(draft.fields.filter(({ code }) => code !== field.code));
  const among = others.filter(each => each.section === section);
  among.splice(Math.max(0, Math.min(index, among.length)), 0, field);
  // The touched section ends up last in the flat list. That doesn't change the order of sections,
  // which questionsInOrder takes from `sections`.
  return renumbered(draft, [...others.filter(each => each.section !== section), ...among]);
}

/** The values of choices that were ever published, with the words they stood for: old entries hold them. */
export type KeptValues = ReadonlyMap<string, string>;
const NOTHING_KEPT: KeptValues = new Map();
/**
 * A question that was never published gives an empty map, which holds no value back.
 */
export const keptValuesOf = (published: Pick<FormField, 'options'> | undefined): KeptValues =>
  new Map(published?.options?.map(({ value, label }) => [value, label]));

/** "Option 3", with a value that no other choice has. */
function newOption(options: readonly FieldOption[], kept: KeptValues = NOTHING_KEPT): FieldOption {
  // Codes made from the labels count as taken too, so a new choice stays clear of values that the
  // existing labels would lead to. Published values stay taken even when their choice is gone.
  const taken = new Set([...options.flatMap(({ value, label }) => [value, codeFrom(label)]), ...kept.keys()]);
  // Counting starts one past the length, not at the first gap: with option_1 and option_3 there
  // are two choices, 3 is tried first and is taken, so the new one is option_4.
  let number = options.length + 1;
  while (taken.has(`option_${number}`)) number += 1;
  return { value: `option_${number}`, label: `Option ${number}` };
}
const firstOptions = (): FieldOption[] => {
  // The second choice has to see the first one, else both would be option_1.
  const first = newOption([]);
  return [first, newOption([first])];
};

/** A question of another type keeps its choices only where it has any. */
function withFittingOptions(field: FormField): FormField {
  // A list with at least one choice stays as it is; a missing or empty one is replaced by two
  // starter choices.
  if (isChoiceField(field)) return field.options?.length ? field : { ...field, options: firstOptions() };
  const { options: _, ...without } = field;
  return field.options ? without : field;
}

export const TEXT_TYPES = new Set(['text', 'textarea']);
export const PREFILLED_TYPES = new Set(['text', 'textarea', 'number', 'date', 'datetime']);

/** A question that becomes another type loses what no box shows any more: its answers would still be measured by it. */
function settingsFor(
  type: string,
  { validation, prefill, unit, placeholder, ...kept }: FormField,
): FormField {
  // Validation survives only between the two text types, while the other settings depend on the
  // new type alone. Going from number to date keeps `prefill` and drops `validation`, `unit` and
  // `placeholder`.
  const isText = TEXT_TYPES.has(type);
  // `kept` still carries the old type; updateField lays its patch over this result and so sets the
  // new one.
  return {
    ...kept,
    ...(validation && isText && TEXT_TYPES.has(kept.type) && { validation }),
    ...(prefill && PREFILLED_TYPES.has(type) && { prefill }),
    ...(unit && type === 'number' && { unit }),
    ...(placeholder && (isText || type === 'number') && { placeholder }),
  };
}

/**
 * Only section keys are compared, so a section may have the same key as some question's code.
 */
const newKey = ({ sections }: FormDraft, title: string) =>
  freeCode(codeFrom(title), new Set(sections.map(({ key }) => key)));

/** Puts an empty section after the one that is named, else at the end. */
export function addSection(draft: FormDraft, after?: string): { draft: FormDraft; key: string } {
  const titles = new Set(draft.sections.map(({ title }) => title));
  let number = draft.sections.length + 1;
  while (titles.has(`Section ${number}`)) number += 1;
  const title = `Section ${number}`;
  const key = newKey(draft, title);
  const place = draft.sections.findIndex(section => section.key === after);
  const sections = [...draft.sections];
  // An `after` that names no section counts like a missing one.
  sections.splice(place < 0 ? sections.length : place + 1, 0, { key, title });
  return { draft: { ...draft, sections }, key };
}

/**
 * Adds a question to the named section, or to the last one when the key is missing or unknown. The
 * code is worked out here, so callers need the returned one to find the question again.
 */
export function addField(
  draft: FormDraft,
  type: string,
  sectionKey?: string | null,
  { atIndex, ...retired }: Retired & { atIndex?: number } = {},
): { draft: FormDraft; code: string } {
  const target = draft.sections.find(({ key }) => key === sectionKey) ?? draft.sections.at(-1);
  // A draft without sections gets its first one here. The second call finds that section by its
  // key, so this goes one level deep at most.
  if (!target) {
    const first = addSection(draft);
    return addField(first.draft, type, first.key, { atIndex, ...retired });
  }
  const label = FIELD_TYPE_NAMES[type]?.question ?? 'New question';
  // These two take their code from the type, so the wording of their label has no part in it.
  const isNamedByType = type === 'heading' || type === 'static_text';
  const code = freeCode(isNamedByType ? type : codeFrom(label), takenCodes(draft, retired));
  const section = target.key;
  // The order of 0 is never kept: withFieldAt places the question and renumbered gives it its real
  // order. A choice type gets its two starter choices here.
  const field = withFittingOptions({
    code,
    label,
    type,
    section,
    order: 0,
    ...(type === 'grid' && {
      columns: [{ code: 'item', label: 'Item', type: 'text', section, order: 1 }],
    }),
    ...(type === 'coded' && { codeSystem: 'icd10' }),
  });
  return { draft: withFieldAt(draft, field, section, atIndex), code };
}

/** Values that have changed in place, as when a choice was relabelled; what moved or went is none. */
function renamedValues(before: readonly FieldOption[] = [], after: readonly FieldOption[] = []) {
  // Choices are compared place by place, which means nothing once one was added or removed, so
  // lists of different length report no renames.
  if (before.length !== after.length) return [];
  // A value that still exists anywhere has only moved. From a, b to a, c the result is b to c;
  // from a, b to b, a it is empty.
  const present = new Set(after.map(({ value }) => value));
  return before.flatMap(({ value }, place) =>
    present.has(value) ? [] : [[value, after[place]!.value] as const],
  );
}

/**
 * Changes one question and hands back the code it has afterwards, which may differ from the one
 * passed in. An unknown code returns the draft as it is.
 */
export function updateField(
  draft: FormDraft,
  code: string,
  patch: Partial<FormField>,
  { lockedCodes = [], ...retired }: Locked = {},
): { draft: FormDraft; code: string } {
  const before = draft.fields.find(field => field.code === code);
  if (!before) return { draft, code };
  // The question's own code is left out, else keeping it would look like a clash with itself.
  const taken = takenCodes(draft, retired, code);
  const isLocked = new Set(lockedCodes).has(code);
  let next = code;
  // A code given in the patch goes before one made from the label, and if it is refused the old
  // code stays without a message. A new label changes the code only while the code still follows
  // the old label, so a code chosen by hand survives relabelling.
  if (!isLocked && patch.code !== undefined) {
    // Two questions under one code would share their rules and answers.
    if (!codeProblem(patch.code, { taken })) next = patch.code;
  } else if (!isLocked && patch.label !== undefined && followsLabel(code, before.label))
    next = freeCode(codeFrom(patch.label), taken);

  // A patch that repeats the present type is no change and costs no settings.
  const isOther = patch.type !== undefined && patch.type !== before.type;
  const kept = isOther ? settingsFor(patch.type!, before) : before;
  // `code` comes last so that a refused code in the patch can't get through. Leaving out undefined
  // entries lets a patch remove a setting: `{ unit: undefined }` takes the unit away.
  const merged = Object.fromEntries(
    Object.entries({ ...kept, ...patch, code: next }).filter(([, value]) => value !== undefined),
  ) as unknown as FormField;
  // Choices are refitted only when the patch names a type, so emptying the list with a patch of
  // `options` alone doesn't bring the starter choices back.
  const field = patch.type === undefined ? merged : withFittingOptions(merged);
  let changed: FormDraft = {
    ...draft,
    fields: draft.fields.map(each => (each === before ? field : each)),
  };
  // Values are renamed under the old code, which the rules still name at this point;
  // withRenamedCode has to come after, as it moves them to the new code.
  if (patch.options && isChoiceField(field))
    for (const [from, to] of renamedValues(before.options, field.options))
      changed = withRenamedValue(changed, code, from, to);
  return { draft: next === code ? changed : withRenamedCode(changed, code, next), code: next };
}

/**
 * Puts a copy right below the original. It is a deep copy, so choices, columns and rules are not
 * shared between the two. Nothing that refers to the original is extended to the copy: a score
 * that counts the one doesn't count the other.
 */
export function duplicateField(
  draft: FormDraft,
  code: string,
  retired: Retired = {},
): { draft: FormDraft; code: string } {
  const field = draft.fields.find(each => each.code === code);
  if (!field) return { draft, code };
  const section = field.section ?? '';
  const copy = {
    ...structuredClone(field),
    code: freeCode(codeFrom(`${code}_copy`), takenCodes(draft, retired)),
    label: `${field.label} (copy)`,
  };
  // The place is that of the original, as the copy is not in the draft yet: an original at index 2
  // puts the copy at 3.
  const place = fieldsOfSection(draft, section).indexOf(field);
  return { draft: withFieldAt(draft, copy, section, place + 1), code: copy.code };
}

/**
 * An unknown question or section leaves the draft as it is. `index` counts the places without the
 * question that moves, as in withFieldAt.
 */
export function moveField(draft: FormDraft, code: string, sectionKey: string, index: number): FormDraft {
  const field = draft.fields.find(each => each.code === code);
  if (!field || !draft.sections.some(({ key }) => key === sectionKey)) return draft;
  // Each column carries the section of its table, so the columns have to change along with it.
  const columns = field.columns?.map(column => ({ ...column, section: sectionKey }));
  const moved =
    field.section === sectionKey ? field : { ...field, section: sectionKey, ...(columns && { columns }) };
  return withFieldAt(draft, moved, sectionKey, index);
}

/**
 * Removes every question that the test picks. All their codes are gathered first, so the questions
 * that stay lose their references to the whole group in one pass, and then the gaps in the orders
 * are closed.
 */
function without(draft: FormDraft, isGone: (field: FormField) => boolean): FormDraft {
  const removed = new Set(draft.fields.filter(isGone).map(({ code }) => code));
  const kept = draft.fields
    .filter(({ code }) => !removed.has(code))
    .map(field => dropRemovedReferences(field, removed));
  const { requestTo } = draft;
  // The fallback only lets the destructuring work without a `requestTo`; it never reaches the
  // draft, because the spread below asks for `requestTo` again. When the question for the reason
  // goes, the request stays and loses only its `reasonField`.
  const { reasonField, ...request } = requestTo ?? { departmentId: '' };
  return {
    ...renumbered(draft, inOrder(kept)),
    ...(requestTo && reasonField && removed.has(reasonField) && { requestTo: request }),
  };
}

export const removeField = (draft: FormDraft, code: string): FormDraft =>
  without(draft, field => field.code === code);

/**
 * The patch must not change `key`: questions name their section by it, and they are not rewritten
 * here.
 */
export const updateSection = (draft: FormDraft, key: string, patch: Partial<FormSection>): FormDraft => ({
  ...draft,
  sections: draft.sections.map(section => {
    if (section.key !== key) return section;
    // An emptied note is left out altogether, not stored as empty text.
    const { note, ...next } = { ...section, ...patch };
    return note ? { ...next, note } : next;
  }),
});

/** With its questions. */
export const removeSection = (draft: FormDraft, sectionKey: string): FormDraft => ({
  ...without(draft, ({ section }) => section === sectionKey),
  sections: draft.sections.filter(({ key }) => key !== sectionKey),
});

/**
 * Only the list of sections changes. Questions name their section by key, so they follow without
 * new orders.
 */
export function moveSection(draft: FormDraft, from: string, to: string): FormDraft {
  const placeOf = (wanted: string) => draft.sections.findIndex(({ key }) => key === wanted);
  return { ...draft, sections: movedTo(draft.sections, placeOf(from), placeOf(to)) };
}

// --- choices ---

const withOptions = (field: FormField, options: readonly FieldOption[]): FormField => ({ ...field, options });

/** Why a choice can't be stored under a typed value, or an empty text. */
export function valueProblem(
  { options = [] }: FormField,
  position: number,
  value: string,
  kept: KeptValues = NOTHING_KEPT,
): string {
  if (!value) return 'A choice needs a stored value.';
  if (options.some((option, place) => place !== position && option.value === value))
    return 'Another choice has this value.';
  // Whoever took a choice away by mistake can have it back; any other would give old answers another meaning.
  const former = kept.get(value);
  // If "a" was published as "Yes", a choice labelled "Yes" may take "a" again, while one labelled
  // "No" gets the message.
  return former === undefined || former === options[position]?.label
    ? ''
    : `Old entries mean “${former}” by it.`;
}

/** A published choice keeps its value, and no other one gets it, also while its label is typed letter by letter. */
export function updateOption(
  field: FormField,
  position: number,
  patch: Partial<FieldOption>,
  kept: KeptValues = NOTHING_KEPT,
): FormField {
  const { options = [] } = field;
  const before = options[position];
  if (!before) return field;
  const next = { ...before, ...patch };
  // A patch with an undefined weight takes the points off the choice, so no empty `weight`
  // property stays behind.
  if (next.weight === undefined) delete next.weight;
  // Starter values such as option_3 count as following even when the label has long been
  // different; a value typed by hand stops following.
  const isFollowing = followsLabel(before.value, before.label) || /^option_\d+$/.test(before.value);
  // The order of these cases matters: a published value is fixed whatever the patch says, then a
  // typed value counts, and only then one made from the label.
  if (kept.has(before.value)) next.value = before.value;
  else if (patch.value !== undefined) {
    // Only the value falls back; a label or weight in the same patch still applies.
    if (valueProblem(field, position, patch.value, kept)) next.value = before.value;
  } else if (patch.label !== undefined && isFollowing) {
    const others = options.flatMap(({ value }, place) => (place === position ? [] : [value]));
    next.value = freeValue(codeFrom(patch.label), new Set([...others, ...kept.keys()]));
  }
  return withOptions(
    field,
    options.map((option, place) => (place === position ? next : option)),
  );
}

export const addOption = (field: FormField, kept?: KeptValues): FormField =>
  withOptions(field, [...(field.options ?? []), newOption(field.options ?? [], kept)]);
export const moveOption = (field: FormField, from: number, to: number): FormField =>
  withOptions(field, movedTo(field.options ?? [], from, to));
export const removeOption = (field: FormField, position: number): FormField =>
  withOptions(
    field,
    (field.options ?? []).filter((_, place) => place !== position),
  );

// --- columns of a table ---

const withColumns = (field: FormField, columns: readonly FormField[]): FormField => ({
  ...field,
  columns: columns.map((column, place) => ({ ...column, order: place + 1 })),
});

/**
 * Changes one column. With `locked` the column keeps its code whatever the patch holds. A code in
 * the patch is otherwise taken over without a comparison with the other columns, so that check
 * belongs before the call.
 */
export function updateGridColumn(
  field: FormField,
  position: number,
  patch: Partial<FormField>,
  { locked = false, retiredCodes = [] }: Retired & { locked?: boolean } = {},
): FormField {
  const { columns = [] } = field;
  const before = columns[position];
  if (!before) return field;
  // Column codes are compared only within their own table and with the retired ones, not with the
  // questions of the form.
  const others = new Set([
    ...columns.filter((_, place) => place !== position).map(({ code }) => code),
    ...retiredCodes,
  ]);
  const isFollowing =
    !locked &&
    patch.label !== undefined &&
    patch.code === undefined &&
    followsLabel(before.code, before.label);
  const merged: FormField = { ...before, ...patch };
  if (isFollowing) merged.code = freeCode(codeFrom(patch.label!), others);
  if (locked) merged.code = before.code;
  // Only true is stored, so switching it on and off again leaves the column as it was before.
  if (!merged.required) delete merged.required;
  const next = patch.type === undefined ? merged : withFittingOptions(merged);
  return withColumns(
    field,
    columns.map((column, place) => (place === position ? next : column)),
  );
}

/**
 * The label counts columns while the code must be free, so the two can differ: if only column_2 is
 * left, the label becomes "Column 2" and freeCode has to find another code.
 */
export function addGridColumn(field: FormField, { retiredCodes = [] }: Retired = {}): FormField {
  const { columns = [], section } = field;
  const number = columns.length + 1;
  const taken = new Set([...columns.map(each => each.code), ...retiredCodes]);
  const code = freeCode(`column_${number}`, taken);
  return withColumns(field, [...columns, { code, label: `Column ${number}`, type: 'text', section }]);
}
/**
 * Orders need no care here, as withColumns numbers the columns anew from their places.
 */
export const moveGridColumn = (field: FormField, from: number, to: number): FormField =>
  withColumns(field, movedTo(field.columns ?? [], from, to));
export const removeGridColumn = (field: FormField, position: number): FormField =>
  withColumns(
    field,
    (field.columns ?? []).filter((_, place) => place !== position),
  );

// --- what questions read of each other ---

/** All questions in the order in which somebody meets them. */
export const questionsInOrder = (draft: FormDraft): FormField[] =>
  draft.sections.flatMap(({ key }) => fieldsOfSection(draft, key));

/** A rule sees what was answered before its question. */
export function questionsForRule(draft: FormDraft, code: string): { above: FormField[]; all: FormField[] } {
  const inOrder = questionsInOrder(draft);
  const isReadable = (field: FormField) => !isDisplayField(field) && field.type !== 'grid';
  // An unknown code gives -1, which has to become 0 below: slice(0, -1) would return all but the
  // last question instead of none.
  const place = inOrder.findIndex(field => field.code === code);
  return {
    above: inOrder.slice(0, Math.max(place, 0)).filter(isReadable),
    all: inOrder.filter(field => field.code !== code && isReadable(field)),
  };
}

const FORMULA_TYPES = new Set(['number', 'date', 'datetime', 'calculated', 'score']);
/**
 * Questions further down are offered too, unlike `above` in questionsForRule; only the question
 * itself is left out.
 */
export const questionsForFormula = (draft: FormDraft, code: string): FormField[] =>
  questionsInOrder(draft).filter(field => field.code !== code && FORMULA_TYPES.has(field.type));

export const questionsForScore = (draft: FormDraft): FormField[] =>
  questionsInOrder(draft).filter(isChoiceField);

/** The scores in which a question's points count. */
export const scoresCounting = (draft: Pick<FormDraft, 'fields'>, code: string): FormField[] =>
  draft.fields.filter(field => field.type === 'score' && field.scoreOf?.includes(code));

/** Whose rule reads a question that is only asked further down: they would never be shown. */
export function rulesReadingAhead(draft: FormDraft): Map<string, FormField[]> {
  const inOrder = questionsInOrder(draft);
  const places = new Map(inOrder.map((field, place) => [field.code, place]));
  return new Map(
    inOrder.flatMap((field, place) => {
      // A condition on a code that is not in the draft is passed over. One on the question itself
      // counts as reading ahead, because its place is equal, not lower. If the first question
      // depends on the third, the map holds the first one's code with the third question.
      const later = conditionsOf(field.conditional).flatMap(condition => {
        const at = places.get(condition.field);
        return at !== undefined && at >= place ? [inOrder[at]!] : [];
      });
      return later.length > 0 ? [[field.code, later] as const] : [];
    }),
  );
}

/** The lowest and the highest total of a score. */
export function scoreRange(
  { fields }: Pick<FormDraft, 'fields'>,
  { scoreOf = [] }: Pick<FormField, 'scoreOf'>,
): { min: number; max: number } {
  const range = { min: 0, max: 0 };
  for (const code of scoreOf) {
    const question = fields.find(field => field.code === code);
    // A choice without points counts as 0, so it can still be the lowest or the highest one.
    const weights = (question?.options ?? []).map(({ weight }) => (typeof weight === 'number' ? weight : 0));
    if (weights.length === 0) continue;
    const isMany = question!.type === 'multiselect' || question!.type === 'checkbox';
    // Where several choices can be ticked, the lowest total takes just the negative points and the
    // highest just the positive ones; elsewhere exactly one choice counts. Points of 1, 2 and 3
    // add 0 to 6 for a multiselect, but 1 to 3 for a radio question.
    const sum = (isCounted: (weight: number) => boolean) =>
      weights.filter(isCounted).reduce((total, weight) => total + weight, 0);
    range.min += isMany ? sum(weight => weight < 0) : Math.min(...weights);
    range.max += isMany ? sum(weight => weight > 0) : Math.max(...weights);
  }
  return range;
}
