import { GLUCOSE_FACTOR, isAtTarget, isGlucoseInMmol } from '#core/clinical/chronicCare';
import { judgeVital, type VitalContext, type VitalKind } from '#core/clinical/vitalLimits';
import { isBlank } from '#core/kit/answers';
import { addDays, addMonths, parseDay, today } from '#core/kit/dates';
import {
  type NcdCondition,
  type NcdTargets,
  type PastReview,
  REVIEW_NUMBERS,
  type ReviewNumber,
} from './ncdRecords';

const ANSWERS = ['smoking', 'alcohol', 'physicalActivity', 'asthmaControl', 'adherence'] as const;
type Answer = (typeof ANSWERS)[number];

/** A review while it is written; what is blank was not recorded. */
export type ReviewDraft = Partial<Record<ReviewNumber, number | null>> &
  Partial<Record<Answer, string | null>> & {
    conditionControl: Readonly<Record<string, string | null>>;
    complications: Readonly<Record<string, string | null>>;
    counselling: Readonly<Record<string, boolean>>;
    notes: string;
    nextReviewDate: string;
    /** Somebody has said when: what is measured later moves the day no more. */
    isDayChosen?: boolean;
    /** What an earlier review said, with its day, as long as nobody has asked again. */
    carried: Readonly<Partial<Record<Carried, string>>>;
    /** Glucose values below 40 mg/dL that somebody has said are meant. */
    lowGlucose: readonly ReviewNumber[];
    /** What a sugar meter showed in place of a number: "HI". */
    meterShows?: Readonly<Partial<Record<ReviewNumber, string>>>;
  };

const CARRIED = ['heightCm', 'smoking', 'alcohol', 'physicalActivity'] as const;
export type Carried = (typeof CARRIED)[number];

/** The newest review that recorded something. */
export const latestWith = <Name extends keyof PastReview>(reviews: readonly PastReview[], name: Name) =>
  reviews.find(review => !isBlank(review[name]));

/** Which of the numbers can be dangerous at once. */
export const REVIEW_VITALS: Partial<Record<ReviewNumber, VitalKind>> = {
  systolicBP: 'systolic',
  diastolicBP: 'diastolic',
  heartRate: 'heartRate',
  fastingGlucose: 'sugar',
  randomGlucose: 'sugar',
};

const isDangerous = (draft: ReviewDraft, context: VitalContext) =>
  Object.entries(REVIEW_VITALS).some(
    ([field, kind]) => judgeVital(kind, draft[field as ReviewNumber], context)?.level === 'critical',
  );

function isUncontrolled(draft: ReviewDraft, targets: NcdTargets): boolean {
  const { asthmaControl, conditionControl } = draft;
  const isAbove = (measured: keyof NcdTargets, value: number | null | undefined) =>
    !isAtTarget(measured, value ?? 0, targets[measured] ?? Infinity);
  return (
    isAbove('systolic', draft.systolicBP) ||
    isAbove('diastolic', draft.diastolicBP) ||
    // HbA1c tells of months, a fasting value of one morning.
    (isBlank(draft.hba1c)
      ? isAbove('fastingGlucose', draft.fastingGlucose)
      : isAbove('hba1c', draft.hba1c)) ||
    (!isBlank(asthmaControl) && asthmaControl !== 'well') ||
    Object.values(conditionControl).includes('uncontrolled')
  );
}

/** Under control every three months, else after one; whoever is in danger today is seen within a week. */
export function nextReviewDay(
  draft?: ReviewDraft,
  targets: NcdTargets = {},
  context: VitalContext = {},
  from = today(),
): string {
  if (draft && isDangerous(draft, context)) return addDays(from, 7);
  return addMonths(from, draft && isUncontrolled(draft, targets) ? 1 : 3);
}

