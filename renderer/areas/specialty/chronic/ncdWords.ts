/*
 * Holds the words, tones, shapes and limits shared by the screens of chronic care. Each vocabulary
 * maps a stored code to its label and, where it matters, a tone, so the keys must equal the codes
 * in the records. Two functions choose between wordings: controlStatusOf settles a condition's
 * status while it is read, and controlWords picks the vocabulary that fits how it is measured.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import type { PointShape } from '#ui/charts/timeChartRules';

/**
 * Elsewhere the code active decides whether a condition is judged, treated or given targets at
 * all.
 */
export const CONDITION_STATUSES = vocabulary({ active: ['Active'], resolved: ['Resolved'] });

/**
 * Reached through controlWords, which swaps it for ASSESSED where there is no number to compare.
 */
const CONTROL_STATUSES = vocabulary({
  controlled: ['At target', 'good'],
  uncontrolled: ['Above target', 'critical'],
  unknown: ['Not measured', 'neutral'],
  /** Measured, and nothing to compare it with: the usual target is one of adults. */
  no_target: ['No target set', 'neutral'],
});

/** How a condition stands; a reading that decides nothing is one all the same. */
export const controlStatusOf = ({ controlStatus, controlBasis }: Fields): string => {
  // A blank status counts as unknown, so the next line can refine both alike.
  const status = asText(controlStatus) || 'unknown';
  // Unknown with a basis becomes no_target, unknown without one stays; controlled and uncontrolled
  // pass through untouched.
  return status === 'unknown' && isRecord(controlBasis) ? 'no_target' : status;
};

/** The verdict on a condition that has no number, and so no target. */
export const ASSESSED = vocabulary({
  controlled: ['Controlled', 'good'],
  uncontrolled: ['Not controlled', 'critical'],
  unknown: ['Not assessed', 'neutral'],
});

/**
 * bp and glycaemia speak of a target; assessed and asthma speak of control.
 */
export const controlWords = (measured: string) =>
  ['assessed', 'asthma'].includes(measured) ? ASSESSED : CONTROL_STATUSES;

/** How a clinician judges what has no number. */
export const CONDITION_CONTROL = vocabulary({
  controlled: ['Controlled', 'good'],
  uncontrolled: ['Not controlled', 'critical'],
});

/** Symptoms of the last four weeks. */
export const GINA_LEVELS = vocabulary({
  well: ['Well controlled', 'good'],
  partly: ['Partly controlled', 'warning'],
  uncontrolled: ['Uncontrolled', 'critical'],
});

export const ADHERENCE = vocabulary({
  good: ['Takes them as ordered', 'good'],
  partial: ['Misses some', 'warning'],
  poor: ['Misses most', 'critical'],
});

export const SMOKING = vocabulary({
  never: ['Never smoked'],
  former: ['Former smoker'],
  current: ['Current smoker', 'warning'],
});
export const ALCOHOL = vocabulary({
  none: ['None'],
  occasional: ['Occasional'],
  moderate: ['Moderate'],
  heavy: ['Heavy', 'warning'],
});
export const ACTIVITY = vocabulary({
  active: ['Physically active'],
  some: ['Some activity'],
  inactive: ['Inactive'],
});

export const CHECK_RESULTS = vocabulary({
  normal: ['Normal', 'good'],
  abnormal: ['Abnormal', 'critical'],
  not_done: ['Not done', 'neutral'],
});

export const CHECK_LABELS = vocabulary({
  eyes: ['Eyes (retina)'],
  feet: ['Feet'],
  urine_acr: ['Urine albumin'],
  egfr: ['Kidney (eGFR)'],
  ecg: ['Heart (ECG)'],
});

export const COUNSELLING = vocabulary({
  diet: ['Diet'],
  salt: ['Less salt'],
  exercise: ['Exercise'],
  smoking: ['Stop smoking'],
  alcohol: ['Less alcohol'],
  foot_care: ['Foot care'],
  medicines: ['Taking medicines'],
});

/** What a treatment aims at. */
export const TREATMENT_TARGETS = vocabulary({
  blood_pressure: ['Blood pressure'],
  glucose: ['Blood glucose'],
  lipids: ['Blood lipids'],
  airways: ['Airways'],
  seizures: ['Fits'],
  clots: ['Blood clots'],
  heart: ['Heart'],
});

/**
 * Labels alone: which target a class serves is told by the catalogue, not here.
 */
export const MEDICINE_CLASSES = vocabulary({
  ccb: ['Calcium channel blocker'],
  ace_arb: ['ACE inhibitor or ARB'],
  thiazide: ['Diuretic'],
  beta_blocker: ['Beta blocker'],
  biguanide: ['Biguanide'],
  sulfonylurea: ['Sulfonylurea'],
  insulin: ['Insulin'],
  statin: ['Statin'],
  bronchodilator: ['Bronchodilator'],
  inhaled_steroid: ['Inhaled steroid'],
  other_pressure: ['Other blood pressure medicine'],
  antiepileptic: ['Medicine against fits'],
  antiplatelet: ['Platelet inhibitor'],
  anticoagulant: ['Anticoagulant'],
  heart: ['Heart medicine'],
});

/**
 * Caps the count in treatmentSteps and sets the length of the ladder: five classes for one target
 * still give step 4.
 */
export const PROTOCOL_STEPS = 4;
/**
 * The gauge prints this divided by 30 without rounding, 6 months here, so a value that is no
 * multiple of 30 would show a fraction.
 */
export const WINDOW_DAYS = 180;

/** Where a reading was taken. */
export const READING_SOURCES = vocabulary({
  review: ['clinic review'],
  vitals: ['vital signs'],
  laboratory: ['laboratory'],
  screening: ['screening'],
});
/**
 * Uses the same keys as READING_SOURCES; a source added there without a shape is drawn as a
 * circle, like a review.
 */
const SHAPES: Readonly<Record<string, PointShape>> = {
  review: 'circle',
  vitals: 'square',
  laboratory: 'diamond',
  screening: 'triangle',
};
export const shapeOf = (source: string): PointShape => SHAPES[source] ?? 'circle';

/** The four meanings of every figure of the register. */
export const TONES = { good: '#16a34a', danger: '#dc2626', warning: '#d97706', neutral: '#94a3b8' } as const;
/**
 * Follows the keys of TONES, so a new colour widens this type by itself.
 */
export type Tone = keyof typeof TONES;
