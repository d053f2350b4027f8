import { COMA_SCORE } from '#core/clinical/consciousness';
import { type MeasureField, type MeasureRange, typedMeasure } from '#core/clinical/measureRules';
import {
  isDangerousMeanPressure,
  judgeVital,
  lowMeanPressure,
  usualDiastolic,
  type VitalContext,
  type VitalJudgement,
  type VitalKind,
  vitalLimits,
} from '#core/clinical/vitalLimits';
import { asNumber, asText } from '#core/kit/answers';

/** One thing that is measured at the bedside in intensive care. */
export interface IcuVitalField extends MeasureField {
  hard: MeasureRange;
  /**
   * What the height of its line spans: the same for everybody and every day, so that its shape can be learnt. A value beyond
   * it is drawn as an arrow, so that it holds all that is usual.
   */
  scale: MeasureRange;
  /** Which limits by age hold for it. */
  kind?: VitalKind;
  /** Depends on the age as well, and there are no limits for children: theirs is judged by nobody here. */
  ofAdults?: true;
}

const [circulation, respiratory, neuro] = ['Circulation', 'Respiratory', 'Neuro & metabolic'];

/** In the order in which they are shown and sent; the usual ranges are those of adults. */
export const ICU_VITAL_FIELDS: readonly IcuVitalField[] = [
  {
    key: 'heartRate',
    label: 'Heart Rate',
    unit: 'bpm',
    group: circulation,
    typical: [60, 100],
    hard: [10, 300],
    scale: [60, 140],
    kind: 'heartRate',
  },
  {
    key: 'map',
    label: 'MAP',
    unit: 'mmHg',
    group: circulation,
    typical: [65, 110],
    hard: [10, 200],
    scale: [50, 120],
    ofAdults: true,
  },
  {
    key: 'systolicBP',
    label: 'Systolic BP',
    unit: 'mmHg',
    group: circulation,
    typical: [90, 140],
    hard: [30, 300],
    scale: [70, 150],
    kind: 'systolic',
  },
  {
    key: 'diastolicBP',
    label: 'Diastolic BP',
    unit: 'mmHg',
    group: circulation,
    typical: [50, 90],
    hard: [10, 200],
    scale: [40, 100],
    ofAdults: true,
  },
  {
    key: 'cvp',
    label: 'CVP',
    unit: 'mmHg',
    group: circulation,
    typical: [2, 8],
    hard: [-10, 40],
    scale: [0, 12],
  },
  {
    key: 'respiratoryRate',
    label: 'Resp. Rate',
    unit: '/min',
    group: respiratory,
    typical: [12, 20],
    hard: [2, 80],
    scale: [10, 34],
    kind: 'respiration',
  },
  {
    key: 'spo2',
    label: 'SpO₂',
    unit: '%',
    group: respiratory,
    typical: [94, 100],
    hard: [20, 100],
    scale: [86, 100],
    kind: 'spo2',
  },
  {
    key: 'fio2',
    label: 'FiO₂',
    unit: '%',
    group: respiratory,
    typical: [21, 40],
    hard: [21, 100],
    scale: [21, 70],
  },
  {
    key: 'gcs',
    label: 'GCS',
    unit: '/15',
    group: neuro,
    typical: [15, 15],
    hard: [3, 15],
    scale: [11, 15.5],
  },
  {
    key: 'temperature',
    label: 'Temperature',
    unit: '°C',
    step: 0.1,
    group: neuro,
    typical: [36, 37.5],
    hard: [25, 43],
    scale: [35.5, 39],
    kind: 'temp',
  },
  {
    key: 'lactate',
    label: 'Lactate',
    unit: 'mmol/L',
    step: 0.1,
    group: neuro,
    typical: [0.5, 2],
    hard: [0, 30],
    scale: [0, 5],
  },
  {
    key: 'urineOutputMlPerHr',
    label: 'Urine Output',
    unit: 'mL/hr',
    group: neuro,
    typical: [30, 200],
    hard: [0, 2000],
    scale: [0, 200],
    ofAdults: true,
  },
];

const ADULT_DAYS = 6575;
/** Small babies breathe faster than any adult can. */
const FAST_BREATHS: MeasureRange = [2, 120];
const INFANT_DAYS = 365;
export const isChild = (ageDays?: number) => ageDays !== undefined && ageDays < ADULT_DAYS;