/** Empty but for what seldom changes, which says from when it is. */
export function newReview(reviews: readonly PastReview[]): ReviewDraft {
  const known = CARRIED.flatMap(name => {
    const review = latestWith(reviews, name);
    return review ? [[name, review[name], review.reviewedAt] as const] : [];
  });
  return {
    ...Object.fromEntries(known.map(([name, value]) => [name, value])),
    conditionControl: {},
    complications: {},
    counselling: {},
    notes: '',
    nextReviewDate: nextReviewDay(),
    carried: Object.fromEntries(known.map(([name, , at]) => [name, at])),
    lowGlucose: [],
  };
}

/** Whether somebody has entered it today. */
const isEntered = (draft: ReviewDraft, name: ReviewNumber | Answer) =>
  !isBlank(draft[name]) && !(name in draft.carried);

const anyOf = (table: Readonly<Record<string, unknown>>) =>
  Object.values(table).some(value => !isBlank(value) && value !== false);

/** Which of the five steps hold something; height and the next day alone don't count. */
export function filledSteps(draft: ReviewDraft): boolean[] {
  const has = (...names: (ReviewNumber | Answer)[]) => names.some(name => isEntered(draft, name));
  return [
    has('systolicBP', 'diastolicBP', 'heartRate', 'weightKg'),
    has('fastingGlucose', 'randomGlucose', 'hba1c', 'peakFlow'),
    has('smoking', 'alcohol', 'physicalActivity', 'waistCircumference', 'totalCholesterol'),
    has('asthmaControl', 'adherence') || anyOf(draft.conditionControl),
    draft.notes.trim() !== '' || anyOf(draft.complications) || anyOf(draft.counselling),
  ];
}

export const holdsFinding = (draft: ReviewDraft): boolean =>
  filledSteps(draft).some(Boolean) || isEntered(draft, 'heightCm');

const RANGES: Readonly<Record<ReviewNumber, readonly [name: string, least: number, most: number]>> = {
  systolicBP: ['Systolic BP', 50, 300],
  diastolicBP: ['Diastolic BP', 20, 200],
  heartRate: ['Heart rate', 20, 250],
  weightKg: ['Weight', 1, 400],
  heightCm: ['Height', 30, 250],
  fastingGlucose: ['Fasting glucose', 10, 1000],
  randomGlucose: ['Random glucose', 10, 1500],
  hba1c: ['HbA1c', 3, 20],
  peakFlow: ['Peak flow', 30, 900],
  waistCircumference: ['Waist circumference', 30, 250],
  totalCholesterol: ['Total cholesterol', 1, 25],
};

export interface ReviewProblem {
  text: string;
  /** The field beside which it stands. */
  field: ReviewNumber;
  /** What was probably meant. */
  instead?: number;
}

export const GLUCOSE = ['fastingGlucose', 'randomGlucose'] as const;

/** What is wrong with a review, the pressure first. */
export function problemsOf(draft: ReviewDraft): ReviewProblem[] {
  const { systolicBP: systolic, diastolicBP: diastolic, lowGlucose } = draft;
  const [hasSystolic, hasDiastolic] = [!isBlank(systolic), !isBlank(diastolic)];
  const problems: ReviewProblem[] = [];
  if (hasSystolic !== hasDiastolic)
    problems.push({
      text: 'Record both the systolic and the diastolic blood pressure.',
      field: hasSystolic ? 'diastolicBP' : 'systolicBP',
    });
  if (hasSystolic && hasDiastolic && diastolic! >= systolic!)
    problems.push({ text: 'Diastolic blood pressure must be lower than systolic.', field: 'diastolicBP' });
  for (const field of REVIEW_NUMBERS) {
    const value = draft[field];
    const [name, least, most] = RANGES[field];
    // Asked back below; once it is meant, its range holds too.
    if (isBlank(value) || (isUnitAsked(draft, field) && !lowGlucose.includes(field))) continue;
    if (!Number.isFinite(value) || value! < least || value! > most)
      problems.push({ text: `${name} must be between ${least} and ${most}.`, field });
  }
  for (const field of GLUCOSE)
    if (isUnitAsked(draft, field) && !lowGlucose.includes(field)) {
      const value = draft[field]!;
      const instead = Math.round(value * GLUCOSE_FACTOR);
      problems.push({
        text: `${value} mg/dL is dangerously low. ${value} mmol/L is ${instead} mg/dL. Which one was measured?`,
        field,
        instead,
      });
    }
  return problems;
}

