import { isEmptyValue, isRecord } from '#core/kit/answers';
import type { ClinicalFormDefinition, FormAnswers, FormField } from './formDefinition';
import {
  answerOf,
  type FormDefinitionLike,
  isComputedField,
  isDisplayField,
  isFieldVisible,
} from './formRules';
import { evaluateFormula, type FormulaOptions, type FormulaValue } from './formula';

export interface FormComputation {
  /** What calculated and score fields give, by code. */
  computed: Readonly<Record<string, FormulaValue>>;
  /** The words for the totals of score fields; null where there is none. */
  bands: Readonly<Record<string, string | null>>;
  /** The answers with what was worked out. */
  values: FormAnswers;
  /** The codes of the fields that are asked for, given all that. */
  shown: ReadonlySet<string>;
}

/** Fields in the order in which somebody meets them; those of unknown sections come last. */
function inDisplayOrder({ sections = [], fields = [] }: FormDefinitionLike): FormField[] {
  const places = new Map(sections.map(({ key }, place) => [key, place]));
  const placeOf = ({ section = '' }: FormField) => places.get(section) ?? sections.length;
  return [...fields].sort((a, b) => placeOf(a) - placeOf(b) || (a.order ?? 0) - (b.order ?? 0));
}

interface Walk {
  shown: ReadonlySet<string>;
  /** The answers to the questions that are shown. */
  seen: FormAnswers;
}

/** A rule sees only what was answered before its field, and only where that is shown itself. */
function walk(fields: readonly FormField[], answers: FormAnswers): Walk {
  const shown = new Set<string>();
  // Without a prototype every code is a plain name.
  const seen: Record<string, unknown> = Object.create(null);
  for (const field of fields) {
    if (!isFieldVisible(field, seen)) continue;
    shown.add(field.code);
    const answer = answerOf(answers, field.code);
    if (answer !== undefined && answer !== null) seen[field.code] = answer;
  }
  return { shown, seen };
}

const isBlank = (answer: unknown) =>
  isEmptyValue(answer) || (typeof answer === 'string' && answer.trim() === '');

/** No total before everything that is asked has an answer: a part of it would look like a low score. */
function scoreOf(field: FormField, inputs: ReadonlyMap<string, FormField>, { shown, seen }: Walk) {
  let total = 0;
  for (const code of field.scoreOf ?? []) {
    const question = inputs.get(code);
    if (!question || !shown.has(code)) continue;
    const answer = answerOf(seen, code);
    if (isBlank(answer)) return null;
    for (const chosen of Array.isArray(answer) ? answer : [answer]) {
      const weight = question.options?.find(({ value }) => value === chosen)?.weight;
      if (typeof weight === 'number') total += weight;
    }
  }
  return total;
}

function bandOf({ scoreBands = [] }: FormField, total: FormulaValue | undefined): string | null {
  if (typeof total !== 'number') return null;
  return scoreBands.find(({ min, max }) => min <= total && total <= max)?.label ?? null;
}

type ComputedForm = Partial<Pick<ClinicalFormDefinition, 'source' | 'sections' | 'fields'>>;

/**
 * Works out a form's calculated fields and scores, and which questions are asked. The two feed each other, so it goes
 * round until nothing changes any more, and stops in any case after one round more than there are such fields. The
 * page and the server both use this, or they would disagree about what somebody signed.
 */
export function computeForm(
  definition: ComputedForm | null | undefined,
  answers: FormAnswers,
  options: FormulaOptions = {},
): FormComputation {
  const fields = inDisplayOrder(definition ?? {});
  if (definition?.source !== 'custom') {
    // The server works built-in forms out, and their rules may look ahead.
    const shown = new Set(fields.filter(field => isFieldVisible(field, answers)).map(({ code }) => code));
    return { computed: {}, bands: {}, values: answers, shown };
  }
  const computedFields = fields.filter(isComputedField);
  if (computedFields.length === 0)
    return { computed: {}, bands: {}, values: answers, shown: walk(fields, answers).shown };

  const inputs = new Map(
    fields
      .filter(field => !isDisplayField(field) && !isComputedField(field))
      .map(field => [field.code, field]),
  );
  const codes = new Set(computedFields.map(({ code }) => code));
  const base = Object.fromEntries(Object.entries(answers).filter(([code]) => !codes.has(code)));
  const results = new Map<string, FormulaValue>();
  const overlaid = () => ({ ...base, ...Object.fromEntries(results) });

  const work = (field: FormField, last: Walk): FormulaValue => {
    if (!last.shown.has(field.code)) return null;
    if (field.asSaved) return (answerOf(answers, field.code) as FormulaValue | undefined) ?? null;
    if (field.type === 'score') return scoreOf(field, inputs, last);
    return field.formula ? evaluateFormula(field.formula, last.seen, options) : null;
  };

  let last = walk(fields, base);
  for (let pass = 0; pass <= computedFields.length; pass++) {
    let isSettled = true;
    for (const field of computedFields) {
      const value = work(field, last);
      if (results.has(field.code) && Object.is(results.get(field.code), value)) continue;
      // "Not worked out yet" and "no value" are the same to whoever reads it.
      if (results.has(field.code) || value !== null) isSettled = false;
      results.set(field.code, value);
    }
    if (isSettled) break;
    last = walk(fields, overlaid());
  }

  const scores = computedFields.filter(({ type }) => type === 'score');
  return {
    computed: Object.fromEntries(results),
    bands: Object.fromEntries(scores.map(field => [field.code, bandOf(field, results.get(field.code))])),
    values: { ...answers, ...Object.fromEntries(results) },
    shown: last.shown,
  };
}

export interface FormScore {
  code: string;
  label: string;
  total: number | null;
  band: string | null;
}

/** The totals of a form's scores with their bands. */
export function scoresOf(definition: ComputedForm, { computed, bands }: FormComputation): FormScore[] {
  return (definition.fields ?? [])
    .filter(({ type }) => type === 'score')
    .map(({ code, label }) => {
      const total = computed[code];
      return { code, label, total: typeof total === 'number' ? total : null, band: bands[code] ?? null };
    });
}

/** A form as it is open. What it asks, and so its total, may hang on the patient's age. */
export interface OpenForm {
  definition: ClinicalFormDefinition;
  patientBirthDate?: string | null;
}

interface ScoredEntry {
  scores?: readonly FormScore[];
  version?: number;
  data?: unknown;
}

/** What waits on this device has no total yet: it is worked out here, unless another version was filled. */
export function scoreOfEntry({ scores, data, version }: ScoredEntry, form?: OpenForm): FormScore | undefined {
  if (scores || !form || !isRecord(data)) return scores?.[0];
  const { definition, patientBirthDate } = form;
  if (version !== undefined && version !== definition.version) return undefined;
  return scoresOf(definition, computeForm(definition, data, { patientBirthDate }))[0];
}
