/*
 * Turns loosely typed answers about chronic care into records with known fields. The ways in are
 * ncdPatientOf, ncdCatalogueOf and ncdTrendsOf, which walk the lists of an answer and hand each
 * row to a reader made with recordReader or to a small helper. The types of conditions, reviews
 * and checks are derived from their readers, so a field added to a reader appears in its type as
 * well. Order is settled here too: reviews come out newest first, trend values oldest first.
 */
import type { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { newestFirst } from '#core/kit/words';
import { controlStatusOf } from './ncdWords';

/**
 * Drops entries without text, so that a blank answer and a missing one look the same to whoever
 * looks up a key.
 */
const texts = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(inside(value)).flatMap(([key, each]) => (asText(each) ? [[key, asText(each)]] : [])),
  );

export interface NcdControlBasis {
  kind: string;
  value: string;
  at: string;
  source: string;
}
const basisOf = (basis: Fields): NcdControlBasis => ({
  kind: asText(basis.kind),
  value: asText(basis.value),
  at: asText(basis.at),
  source: asText(basis.source),
});

/**
 * An undefined field means that no target is set: controlRules then gives no verdict, and
 * reviewRules treats the limit as infinite.
 */
export interface NcdTargets {
  systolic?: number;
  diastolic?: number;
  hba1c?: number;
  fastingGlucose?: number;
}
const targetsOf = (value: unknown): NcdTargets => {
  const found = inside(value);
  return {
    systolic: asNumber(found.systolic),
    diastolic: asNumber(found.diastolic),
    hba1c: asNumber(found.hba1c),
    fastingGlucose: asNumber(found.fastingGlucose),
  };
};

/**
 * A reader given as a function receives the whole row. controlStatusOf needs that, because it
 * looks at controlBasis besides the status.
 */
const conditionOf = recordReader('condition', {
  condition: text('condition'),
  status: code('status'),
  diagnosedOn: text('diagnosedOn'),
  controlStatus: controlStatusOf,
  // Stays undefined without a record: an object of blanks would make controlBasisText print a
  // basis that does not exist.
  controlBasis: ({ controlBasis }): NcdControlBasis | undefined =>
    isRecord(controlBasis) ? basisOf(controlBasis) : undefined,
  targets: ({ targets }) => targetsOf(targets),
  // The targets by which controlRules and reviewRules judge; the plain targets above are not
  // consulted there.
  effectiveTargets: ({ effectiveTargets }) => targetsOf(effectiveTargets),
  medications: text('medications'),
  nextReviewDue: text('nextReviewDue'),
});
export type NcdCondition = RecordBy<typeof conditionOf>;

/**
 * The order counts: problemsOf reports values out of range in this order. A name added here also
 * needs a range in RANGES and becomes a field of PastReview.
 */
export const REVIEW_NUMBERS = [
  ...(['systolicBP', 'diastolicBP', 'heartRate', 'weightKg', 'heightCm', 'fastingGlucose'] as const),
  ...(['randomGlucose', 'hba1c', 'peakFlow', 'waistCircumference', 'totalCholesterol'] as const),
] as const;
export type ReviewNumber = (typeof REVIEW_NUMBERS)[number];

/**
 * Gives each number a reader under its own name. Object.fromEntries forgets the exact keys, and
 * the cast brings them back for the type of PastReview.
 */
const measured = Object.fromEntries(REVIEW_NUMBERS.map(name => [name, number(name)])) as Record<
  ReviewNumber,
  ReturnType<typeof number>
>;

const reviewOf = recordReader('review', {
  ...measured,
  reviewedAt: text('reviewedAt', 'createdAt'),
  reviewedBy: text('reviewedByName', 'reviewedByEmail'),
  bmi: number('bmi'),
  smoking: code('smoking'),
  alcohol: code('alcohol'),
  physicalActivity: code('physicalActivity'),
  asthmaControl: code('asthmaControl'),
  adherence: code('adherence'),
  // Keyed by condition code; controlRules looks up its own condition here when that is judged by
  // hand.
  conditionControl: record => texts(record.conditionControl),
  complications: record => texts(record.complications),
  // Becomes a list of the items given. Nothing but a literal true counts: diet true, salt false
  // and exercise "yes" leave just diet.
  counselling: ({ counselling }) =>
    Object.entries(inside(counselling)).flatMap(([item, given]) => (given === true ? [item] : [])),
  notes: text('notes'),
  nextReviewDate: text('nextReviewDate'),
});
export type PastReview = RecordBy<typeof reviewOf>;