const isUnitAsked = (draft: ReviewDraft, field: ReviewNumber): boolean => {
  const value = draft[field];
  // "LO" is one in every unit.
  if (isBlank(value) || draft.meterShows?.[field]) return false;
  return GLUCOSE.some(each => each === field) && isGlucoseInMmol(value!);
};

const without = (table: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(Object.entries(table).filter(([, value]) => !isBlank(value) && value !== false));

/** The notes, after what the meters have shown: the number behind a word would look measured. */
function notesOf({ meterShows = {}, notes }: ReviewDraft): string {
  const shown = GLUCOSE.flatMap(field =>
    meterShows[field] ? `${RANGES[field][0]}: the meter showed ${meterShows[field]}` : [],
  );
  return [...shown, notes.trim()].filter(Boolean).join('. ');
}

/** What is sent: only what was entered today, so that an old answer keeps its own day. */
export function buildChronicCareReview(draft: ReviewDraft): Record<string, unknown> {
  const notes = notesOf(draft);
  const tables = {
    conditionControl: draft.conditionControl,
    complications: draft.complications,
    counselling: draft.counselling,
  };
  return {
    ...Object.fromEntries(
      [...REVIEW_NUMBERS, ...ANSWERS].flatMap(name => (isEntered(draft, name) ? [[name, draft[name]]] : [])),
    ),
    ...Object.fromEntries(
      Object.entries(tables).flatMap(([name, table]) => {
        const held = without(table);
        return Object.keys(held).length > 0 ? [[name, held]] : [];
      }),
    ),
    ...(notes && { notes }),
    ...(draft.nextReviewDate && { nextReviewDate: draft.nextReviewDate }),
  };
}

export interface ActiveConditions {
  isDiabetic: boolean;
  isRespiratory: boolean;
  isAsthmatic: boolean;
  /** Judged by hand, at each review. */
  assessed: string[];
}

export function activeConditions(
  conditions: readonly Pick<NcdCondition, 'condition' | 'status'>[],
  catalogue: readonly { code: string; measured: string }[],
): ActiveConditions {
  const active = conditions.filter(({ status }) => status === 'active').map(({ condition }) => condition);
  return {
    isDiabetic: active.some(each => each.startsWith('diabetes')),
    isRespiratory: active.some(each => each === 'asthma' || each === 'copd'),
    isAsthmatic: active.includes('asthma'),
    assessed: active.filter(each => catalogue.find(({ code }) => code === each)?.measured === 'assessed'),
  };
}

const JUDGED_BY = {
  systolic: 'bp',
  diastolic: 'bp',
  hba1c: 'glycaemia',
  fastingGlucose: 'glycaemia',
} as const;

/** Each value's target is that of the condition which it decides: others carry the default beside it. */
export const reviewTargets = (
  conditions: readonly Pick<NcdCondition, 'condition' | 'status' | 'effectiveTargets'>[],
  catalogue: readonly { code: string; measured: string }[],
): NcdTargets =>
  Object.fromEntries(
    Object.entries(JUDGED_BY).map(([name, kind]) => {
      const decided = conditions.find(
        ({ condition, status }) =>
          status === 'active' && catalogue.find(({ code }) => code === condition)?.measured === kind,
      );
      return [name, decided?.effectiveTargets[name as keyof NcdTargets]];
    }),
  );

/** Days by which a review is late; nothing while it is not. */
export const daysLate = (due: string, now = today()): number => {
  const [from, to] = [parseDay(due), parseDay(now)];
  return from && to ? Math.max(0, Math.round((to.getTime() - from.getTime()) / 86_400_000)) : 0;
};
