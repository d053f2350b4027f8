/*
 * Describes who belongs in a study cohort: lists of typed criteria to include and exclude people
 * by. `newCriterion` starts a criterion from the defaults in `FIRST`, `definitionProblems` tells
 * what is still missing, and `normaliseDefinition` tidies the whole and gives each criterion its
 * label. `readDefinition` goes the other way and fills the gaps of stored data with empty values.
 * For comparison, both sides are normalised and reduced by `essence`; `isSameDefinition` then
 * still heeds IDs and order, while `questionOf` ignores both.
 */
import { type Fields, isRecord } from '#core/kit/answers';

export interface DiagnosisCode {
  system: string;
  code: string;
  includeChildren: boolean;
}

interface Measured {
  /**
   * A key of `OPERATORS`; one that is not listed there shows as it stands in the label.
   */
  operator: string;
  /**
   * Null while the field is still empty; `problemOf` then holds the definition back.
   */
  value: number | null;
  /** The upper value of "between". */
  value2?: number | null;
  /**
   * Null means no time limit; a 0 is turned into null before sending.
   */
  withinMonths: number | null;
}

interface Common {
  id: string;
  /** The summary, as it was when the definition was sent. */
  label?: string;
}

/** What each kind of criterion asks. */
interface Kinds {
  /**
   * Null leaves that end open, but one of the two has to be set.
   */
  age: { min: number | null; max: number | null };
  sex: { values: string[] };
  diagnosis: { codes: DiagnosisCode[]; activeOnly: boolean; withinMonths: number | null };
  lab: Measured & { code: string; display: string; unit: string };
  /**
   * A name or a code is enough; the label joins both lists with "or".
   */
  medication: { terms: string[]; codes: string[]; activeOnly: boolean; withinMonths: number | null };
  /**
   * One of the `value` entries in `VITAL_SIGNS`, from which the label takes its name and unit.
   */
  vital: Measured & { field: string };
  pregnancy: { withinMonths: number | null };
  programme: { programCodes: string[]; activeOnly: boolean };
  encounter: { department?: string; withinMonths: number | null };
  other_trial: { interventionalOnly: boolean };
  /**
   * A question for a person to answer. It cannot be checked against the record, so it does not
   * count as the one inclusion a definition needs.
   */
  manual: { question: string };
}

export type CriterionType = keyof Kinds;
export type CriterionOf<Type extends CriterionType> = Common & { type: Type } & Kinds[Type];
/**
 * A union with one member for each kind, so that a switch on `type` knows which fields are there.
 * A kind added to `Kinds` also has to get an entry in `CRITERION_TYPES` and `FIRST`, or the code
 * does not compile.
 */
export type Criterion = { [Type in CriterionType]: CriterionOf<Type> }[CriterionType];

export interface CohortDefinition {
  /**
   * Applies to the inclusions alone.
   */
  inclusionLogic: 'all' | 'any';
  inclusion: Criterion[];
  /** Whoever meets any one of them is left out. */
  exclusion: Criterion[];
}

/**
 * One shared object, also handed out by `readDefinition`: copy it to change it, as an edit in
 * place would show up for everybody who holds it.
 */
export const EMPTY_DEFINITION: CohortDefinition = { inclusionLogic: 'all', inclusion: [], exclusion: [] };

/** The kinds of criteria in the order of the menu. */
export const CRITERION_TYPES: Readonly<Record<CriterionType, string>> = {
  age: 'Age',
  sex: 'Sex',
  diagnosis: 'Diagnosis',
  lab: 'Laboratory result',
  medication: 'Medicine',
  vital: 'Vital sign',
  pregnancy: 'Pregnancy',
  programme: 'Programme',
  encounter: 'Visit',
  other_trial: 'Other trial',
  manual: 'Question at screening',
};

export const OPERATORS: Readonly<Record<string, string>> = {
  gt: 'greater than',
  ge: 'at least',
  lt: 'less than',
  le: 'at most',
  between: 'between',
};

/** Usual tests by their LOINC codes, each with the unit in which it is compared. */
export const LAB_TESTS = [
  { code: '4548-4', display: 'HbA1c', unit: '%' },
  { code: '718-7', display: 'Haemoglobin', unit: 'g/dL' },
  { code: '14682-9', display: 'Creatinine', unit: 'µmol/L' },
  { code: '14749-6', display: 'Glucose', unit: 'mmol/L' },
  { code: '2823-3', display: 'Potassium', unit: 'mmol/L' },
  { code: '14647-2', display: 'Total cholesterol', unit: 'mmol/L' },
  { code: '32294-1', display: 'Albumin to creatinine ratio', unit: 'mg/mmol' },
  { code: '1988-5', display: 'C-reactive protein', unit: 'mg/L' },
] as const;

