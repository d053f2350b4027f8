import type { FormCondition, FormField, ShowRule } from './formDefinition';
import type { FormDraft } from './formPlaces';

// Texts in quotes and names of functions are no questions, whatever they are called.
const TOKENS = /"[^"]*"?|'[^']*'?|\d+\.?\d*|[A-Za-z_]\w*(?:\s*\()?/g;

const renamedInFormula = (formula: string, from: string, to: string): string =>
  formula.replace(TOKENS, token => (token === from ? to : token));

/** The conditions of a rule, however it is written. */
export function conditionsOf(rule: ShowRule | null | undefined): readonly FormCondition[] {
  if (!rule) return [];
  if (rule.all) return rule.all;
  if (rule.any) return rule.any;
  return rule.field === undefined ? [] : [rule as FormCondition];
}

/** The rule with these conditions: a single one stands alone, none is no rule. */
export function ruleOf(conditions: readonly FormCondition[], mode: 'all' | 'any'): ShowRule | undefined {
  if (conditions.length < 2) return conditions[0];
  return mode === 'any' ? { any: conditions } : { all: conditions };
}

function withConditions(rule: ShowRule, change: (condition: FormCondition) => FormCondition): ShowRule {
  if (rule.all) return { ...rule, all: rule.all.map(change) };
  if (rule.any) return { ...rule, any: rule.any.map(change) };
  return change(rule as FormCondition);
}

interface Change {
  condition: (condition: FormCondition) => FormCondition;
  formula: (formula: string) => string;
  code?: (code: string) => string;
}

/** Changes every place at which a form names its questions; fields that name none stay the same records. */
function changedReferences(draft: FormDraft, { condition, formula, code = each => each }: Change): FormDraft {
  const changedField = (field: FormField): FormField => {
    const { conditional, formula: text, scoreOf } = field;
    const next = {
      ...field,
      ...(conditional && { conditional: withConditions(conditional, condition) }),
      ...(text !== undefined && { formula: formula(text) }),
      ...(scoreOf && { scoreOf: scoreOf.map(code) }),
    };
    return JSON.stringify(next) === JSON.stringify(field) ? field : next;
  };
  const { requestTo } = draft;
  return {
    ...draft,
    fields: draft.fields.map(field =>
      field.conditional || field.formula || field.scoreOf ? changedField(field) : field,
    ),
    placements: draft.placements.map(place =>
      place.actions
        ? { ...place, actions: place.actions.map(rule => ({ ...rule, when: formula(rule.when) })) }
        : place,
    ),
    ...(requestTo?.reasonField && {
      requestTo: { ...requestTo, reasonField: code(requestTo.reasonField) },
    }),
  };
}

/** A question has got another code: rules, formulas, scores, follow-ups and the reason of requests follow. */
export const withRenamedCode = (draft: FormDraft, from: string, to: string): FormDraft =>
  changedReferences(draft, {
    condition: condition => (condition.field === from ? { ...condition, field: to } : condition),
    formula: text => renamedInFormula(text, from, to),
    code: code => (code === from ? to : code),
  });

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** A choice has got another value: what was compared with the old one would never hold again. */
export function withRenamedValue(draft: FormDraft, code: string, from: string, to: string): FormDraft {
  const value = escaped(from);
  const after = new RegExp(`(\\b${code}\\s*[=!]=\\s*)(["'])${value}\\2`, 'g');
  const before = new RegExp(`(["'])${value}\\1(\\s*[=!]=\\s*${code}\\b)`, 'g');
  const renamed = (known: unknown): unknown =>
    Array.isArray(known) ? known.map(renamed) : known === from ? to : known;
  return changedReferences(draft, {
    condition: condition =>
      condition.field === code ? { ...condition, value: renamed(condition.value) } : condition,
    formula: text =>
      text
        .replace(after, (_, start: string, quote: string) => `${start}${quote}${to}${quote}`)
        .replace(before, (_, quote: string, end: string) => `${quote}${to}${quote}${end}`),
  });
}

/** A question without its conditions and points on questions that are gone. */
export function dropRemovedReferences(field: FormField, removed: ReadonlySet<string>): FormField {
  const { conditional, scoreOf } = field;
  const conditions = conditionsOf(conditional);
  const kept = conditions.filter(condition => !removed.has(condition.field));
  const counted = scoreOf?.filter(code => !removed.has(code));
  const losesRule = kept.length < conditions.length;
  const losesScore = counted !== undefined && counted.length < scoreOf!.length;
  if (!losesRule && !losesScore) return field;
  const next: FormField = { ...field, ...(losesScore && { scoreOf: counted }) };
  if (!losesRule) return next;
  if (kept.length === 0) {
    const { conditional: _, ...without } = next;
    return without;
  }
  if (conditional?.all) return { ...next, conditional: { ...conditional, all: kept } };
  return { ...next, conditional: conditional?.any ? { ...conditional, any: kept } : kept[0] };
}
