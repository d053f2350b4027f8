/*
 * Compares a draft of a form with the form that is live: questions by code, sections by key,
 * placements by `placementKey`. Values are compared as text with sorted members, so that the order
 * of keys makes no difference. `diffDraftFields` gives a quick status for each new or changed
 * question, `compareDrafts` the whole report, and `changedScales` the reasons why score totals no
 * longer compare. They share one cache of texts per field object, which holds only while fields
 * are replaced and not edited. The drafts themselves stay untouched.
 */
import type { FormField } from './formDefinition';
import type { FormDraft, FormPlacement } from './formPlaces';

/**
 * `order` and `binding` are not in this list, so a question that differs only there has the same
 * text as before. Moves are found by `movedCodes` instead, and only `compareDrafts` tells them.
 */
const COMPARED = [
  'label',
  'type',
  'section',
  'required',
  'sensitive',
  'helpText',
  'placeholder',
  'unit',
  'options',
  'validation',
  'conditional',
  'formula',
  'scoreOf',
  'scoreBands',
  'codeSystem',
  'prefill',
  'columns',
] as const satisfies readonly (keyof FormField)[];

/** The same text for what means the same, whatever the order of its members. */
export const written = (value: unknown): string =>
  JSON.stringify(value, (_, part: unknown) =>
    typeof part === 'object' && part !== null && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => a.localeCompare(b)))
      : part,
  ) ?? '';

function comparable(field: FormField, name: (typeof COMPARED)[number]): string {
  const value = field[name];
  // An absent flag and `false` mean the same; only a real `true` makes a difference.
  if (name === 'required' || name === 'sensitive') return String(value === true);
  // Null, an empty text and an empty list all count as nothing, and so does undefined, for which
  // `written` falls back to an empty text. An empty object does not: it is written as `{}` and
  // differs from an absent one.
  if (value === null || value === '' || (Array.isArray(value) && value.length === 0)) return '';
  if (name !== 'columns') return written(value);
  // Columns that differ only in `section`, `binding` or an absent against a false `required` are
  // equal. Their order does count, because `written` sorts the members of objects but leaves lists
  // as they stand.
  return written(
    field.columns?.map(({ section: _, binding, required, ...column }) => ({
      ...column,
      required: required === true,
    })),
  );
}

const changedIn = (before: FormField, now: FormField): string[] =>
  COMPARED.filter(name => comparable(before, name) !== comparable(now, name));

/** Fields are never changed in place: while one is typed in, the 299 others need not be written out again. */
const texts = new WeakMap<FormField, string>();
function textOf(field: FormField): string {
  const text = texts.get(field) ?? JSON.stringify(COMPARED.map(name => comparable(field, name)));
  texts.set(field, text);
  return text;
}

/** How the questions of a draft stand to those that are live. */
export function diffDraftFields(
  live: readonly FormField[],
  { fields }: Pick<FormDraft, 'fields'>,
): { status: Record<string, 'new' | 'changed'>; removed: FormField[] } {
  const before = new Map(live.map(field => [field.code, field]));
  const now = new Set(fields.map(({ code }) => code));
  const status = fields.flatMap((field): (readonly [string, 'new' | 'changed'])[] => {
    const former = before.get(field.code);
    if (!former) return [[field.code, 'new'] as const];
    return textOf(former) === textOf(field) ? [] : [[field.code, 'changed'] as const];
  });
  // Unchanged questions have no entry in `status`. A question that got another code shows twice:
  // as new under the new code, and as removed under the old one.
  return { status: Object.fromEntries(status), removed: live.filter(({ code }) => !now.has(code)) };
}

interface NamedField {
  code: string;
  label: string;
}