/** The register's medicines are the patient's prescriptions: each keeps its row for whoever stops it. */
export interface NcdMedicine {
  _id: string;
  /**
   * The untouched row of the answer, typed by what medicationOrderOf accepts, so a change of that
   * parameter shows up here at compile time.
   */
  row: Parameters<typeof medicationOrderOf>[0];
  medicationName: string;
  /**
   * Compared with the codes of the catalogue's drugClasses to find which target the medicine
   * serves.
   */
  drugClass: string;
  startedAt: string;
  lastPrescribedAt: string;
  /**
   * Empty while the medicine is still taken; treatmentSteps counts a class if one of its medicines
   * has no stop day.
   */
  stoppedAt: string;
  stopReason: string;
  /** Earlier orders of it that still run: it was refilled early. */
  alsoRunning: string[];
}
/**
 * Reads the fields but not the row itself, which ncdPatientOf adds.
 */
const medicineFields = recordReader('medicine', {
  medicationName: text('medicationName', 'name'),
  drugClass: code('drugClass'),
  startedAt: text('startedAt'),
  lastPrescribedAt: text('lastPrescribedAt'),
  stoppedAt: text('stoppedAt'),
  stopReason: text('stopReason'),
  alsoRunning: ({ alsoRunning }) => listOf<unknown>(alsoRunning).map(asText),
});

const checkOf = recordReader('check', {
  check: text('check'),
  result: code('result'),
  grade: text('grade'),
  value: number('value'),
  assessedAt: text('assessedAt'),
  referredTo: text('referredTo'),
  notes: text('notes'),
  serviceRequestId: text('serviceRequestId'),
  observationId: text('observationId'),
});

export interface BundleItem {
  check: string;
  /** current, due, ordered, never */
  state: string;
  grade: string;
  nextDueAt: string;
}

export interface NcdPatient {
  conditions: NcdCondition[];
  /** The newest first. */
  reviews: PastReview[];
  medications: NcdMedicine[];
  checks: RecordBy<typeof checkOf>[];
  /**
   * outstanding is undefined when the answer holds no number, which is not the same as 0
   * outstanding.
   */
  bundle: { items: BundleItem[]; complete: boolean; outstanding: number | undefined };
}

/**
 * Builds the patient's record from one answer. The checks come from the answer's complications,
 * not from a field of their own name. Reviews are sorted by comparing their days as text, which
 * needs one format with the year first; latestWith relies on this order when it takes the first
 * match. The bundle is complete on a literal true alone.
 */
export const ncdPatientOf = (answer: Fields): NcdPatient => ({
  conditions: listOf<Fields>(answer.conditions).map(conditionOf),
  reviews: listOf<Fields>(answer.reviews)
    .map(reviewOf)
    .sort((a, b) => b.reviewedAt.localeCompare(a.reviewedAt)),
  medications: listOf<Fields>(answer.medications).map(row => ({ ...medicineFields(row), row })),
  checks: newestFirst(listOf<Fields>(answer.complications).map(checkOf), ({ assessedAt }) => assessedAt),
  bundle: {
    items: listOf<Fields>(inside(answer.bundle).items).map(item => ({
      check: asText(item.check),
      state: asText(item.state),
      grade: asText(item.grade),
      nextDueAt: asText(item.nextDueAt),
    })),
    complete: inside(answer.bundle).complete === true,
    outstanding: asNumber(inside(answer.bundle).outstanding),
  },
});