/** The same fields with the usual ranges of the patient's age. A child's heart at 130 is no alarm. */
export function icuVitalFields(ageDays?: number): readonly IcuVitalField[] {
  if (!isChild(ageDays)) return ICU_VITAL_FIELDS;
  return ICU_VITAL_FIELDS.map(field => {
    const downTo = (least: number): MeasureRange => [Math.min(field.scale[0], least), field.scale[1]];
    if (field.key === 'diastolicBP') {
      const [least, most] = usualDiastolic(ageDays);
      return { ...field, typical: [least, most], scale: downTo(least) };
    }
    if (field.key === 'map') return { ...field, typical: undefined, scale: downTo(lowMeanPressure(ageDays)) };
    if (field.ofAdults) return { ...field, typical: undefined };
    if (!field.kind || field.kind === 'spo2') return field;
    const [, low, high] = vitalLimits(field.kind, { ageDays });
    const scale: MeasureRange = [Math.min(field.scale[0], low), Math.max(field.scale[1], high * 1.2)];
    const isInfantBreath = field.kind === 'respiration' && (ageDays ?? 0) < INFANT_DAYS;
    return { ...field, typical: [low, high], scale, hard: isInfantBreath ? FAST_BREATHS : field.hard };
  });
}

/** Nothing for a usual or missing value, "warn" for a rare one, "error" for one that nobody alive can have. */
export function classifyVitalValue(field: IcuVitalField, value: unknown): '' | 'warn' | 'error' {
  const text = asText(value).trim();
  if (text === '') return '';
  const number = typedMeasure(text);
  if (number === undefined || number < field.hard[0] || number > field.hard[1]) return 'error';
  const { typical } = field;
  return typical && (number < typical[0] || number > typical[1]) ? 'warn' : '';
}

/** How a stored value is to be read: by the limits that hold for this patient where there are any, else by the usual range. */
export function judgeIcuVital(
  field: IcuVitalField,
  value: unknown,
  context: VitalContext = {},
): Pick<VitalJudgement, 'tone' | 'arrow' | 'word'> | undefined {
  const number = asNumber(value);
  if (number === undefined) return undefined;
  const judged = field.kind && judgeVital(field.kind, number, context);
  if (judged) return judged;
  const { ageDays } = context;
  if (
    (field.key === 'map' && isDangerousMeanPressure(number, ageDays)) ||
    (field.key === 'gcs' && number < COMA_SCORE.coma)
  )
    return { tone: 'critical', arrow: number < field.scale[0] ? '↓' : '↑', word: 'Critical' };
  const lower = field.key === 'diastolicBP' ? judgeVital('diastolic', number, context) : undefined;
  if (lower?.level === 'critical') return lower;
  if (field.key === 'map' && number < lowMeanPressure(ageDays))
    return { tone: 'warning', arrow: '↓', word: 'Low' };
  // Nothing says what is usual at this age.
  if (!field.typical || (field.ofAdults && isChild(ageDays))) return undefined;
  if (number < field.typical[0]) return { tone: 'warning', arrow: '↓', word: 'Low' };
  if (number > field.typical[1]) return { tone: 'warning', arrow: '↑', word: 'High' };
  return { tone: 'good', arrow: '', word: 'Normal' };
}

/** "36.6" for 36.649, "80" for 80, "—" for nothing. */
export function formatVitalNumber(value: unknown): string {
  const number = asNumber(value);
  if (number === undefined) return '—';
  return String(Number.isInteger(number) ? number : Number(number.toFixed(1)));
}

export const VENTILATOR_MODES = [
  { value: 'volume_control', label: 'Volume Control (VC)' },
  { value: 'pressure_control', label: 'Pressure Control (PC)' },
  { value: 'simv', label: 'SIMV' },
  { value: 'cpap', label: 'CPAP' },
  { value: 'bipap', label: 'BiPAP' },
  { value: 'other', label: 'Other' },
] as const;

const ventilator = (key: string, label: string, unit: string): MeasureField => ({
  key,
  label,
  unit,
  group: 'Ventilator',
});

/** The settings as the server names them. The form keeps them apart from the vital signs of the same name. */
export const VENTILATOR_FIELDS: readonly MeasureField[] = [
  { ...ventilator('mode', 'Mode', ''), options: VENTILATOR_MODES, placeholder: 'Select mode' },
  ventilator('fio2', 'FiO₂', '%'),
  ventilator('peep', 'PEEP', 'cmH₂O'),
  ventilator('tidalVolume', 'Tidal Volume', 'mL'),
  ventilator('respiratoryRate', 'RR (set)', '/min'),
  ventilator('peakPressure', 'Peak Pressure', 'cmH₂O'),
  ventilator('plateauPressure', 'Plateau Pressure', 'cmH₂O'),
];