/** What publishing a draft would change. */
export interface FormDiff {
  identical: boolean;
  fields: {
    added: readonly NamedField[];
    removed: readonly NamedField[];
    changed: readonly (NamedField & { changes: readonly string[] })[];
  };
  sections: {
    added: readonly string[];
    removed: readonly string[];
    renamed: readonly { key: string; from: string; to: string }[];
  };
  /** Each place by `placementKey`. */
  placements: { added: readonly string[]; changed: readonly string[]; removed: readonly string[] };
  /**
   * There whenever anything in the request differs, so `to` can be the same department as before.
   * It is null when the draft has no request.
   */
  request?: { to?: string | null };
  restriction?: { from: string; to: string };
}

/** Point, whether it is limited to some departments, and tab. */
export const placementKey = ({ touchpoint, departmentIds, workspaceTab }: FormPlacement): string =>
  `${touchpoint}|${departmentIds?.length ? 'some' : ''}|${workspaceTab ?? ''}`;

const restrictionOf = ({ restrictedToDepartment, restrictedSharing }: FormDraft): string => {
  if (!restrictedToDepartment) return 'none';
  return restrictedSharing ? 'department_shared' : 'department';
};

/** The questions that were moved among those that stayed: the fewest that explain the new order. */
function movedCodes(live: readonly FormField[], now: readonly FormField[]): Set<string> {
  // Finds the longest run of questions that still follow each other as before; the rest were
  // moved. With a, b, c, d live and d, a, b, c now, the former places read 3, 0, 1, 2. The longest
  // rising run is 0, 1, 2, so only d was moved.
  const places = new Map(live.map(({ code }, place) => [code, place]));
  const common = now.filter(({ code }) => places.has(code));
  const longest: number[] = [];
  const former: number[] = [];
  for (const [place, { code }] of common.entries()) {
    longest[place] = 1;
    former[place] = -1;
    // `longest` is the length of the best run that ends at a place, `former` the place before it
    // in that run, or -1 at its start.
    for (let earlier = 0; earlier < place; earlier += 1)
      if (places.get(common[earlier]!.code)! < places.get(code)! && longest[earlier]! + 1 > longest[place]!) {
        longest[place] = longest[earlier]! + 1;
        former[place] = earlier;
      }
  }
  const moved = new Set(common.map(({ code }) => code));
  // Walks the best run backwards until -1. Without common questions the maximum is 0, `indexOf`
  // gives -1 and nothing is walked.
  for (let at = longest.indexOf(Math.max(0, ...longest)); at >= 0; at = former[at]!)
    moved.delete(common[at]!.code);
  return moved;
}

/**
 * Fields in a section that the form doesn't list drop out and can't count as moved. `filter` gives
 * a new list, so sorting leaves the draft as it is.
 */
const inReadingOrder = ({ sections, fields }: FormDraft) =>
  sections.flatMap(({ key }) =>
    fields.filter(({ section }) => section === key).sort((a, b) => (a.order ?? 0) - (b.order ?? 0)),
  );

function compareFields(live: FormDraft, draft: FormDraft): FormDiff['fields'] {
  const before = new Map(live.fields.map(field => [field.code, field]));
  const now = new Set(draft.fields.map(({ code }) => code));
  const moved = movedCodes(inReadingOrder(live), inReadingOrder(draft));
  const named = ({ code, label }: FormField): NamedField => ({ code, label });
  return {
    added: draft.fields.filter(({ code }) => !before.has(code)).map(named),
    removed: live.fields.filter(({ code }) => !now.has(code)).map(named),
    changed: draft.fields.flatMap(field => {
      const former = before.get(field.code);
      if (!former) return [];
      const found = changedIn(former, field);
      // A question that went to another section is told by `section` alone, or the same move would
      // be named twice.
      const changes = moved.has(field.code) && !found.includes('section') ? [...found, 'order'] : found;
      return changes.length > 0 ? [{ ...named(field), changes }] : [];
    }),
  };
}

