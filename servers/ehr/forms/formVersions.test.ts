import { expect, test } from 'vitest';
import { checkDraft, isError } from '#areas/forms/services/draftCheck';
import { draftToDefinition } from '#areas/forms/services/draftDefinition';
import { conditionsOf } from '#areas/forms/services/draftReferences';
import type { ClinicalFormDefinition, FieldOption, FormField } from '#areas/forms/services/formDefinition';
import {
  addField,
  addGridColumn,
  addOption,
  duplicateField,
  EMPTY_DRAFT,
  isChoiceField,
  keptValuesOf,
  moveField,
  removeField,
  removeGridColumn,
  removeOption,
  updateField,
  updateGridColumn,
  updateOption,
} from '#areas/forms/services/formDraft';
import type { FormDraft } from '#areas/forms/services/formPlaces';
import { diceOf } from '#core/offline/testing/dice';
import { publishedFieldsOf } from '#servers/shared/ownForms';

const WORDS = ['No', 'Not known', 'No pain', 'Pain', 'Pain at rest', 'Yes', 'Age', 'Option 3', 'Column 2'];
const TYPES = ['radio', 'radio', 'multiselect', 'text', 'number', 'grid', 'calculated'];

/** What somebody meant when they made it; it goes along with a question, a choice or a column unseen. */
type Meant<Part> = Part & { meant?: number };

/** Somebody who changes a form as the editor lets them, letter by letter, and publishes it again and again. */
function author(seed: number) {
  const dice = diceOf(seed);
  let draft: FormDraft = EMPTY_DRAFT;
  let made = 0;
  const versions: ClinicalFormDefinition[] = [];
  const published = () => publishedFieldsOf({ versions });

  const fieldOf = (code: string) => draft.fields.find(field => field.code === code)!;
  const change = (code: string, patch: Partial<FormField>) => {
    const codes = published().map(field => field.code);
    const changed = updateField(draft, code, patch, { lockedCodes: codes, retiredCodes: codes });
    draft = changed.draft;
    return changed.code;
  };
  const letters = (word: string) => Array.from(word, (_, at) => word.slice(0, at + 1));
  const mark = <Part extends object>(part: Part): Part => ({ meant: ++made, ...part });
  const markField = (code: string) => {
    draft = {
      ...draft,
      fields: draft.fields.map(field =>
        field.code === code
          ? {
              ...field,
              meant: ++made,
              ...(field.options && { options: field.options.map(mark) }),
              ...(field.columns && { columns: field.columns.map(mark) }),
            }
          : field,
      ),
    };
  };

  const editChoices = (code: string) => {
    const kept = keptValuesOf(published().find(field => field.code === code));
    const { options = [] } = fieldOf(code);
    const what = dice.below(4);
    const place = dice.below(options.length);
    if (what === 0 && options.length > 1) return change(code, removeOption(fieldOf(code), place));
    if (what === 1) change(code, { options: addOption(fieldOf(code), kept).options!.map(mark) });
    // Only what is new gets other words: an old choice that means something else is another choice.
    const last = fieldOf(code).options!.length - 1;
    if (kept.has(fieldOf(code).options![last]!.value)) return code;
    for (const label of letters(dice.pick(WORDS)))
      change(code, { options: updateOption(fieldOf(code), last, { label }, kept).options });
    return code;
  };
  const editColumns = (code: string) => {
    const former = published().find(field => field.code === code)?.columns ?? [];
    const retiredCodes = former.map(column => column.code);
    const { columns = [] } = fieldOf(code);
    if (dice.chance(0.4) && columns.length > 1)
      return change(code, { columns: removeGridColumn(fieldOf(code), dice.below(columns.length)).columns });
    change(code, { columns: addGridColumn(fieldOf(code), { retiredCodes }).columns!.map(mark) });
    for (const label of letters(dice.pick(WORDS)))
      change(code, {
        columns: updateGridColumn(fieldOf(code), columns.length, { label }, { retiredCodes }).columns,
      });
    return code;
  };

  const edit = () => {
    const retiredCodes = published().map(field => field.code);
    const field = draft.fields.length > 0 ? dice.pick(draft.fields) : undefined;
    const what = dice.below(10);
    if (!field || what < 2) {
      const added = addField(draft, dice.pick(TYPES), null, { retiredCodes });
      draft = added.draft;
      markField(added.code);
      let { code } = added;
      for (const label of letters(dice.pick(WORDS))) code = change(code, { label });
      return;
    }
    const { code } = field;
    if (what === 2) draft = removeField(draft, code);
    else if (what === 3) draft = moveField(draft, code, field.section!, dice.below(5));
    else if (what === 4) {
      const copy = duplicateField(draft, code, { retiredCodes });
      draft = copy.draft;
      markField(copy.code);
    } else if (what === 5) {
      const read = dice.pick(draft.fields);
      const value = read.options?.length ? dice.pick(read.options).value : 'x';
      change(code, { conditional: { field: read.code, operator: 'equals', value } });
    } else if (what === 6 && field.type === 'calculated')
      change(code, { formula: dice.pick(draft.fields).code });
    else if (isChoiceField(field)) editChoices(code);
    else if (field.type === 'grid') editColumns(code);
    else change(code, { label: dice.pick(WORDS) });
  };

  return {
    edit,
    publish: () => versions.push(draftToDefinition(draft, { version: versions.length + 1 })),
    draft: () => draft,
    versions,
    published,
  };
}

/** Names under which answers are stored, with everything that was ever meant by them. */
function meaningsOf(versions: readonly ClinicalFormDefinition[]): Map<string, Set<unknown>> {
  const found = new Map<string, Set<unknown>>();
  const note = (name: string, { meant }: Meant<object>) =>
    found.set(name, (found.get(name) ?? new Set()).add(meant));
  const walk = (fields: readonly FormField[], above = '') => {
    for (const field of fields) {
      const name = `${above}${field.code}`;
      note(name, field);
      for (const option of (field.options ?? []) as Meant<FieldOption>[])
        note(`${name}=${option.value}`, option);
      walk(field.columns ?? [], `${name}.`);
    }
  };
  for (const { fields } of versions) walk(fields);
  return found;
}

test('however a form is changed, what old answers are stored under never comes to mean something else', () => {
  for (let seed = 1; seed <= 60; seed += 1) {
    const somebody = author(seed);
    for (let step = 0; step < 60; step += 1) {
      somebody.edit();
      if (step % 12 === 11) somebody.publish();
    }
    const several = [...meaningsOf(somebody.versions)].filter(([, meant]) => meant.size > 1);
    expect(several, `seed ${seed}`).toEqual([]);

    // Whatever reads something that is gone is said before it goes live.
    const draft = somebody.draft();
    const found = checkDraft(draft, { publishedFields: somebody.published() }).filter(isError);
    const codes = new Set(draft.fields.map(({ code }) => code));
    expect(codes.size, `seed ${seed}`).toBe(draft.fields.length);
    for (const field of draft.fields)
      for (const { field: read, value } of conditionsOf(field.conditional)) {
        const question = draft.fields.find(({ code }) => code === read);
        const isThere =
          question && (!question.options || question.options.some(each => each.value === value));
        if (!isThere)
          expect(
            found.some(({ fieldCode }) => fieldCode === field.code),
            `seed ${seed}: ${field.code}`,
          ).toBe(true);
      }
  }
});
