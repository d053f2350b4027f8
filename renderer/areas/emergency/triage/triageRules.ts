import {
  checkMeasure,
  enteredMeasures,
  type MeasureField,
  type MeasureTexts,
} from '#core/clinical/measureRules';
import { momentText } from '#core/kit/dates';
import { measureText } from '../services/criticalFindings';
import type {
  EmergencyVisit,
  TriageAssessment,
  TriageRecord,
  TriageVitals,
} from '../services/emergencyService';
import {
  CATEGORIES_WITH_ACTIONS,
  TRIAGE_CATEGORIES,
  type TriageCategory,
} from '../services/triageCategories';

export interface TriageForm {
  /** What was measured, as typed. */
  texts: MeasureTexts;
  category: string;
  avpu: string | null;
  airwayBreathing: string[];
  circulatory: string[];
  disability: string[];
  actions: string[];
  complaint: string;
  notes: string;
  /** Which body map is to be drawn next. */
  bodyMap: string | null;
}

export const EMPTY_TRIAGE: TriageForm = {
  texts: {},
  category: '',
  avpu: null,
  airwayBreathing: [],
  circulatory: [],
  disability: [],
  actions: [],
  complaint: '',
  notes: '',
  bodyMap: null,
};

/** A triage that the end of a session cut off. */
export interface BegunTriage {
  form: TriageForm;
  /** How old the patient looks, in days. */
  lookedAge: string | null;
  /** When something was last entered. */
  typedAt: string;
}

const STILL_SO_MS = 15 * 60_000;

/**
 * What of it holds when somebody goes on. After a quarter of an hour a patient may be much worse: what happened stays, and whatever was
 * measured, seen or chosen then is only told, or it would be saved as of now.
 */
export function goOnWith(
  { form, typedAt }: Pick<BegunTriage, 'form' | 'typedAt'>,
  fields: readonly MeasureField[],
  now: number,
): { form: Partial<TriageForm>; found: string[] } {
  if (now - Date.parse(typedAt) < STILL_SO_MS) return { form, found: [] };
  const { texts, complaint, notes, bodyMap, avpu, airwayBreathing, circulatory, disability } = form;
  const measured = fields.flatMap(field => (texts[field.key] ? measureText(field, texts[field.key]!) : []));
  const seen = [...(avpu ? [`AVPU ${avpu}`] : []), ...airwayBreathing, ...circulatory, ...disability];
  return { form: { complaint, notes, bodyMap }, found: [...measured, ...seen] };
}

/** The first value that nobody alive can have, or that is none. */
export function rangeProblem(fields: readonly MeasureField[], texts: MeasureTexts): string | undefined {
  for (const field of fields) {
    if (checkMeasure(field, texts[field.key] ?? '').state !== 'refused') continue;
    const [lower, upper] = field.hard ?? [0, 0];
    return `${field.label} must be between ${lower} and ${upper}.`;
  }
  return undefined;
}

/** Under which name the latest readings hold the time of each. */
const TIME_OF: Record<string, string> = {
  heartRate: 'heartRate',
  respiratoryRate: 'respiration',
  oxygenSaturation: 'spo2',
  temperature: 'temp',
  bloodPressureSystolic: 'bp',
  bloodPressureDiastolic: 'bp',
};

type Triaged = Pick<
  EmergencyVisit,
  'triageTime' | 'triageVitals' | 'triageAssessment' | 'assessedAt' | 'latestVitals'
>;

/**
 * What was measured before, in the words of these fields; whatever the last triage has not measured, with its own time:
 * "SpO₂ 88 % (14:05)".
 */
export function measuredBefore(fields: readonly MeasureField[], visit: Triaged): string[] {
  const { triageTime, triageVitals, triageAssessment, assessedAt, latestVitals } = visit;
  const { measuredAt = {} } = latestVitals;
  return fields.flatMap(field => {
    const valueIn = (found: object) => (found as Record<string, unknown>)[field.key];
    const [value, at] = [
      [valueIn(triageVitals), triageTime],
      [valueIn(triageAssessment), assessedAt],
      [valueIn(latestVitals), measuredAt[TIME_OF[field.key] ?? '']],
    ].find(([each]) => typeof each === 'number') ?? [undefined, ''];
    if (value === undefined) return [];
    const text = measureText(field, String(value));
    return at && at !== triageTime ? `${text} (${momentText(String(at))})` : text;
  });
}

const VITALS = [
  'temperature',
  'bloodPressureSystolic',
  'bloodPressureDiastolic',
  'heartRate',
  'respiratoryRate',
  'oxygenSaturation',
  'painScore',
] as const;
const GCS = ['eye', 'verbal', 'motor'] as const;

const pick = <Key extends string>(values: Record<string, number>, keys: readonly Key[]) =>
  Object.fromEntries(keys.filter(key => key in values).map(key => [key, values[key]])) as Partial<
    Record<Key, number>
  >;

/** A part of the coma scale is a wrong score: the total comes with the last of the three. */
function gcsOf(values: Record<string, number>): TriageAssessment['gcs'] {
  const { eye, verbal, motor } = values;
  const total = eye && verbal && motor ? eye + verbal + motor : undefined;
  const parts = pick(values, GCS);
  return Object.keys(parts).length > 0 ? { ...parts, ...(total && { total }) } : undefined;
}

function signsOf({ airwayBreathing, circulatory, disability }: TriageForm) {
  const signs = { airwayBreathing, circulatory, disability };
  return Object.values(signs).some(list => list.length > 0) ? signs : undefined;
}

const set = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined && value !== '' && value !== null),
  ) as Partial<T>;

/** The triage as it is sent: only what somebody entered. A pain score of 0 is one. */
export function triageRecordOf(
  form: TriageForm,
  fields: readonly MeasureField[],
  recordedAt: string,
): TriageRecord {
  const values = enteredMeasures(fields, form.texts) as Record<string, number>;
  const whole = Object.fromEntries(
    Object.entries(pick(values, VITALS)).map(([key, value]) => [
      key,
      key === 'temperature' ? value : Math.round(value),
    ]),
  );
  const vitals: TriageVitals = { ...whole, ...(form.avpu && { consciousnessLevel: form.avpu }) };
  const hasActions = CATEGORIES_WITH_ACTIONS.includes(form.category) && form.actions.length > 0;
  const triageAssessment = set({
    gcs: gcsOf(values),
    avpu: form.avpu ?? undefined,
    capillaryRefill: values.capillaryRefill,
    weight: values.weight,
    clinicalSigns: signsOf(form),
    triageCategory: form.category,
    cat3Actions: hasActions ? form.actions : undefined,
    presentingComplaint: form.complaint.trim(),
  });
  return {
    vitals,
    recordedAt,
    ...set({
      notes: form.notes.trim(),
      priority: TRIAGE_CATEGORIES[form.category as TriageCategory]?.priority,
      triageAssessment: Object.keys(triageAssessment).length > 0 ? triageAssessment : undefined,
    }),
  };
}