export const VITAL_SIGNS = [
  { value: 'systolicBP', label: 'Systolic blood pressure', unit: 'mmHg' },
  { value: 'diastolicBP', label: 'Diastolic blood pressure', unit: 'mmHg' },
  { value: 'heartRate', label: 'Heart rate', unit: 'bpm' },
  { value: 'temperature', label: 'Temperature', unit: '°C' },
  { value: 'oxygenSaturation', label: 'Oxygen saturation', unit: '%' },
  { value: 'respiratoryRate', label: 'Respiratory rate', unit: 'breaths/min' },
  { value: 'weight', label: 'Weight', unit: 'kg' },
  { value: 'height', label: 'Height', unit: 'cm' },
] as const;

/**
 * Undefined for a field that is not in the list; callers then do without its name and unit.
 */
export const vitalSign = (field: string) => VITAL_SIGNS.find(({ value }) => value === field);

/**
 * Functions rather than plain values, so that two criteria never share an array. That also lets
 * `diagnosis` use `newCode`, which is defined further down but called only later.
 */
const FIRST: { [Type in CriterionType]: () => Kinds[Type] } = {
  age: () => ({ min: 18, max: null }),
  sex: () => ({ values: ['female'] }),
  diagnosis: () => ({ codes: [newCode()], activeOnly: false, withinMonths: null }),
  // The first test in `LAB_TESTS` is the default, so reordering that list changes it while 7 and 6
  // months stay. As it stands this reads "HbA1c greater than 7 % in the last 6 months".
  lab: () => ({ ...LAB_TESTS[0], operator: 'gt', value: 7, value2: null, withinMonths: 6 }),
  medication: () => ({ terms: [], codes: [], activeOnly: true, withinMonths: null }),
  vital: () => ({ field: 'systolicBP', operator: 'ge', value: 140, value2: null, withinMonths: 3 }),
  pregnancy: () => ({ withinMonths: 12 }),
  programme: () => ({ programCodes: [], activeOnly: true }),
  encounter: () => ({ department: '', withinMonths: 12 }),
  other_trial: () => ({ interventionalOnly: true }),
  manual: () => ({ question: '' }),
};

export const newCode = (): DiagnosisCode => ({ system: 'icd10', code: '', includeChildren: true });

/**
 * Tells apart criteria that are made within the same millisecond.
 */
let counter = 0;

export function newCriterion<Type extends CriterionType>(type: Type): CriterionOf<Type> {
  counter += 1;
  const id = `${type}_${Date.now().toString(36)}${counter.toString(36)}`;
  // The optional call copes with a kind that is not in the table at run time: the criterion then
  // has just its ID and type.
  return { id, type, ...FIRST[type]?.() } as unknown as CriterionOf<Type>;
}

/**
 * Null, undefined and 0 all mean no limit and add nothing to the label.
 */
const inTime = (months: number | null | undefined) => (months ? ` in the last ${months} months` : '');

/** "at least 140 mmHg", "between 5 and 7 %". */
function comparison({ operator, value, value2 }: Measured, unit = ''): string {
  // `value2` may be left over from an earlier "between", so it is read for that operator alone. A
  // value not given yet shows as "…".
  const upper = operator === 'between' ? ` and ${value2 ?? '…'}` : '';
  return `${OPERATORS[operator] ?? operator} ${value ?? '…'}${upper}${unit && ` ${unit}`}`;
}

/**
 * "icd10" becomes "ICD 10"; a system without "ICD" in it is just put in capitals.
 */
const systemName = (system: string) => system.toUpperCase().replace('ICD', 'ICD ');