export interface NcdCatalogue {
  /**
   * measured picks the judge in controlRules: bp, glycaemia and asthma have their own, and any
   * other word falls back to the assessment by hand.
   */
  conditions: { code: string; label: string; measured: string }[];
  /**
   * From a condition's code to the codes of its treatment targets. Two conditions may name the
   * same target, and treatmentSteps then draws it once.
   */
  conditionTargets: Readonly<Record<string, readonly string[]>>;
  drugClasses: { code: string; label: string; target: string }[];
  checks: {
    code: string;
    label: string;
    intervalMonths: number | undefined;
    analyte: string;
    unit: string;
    scale: string;
    grades: { code: string; label: string }[];
    referTo: string;
  }[];
  complicationChecks: string[];
  counsellingItems: string[];
}

/**
 * Blank codes are dropped, since they could match nothing.
 */
const codesOf = (value: unknown) => listOf<unknown>(value).map(asText).filter(Boolean);
/**
 * Picks the named fields as text and types the result by those names, so a misspelt name fails
 * where the record is put together.
 */
const wordsOf = <Name extends string>(row: Fields, ...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, asText(row[name])])) as Record<Name, string>;

export const ncdCatalogueOf = (answer: Fields): NcdCatalogue => ({
  conditions: listOf<Fields>(answer.conditions).map(row => wordsOf(row, 'code', 'label', 'measured')),
  conditionTargets: Object.fromEntries(
    Object.entries(inside(answer.conditionTargets)).map(([key, value]) => [key, codesOf(value)]),
  ),
  drugClasses: listOf<Fields>(answer.drugClasses).map(row => wordsOf(row, 'code', 'label', 'target')),
  checks: listOf<Fields>(answer.checks).map(row => ({
    ...wordsOf(row, 'code', 'label', 'analyte', 'unit', 'scale', 'referTo'),
    intervalMonths: asNumber(row.intervalMonths),
    grades: listOf<Fields>(row.grades).map(each => wordsOf(each, 'code', 'label')),
  })),
  complicationChecks: codesOf(answer.complicationChecks),
  counsellingItems: codesOf(answer.counsellingItems),
});

export interface DatedValue {
  at: string;
  source: string;
  value: number;
}

/**
 * The lists are sorted by day, oldest first. A pressure is kept as a pair, because its verdict may
 * need both numbers.
 */
export interface NcdTrends {
  bp: { at: string; source: string; systolic: number; diastolic: number }[];
  hba1c: DatedValue[];
  glucose: (DatedValue & { type: string; typeRecorded: boolean })[];
  weight: (DatedValue & { bmi: number | undefined })[];
  peakFlow: DatedValue[];
}

/** Readings oldest first; one without a value or a day can stand nowhere. */
function valuesOf<More>(value: unknown, more: (row: Fields) => More): (DatedValue & More)[] {
  // The test is for undefined, not for falsiness, so a measured 0 is kept while a row without a
  // number is dropped.
  const rows = listOf<Fields>(value).flatMap(row => {
    const [found, at] = [asNumber(row.value), asText(row.at)];
    return found === undefined || !at ? [] : [{ at, source: asText(row.source), value: found, ...more(row) }];
  });
  return rows.sort((a, b) => a.at.localeCompare(b.at));
}

/**
 * Pressures are read apart from valuesOf because they carry two numbers. A glucose row counts as
 * having its type recorded unless it says false.
 */
export const ncdTrendsOf = (answer: Fields): NcdTrends => ({
  bp: listOf<Fields>(answer.bp)
    .flatMap(row => {
      // Half a pressure is dropped: 150 without a diastolic value yields no reading.
      const [systolic, diastolic, at] = [asNumber(row.systolic), asNumber(row.diastolic), asText(row.at)];
      if (systolic === undefined || diastolic === undefined || !at) return [];
      return [{ at, source: asText(row.source), systolic, diastolic }];
    })
    .sort((a, b) => a.at.localeCompare(b.at)),
  hba1c: valuesOf(answer.hba1c, () => ({})),
  glucose: valuesOf(answer.glucose, row => ({
    type: asText(row.type),
    typeRecorded: row.typeRecorded !== false,
  })),
  weight: valuesOf(answer.weight, row => ({ bmi: asNumber(row.bmi) })),
  peakFlow: valuesOf(answer.peakFlow, () => ({})),
});
