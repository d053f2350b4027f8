import type { MeasureField } from '#core/clinical/measureRules';
import { VITAL_LIMITS_BY_AGE } from '#core/clinical/vitalLimits';
import { vitalMeasures } from '#core/clinical/vitalMeasures';

/** One part of the look from head to toe: what is measured there, and the signs that are ticked. */
export interface TriageStep {
  title: string;
  /** Where its signs are kept; some parts have none. */
  signs?: 'airwayBreathing' | 'circulatory' | 'disability';
  choices: readonly string[];
  fields: readonly MeasureField[];
}

const GCS: readonly MeasureField[] = [
  { key: 'eye', label: 'GCS eyes', unit: '/4', hard: [1, 4] },
  { key: 'verbal', label: 'GCS verbal', unit: '/5', hard: [1, 5] },
  { key: 'motor', label: 'GCS motor', unit: '/6', hard: [1, 6] },
];
const REFILL: MeasureField = {
  key: 'capillaryRefill',
  label: 'Capillary refill',
  unit: 's',
  step: 0.1,
  typical: [0, 2],
  hard: [0, 20],
};

/** The fields under the names of the record, judged by the patient's age and by a pregnancy. */
export const triageSteps = (ageDays?: number, isPregnant = false): readonly TriageStep[] => [
  {
    title: 'Airway and breathing',
    signs: 'airwayBreathing',
    choices: ['Noisy breathing', 'Short sentences', 'Blue lips', 'Chest wound'],
    fields: vitalMeasures({ respiratoryRate: 'respiratoryRate', spo2: 'oxygenSaturation' }, ageDays),
  },
  {
    title: 'Circulation',
    signs: 'circulatory',
    choices: ['Heavy bleeding', 'Weak pulse', 'Cold hands', 'Pale'],
    fields: [
      ...vitalMeasures(
        {
          heartRate: 'heartRate',
          systolicBP: 'bloodPressureSystolic',
          diastolicBP: 'bloodPressureDiastolic',
        },
        ageDays,
        undefined,
        isPregnant,
      ),
      REFILL,
    ],
  },
  {
    title: 'Disability',
    signs: 'disability',
    choices: ['Seizure', 'Confused', 'Unequal pupils', 'Weak on one side'],
    fields: GCS,
  },
  {
    title: 'General',
    choices: [],
    fields: vitalMeasures({ temperature: 'temperature', pain: 'painScore', weight: 'weight' }, ageDays),
  },
];

/** With these nobody waits. */
export const GRAVE_SIGNS: readonly string[] = ['Blue lips', 'Heavy bleeding'];
/** These speak against the two lowest categories; among the urgent they are common, and a question would be clicked away. */
export const WORRYING_SIGNS: readonly string[] = ['Noisy breathing', 'Weak pulse', 'Seizure'];

/** How old somebody looks whose age nobody knows: a child's limits are not those of an adult. */
export const LOOKED_AGES = VITAL_LIMITS_BY_AGE.map(({ label, until }, at) => {
  const from = VITAL_LIMITS_BY_AGE[at - 1]?.until ?? 0;
  // In the middle of its band; of adults nobody has to guess more.
  const days = Number.isFinite(until) ? Math.floor((from + until) / 2) : from;
  return { value: String(days), label, isChild: Number.isFinite(until) };
});

export const AVPU = [
  { value: 'alert', label: 'Alert' },
  { value: 'voice', label: 'Voice' },
  { value: 'pain', label: 'Pain' },
  { value: 'unresponsive', label: 'Unresponsive' },
];

/** What is done while somebody with a lower category waits. */
export const WAITING_ACTIONS: readonly string[] = [
  'Pain relief given',
  'Wound covered',
  'Limb splinted',
  'Fluids by mouth',
  'Blood taken',
  'ECG recorded',
  'Looked at again in 30 min',
];