/** The criterion in one line, for whoever reads the definition. */
export function criterionLabel(criterion: Criterion): string {
  switch (criterion.type) {
    case 'age': {
      const { min, max } = criterion;
      // 30 and 70 give "Age 30 to 70". The check is against null because 0 is a valid age.
      if (min !== null && max !== null) return `Age ${min} to ${max}`;
      return min === null ? `Age ${max ?? ''} or under` : `Age ${min} or over`;
    }
    case 'sex':
      return `Sex: ${criterion.values.join(' or ')}`;
    case 'diagnosis': {
      // Blank codes are rows still being filled in, and are passed over; if no code is left, the
      // label asks for one.
      const codes = criterion.codes
        .filter(({ code }) => code !== '')
        .map(
          each => `${systemName(each.system)} ${each.code}${each.includeChildren ? ' (all subcodes)' : ''}`,
        );
      const active = criterion.activeOnly ? ', active' : '';
      return `Diagnosis ${codes.join(', ') || '(add a code)'}${active}${inTime(criterion.withinMonths)}`;
    }
    case 'lab': {
      // Falls back from the name to the code, as a stored criterion may have no `display`.
      const name = criterion.display || criterion.code || '(choose a test)';
      return `${name} ${comparison(criterion, criterion.unit)}${inTime(criterion.withinMonths)}`;
    }
    case 'medication': {
      const named = [...criterion.terms, ...criterion.codes].join(' or ') || '(add a medicine)';
      const how = criterion.activeOnly ? 'Currently prescribed' : 'Prescribed';
      return `${how} ${named}${inTime(criterion.withinMonths)}`;
    }
    case 'vital': {
      // An unknown field shows under its own name and without a unit.
      const sign = vitalSign(criterion.field);
      const compared = comparison(criterion, sign?.unit);
      return `${sign?.label ?? criterion.field} ${compared}${inTime(criterion.withinMonths)}`;
    }
    case 'pregnancy':
      return `Pregnancy recorded${inTime(criterion.withinMonths)}`;
    case 'programme': {
      const codes = criterion.programCodes.join(', ') || '(add a programme code)';
      return `Enrolled in ${codes}${criterion.activeOnly ? ', still active' : ''}`;
    }
    case 'encounter': {
      const where = criterion.department ? ` to ${criterion.department}` : '';
      return `Visit${where}${inTime(criterion.withinMonths)}`;
    }
    case 'other_trial':
      // Only an explicit false drops the word; null, as `readDefinition` fills in for a missing
      // field, still reads as interventional.
      return `Enrolled in another ${criterion.interventionalOnly === false ? '' : 'interventional '}trial`;
    case 'manual':
      return criterion.question || '(write the question to confirm)';
    default:
      // Reached by stored criteria of a kind that `Kinds` does not know; the type's own name is
      // all there is to show.
      return (criterion as Common & { type: string }).type;
  }
}

function cleaned(criterion: Criterion): Criterion {
  // A shallow copy, so the caller's criterion stays as it was. The steps below may replace or
  // delete its fields, but must not edit its arrays in place.
  const clean = { ...criterion } as Criterion & Fields;
  if (clean.type === 'diagnosis') {
    // Trimmed before filtering, so that a code of mere spaces goes too: "e11 " and " " leave just
    // "E11".
    clean.codes = clean.codes
      .map(each => ({ ...each, code: each.code.trim().toUpperCase() }))
      .filter(({ code }) => code !== '');
  }
  if (clean.type === 'age') {
    // Undefined, NaN and text all become null, an open end. `Number.isFinite` converts nothing, so
    // even the text "18" is dropped.
    for (const bound of ['min', 'max'] as const) if (!Number.isFinite(clean[bound])) clean[bound] = null;
  }
  // Text such as "6" becomes 6, while 0 and whatever is not a number become null. Kinds without
  // this field do not gain it.
  if ('withinMonths' in clean) clean.withinMonths = Number(clean.withinMonths) || null;
  if (clean.type === 'encounter' && !clean.department?.trim()) delete clean.department;
  // With "greater than 7", an upper value of 9 would otherwise be sent along without a meaning and
  // make equal criteria look different.
  if ((clean.type === 'lab' || clean.type === 'vital') && clean.operator !== 'between') delete clean.value2;
  // Last, as the label has to describe the tidied values; it replaces one that came with the
  // criterion.
  return { ...clean, label: criterionLabel(clean) };
}

/** The definition as servers get it: no empty codes, and each criterion with its summary. */
export const normaliseDefinition = (definition: CohortDefinition): CohortDefinition => ({
  inclusionLogic: definition.inclusionLogic || 'all',
  inclusion: definition.inclusion.map(cleaned),
  exclusion: definition.exclusion.map(cleaned),
});

/**
 * 0 is a value like any other and does not count as missing.
 */
const isMissing = (value: unknown) => value === null || value === undefined || value === '';

/** Nobody is between 80 and 18: an exclusion would keep nobody out, without a word. */
const upsideDown = (lower: number | null, upper: number | null | undefined, label: string) =>
  !isMissing(lower) && !isMissing(upper) && Number(lower) > Number(upper)
    ? `${label}: the upper value is below the lower one.`
    : undefined;

/**
 * Gives the first problem of a criterion only, so a check that relies on an earlier one comes
 * after it. It gets the definition as typed, not normalised, and therefore trims for itself.
 */