function comparePlaces(live: FormDraft, draft: FormDraft): FormDiff['placements'] {
  // The id, the active state and the reason of a suspension say nothing about the design of the
  // form, so a difference there is no change.
  const settled = ({ placementId: _, isActive: __, suspendedReason: ___, ...place }: FormPlacement) =>
    written(place);
  const byKey = ({ placements }: FormDraft) => {
    const found = new Map<string, string[]>();
    for (const place of placements) {
      // Several placements can share a key, since it tells only whether there are departments and
      // not which. Their texts are collected in a list, so one more under the same key counts as a
      // change.
      const key = placementKey(place);
      found.set(key, [...(found.get(key) ?? []), settled(place)]);
    }
    return found;
  };
  const [before, now] = [byKey(live), byKey(draft)];
  return {
    added: [...now.keys()].filter(key => !before.has(key)),
    removed: [...before.keys()].filter(key => !now.has(key)),
    changed: [...now].flatMap(([key, places]) =>
      before.has(key) && written(before.get(key)) !== written(places) ? [key] : [],
    ),
  };
}

/** What a draft changes in the form that is live. */
export function compareDrafts(live: FormDraft, draft: FormDraft): FormDiff {
  const titles = new Map(live.sections.map(({ key, title }) => [key, title]));
  const keys = new Set(draft.sections.map(({ key }) => key));
  const isNewRequest = written(live.requestTo) !== written(draft.requestTo);
  const [from, to] = [restrictionOf(live), restrictionOf(draft)];
  const diff = {
    fields: compareFields(live, draft),
    sections: {
      added: draft.sections.filter(({ key }) => !titles.has(key)).map(({ key }) => key),
      removed: live.sections.filter(({ key }) => !keys.has(key)).map(({ key }) => key),
      renamed: draft.sections.flatMap(({ key, title }) => {
        const former = titles.get(key);
        return former === undefined || former === title ? [] : [{ key, from: former, to: title }];
      }),
    },
    placements: comparePlaces(live, draft),
    ...(isNewRequest && { request: { to: draft.requestTo?.departmentId ?? null } }),
    ...(from !== to && { restriction: { from, to } }),
  };
  const lists = [diff.fields, diff.sections, diff.placements].flatMap(
    part => Object.values(part) as readonly unknown[][],
  );
  // Blocks and sections are compared whole besides the lists: sections in another order leave
  // every list empty, and still the draft is not identical.
  const isSame =
    lists.every(list => list.length === 0) &&
    !isNewRequest &&
    from === to &&
    written(live.blocks ?? []) === written(draft.blocks ?? []) &&
    written(live.sections) === written(draft.sections);
  return { identical: isSame, ...diff };
}

/**
 * Sorted, so that moving choices makes no difference, and a choice without points equals one with
 * 0.
 */
const pointsOf = (field: FormField | undefined) =>
  written((field?.options ?? []).map(({ value, weight = 0 }) => [value, weight]).sort());

/**
 * The scores whose totals can't be compared with earlier ones any more, by the question that makes the difference.
 * A score itself stands there where it counts other questions than before.
 */
export function changedScales(
  live: readonly FormField[],
  { fields }: Pick<FormDraft, 'fields'>,
): Map<string, string[]> {
  const before = new Map(live.map(field => [field.code, field]));
  const now = new Map(fields.map(field => [field.code, field]));
  const found = new Map<string, string[]>();
  for (const score of fields) {
    const former = before.get(score.code);
    if (score.type !== 'score' || former?.type !== 'score') continue;
    const note = (code: string) => found.set(code, [...(found.get(code) ?? []), score.label]);
    if (written([...(former.scoreOf ?? [])].sort()) !== written([...(score.scoreOf ?? [])].sort()))
      note(score.code);
    // Only questions counted both before and now are looked at here; one that was added or dropped
    // is noted under the score itself.
    for (const code of score.scoreOf ?? [])
      if (former.scoreOf?.includes(code) && pointsOf(before.get(code)) !== pointsOf(now.get(code)))
        note(code);
  }
  return found;
}