function problemOf(criterion: Criterion): string | undefined {
  const label = criterionLabel(criterion);
  switch (criterion.type) {
    case 'sex':
      return criterion.values.length === 0 ? 'A sex criterion needs at least one choice.' : undefined;
    case 'diagnosis':
      // One filled code is enough, since `cleaned` removes the blank ones.
      return criterion.codes.some(({ code }) => code.trim()) ? undefined : `${label}: add a diagnosis code.`;
    case 'medication':
      return criterion.terms.length + criterion.codes.length === 0
        ? 'A medication criterion needs a medicine name or code.'
        : undefined;
    case 'programme':
      return criterion.programCodes.length === 0
        ? 'A programme criterion needs a programme code.'
        : undefined;
    case 'manual':
      return criterion.question.trim() ? undefined : 'Write the question to confirm at screening.';
    case 'lab':
    case 'vital':
      // Only a laboratory result needs a test chosen; from here on both kinds are checked alike.
      if (criterion.type === 'lab' && !criterion.code.trim()) return `${label}: choose a test.`;
      if (isMissing(criterion.value)) return `${label}: give the value.`;
      // Other operators have no upper value, so a leftover one is not checked.
      if (criterion.operator !== 'between') return undefined;
      if (isMissing(criterion.value2)) return `${label}: give the upper value.`;
      return upsideDown(criterion.value, criterion.value2, label);
    // With one end open there is nothing to compare, and `upsideDown` finds no problem. From 80 to
    // 18 it does.
    case 'age':
      return criterion.min === null && criterion.max === null
        ? 'An age criterion needs a minimum or maximum.'
        : upsideDown(criterion.min, criterion.max, label);
    // `pregnancy`, `encounter` and `other_trial` work with their defaults and have nothing that
    // must be filled in.
    default:
      return undefined;
  }
}

/** What keeps a definition from being counted or saved, in the order of its criteria. */
export function definitionProblems({ inclusion, exclusion }: CohortDefinition): string[] {
  // Questions alone would leave nothing to search the record for, and exclusions alone nobody to
  // exclude from.
  const canBeChecked = inclusion.some(({ type }) => type !== 'manual');
  return [
    ...(canBeChecked ? [] : ['Add at least one inclusion criterion that can be checked against the record.']),
    ...[...inclusion, ...exclusion].flatMap(each => problemOf(each) ?? []),
  ];
}

/**
 * Anything but an array reads as no criteria, and entries that are not records are skipped.
 */
const criteriaIn = (value: unknown): Criterion[] =>
  (Array.isArray(value) ? value : []).filter(isRecord).map(each => {
    // A criterion that another client wrote may leave out what is usual.
    const usual = FIRST[each.type as CriterionType]?.() ?? {};
    // Takes the field names from the defaults but not their values: a laboratory criterion stored
    // without a time limit must not suddenly get one of 6 months. Lists become empty ones,
    // everything else null, so that code which maps or counts them does not fail.
    const empty = Object.fromEntries(
      Object.entries(usual).map(([name, first]) => [name, Array.isArray(first) ? [] : null]),
    );
    // What was stored comes last and wins over the empty values.
    return { ...empty, ...each } as unknown as Criterion;
  });

/** A stored definition; one without anything reads as the empty one. */
export function readDefinition(value: unknown): CohortDefinition {
  if (!isRecord(value)) return EMPTY_DEFINITION;
  return {
    inclusionLogic: value.inclusionLogic === 'any' ? 'any' : 'all',
    inclusion: criteriaIn(value.inclusion),
    exclusion: criteriaIn(value.exclusion),
  };
}

/** In one order, without what only describes: two clients write the same definition in their own ways. */
function essence(value: unknown): unknown {
  // Items keep their order here; `questionOf` does the sorting of criteria itself.
  if (Array.isArray(value)) return value.map(essence);
  if (!isRecord(value)) return value;
  // Null, undefined, an empty string and false count the same as a field left out, whereas 0 and
  // empty lists are kept. An age from 18 with `max` null thus equals one that has no `max`.
  const held = Object.entries(value).filter(
    ([name, each]) =>
      name !== 'label' && each !== null && each !== undefined && each !== '' && each !== false,
  );
  // Fields are sorted by name because the results are compared as JSON text, where their order
  // would matter.
  return Object.fromEntries(
    held.sort(([a], [b]) => a.localeCompare(b)).map(([name, each]) => [name, essence(each)]),
  );
}

/** What a definition asks, however its criteria are ordered or repeated. */
export function questionOf(definition: CohortDefinition): string {
  // Normalised first, so that "e11 " and "E11" ask the same.
  const { inclusionLogic, inclusion, exclusion } = normaliseDefinition(definition);
  // The ID is dropped, as it differs between two criteria that ask the same. Each becomes a text
  // that can be sorted, and the Set keeps one of each: two criteria "Age 18 or over" count once.
  const asked = (criteria: readonly Criterion[]) => [
    ...new Set(criteria.map(({ id: _, ...each }) => JSON.stringify(essence(each))).sort()),
  ];
  // The lists stay apart, since the same criterion means the opposite as an exclusion.
  return JSON.stringify([inclusionLogic, asked(inclusion), asked(exclusion)]);
}

/** Whether two definitions find the same people. */
export const isSameDefinition = (a: CohortDefinition, b: CohortDefinition): boolean =>
  JSON.stringify(essence(normaliseDefinition(a))) === JSON.stringify(essence(normaliseDefinition(b)));
