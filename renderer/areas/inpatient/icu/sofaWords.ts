import type { ScoreBand } from '#ui/clinical/scores';
import { SOFA_COMPONENTS } from '../services/icuAdmissionsService';

type Component = (typeof SOFA_COMPONENTS)[number];

/** From 0 to 4, the limits as the score was published. */
const SYSTEMS: Record<Component, readonly [label: string, ...steps: string[]]> = {
  respiration: [
    'Respiration (PaO₂/FiO₂, mmHg)',
    '400 or more',
    'under 400',
    'under 300',
    'under 200, ventilated',
    'under 100, ventilated',
  ],
  coagulation: [
    'Coagulation (platelets, ×10⁹ per L)',
    '150 or more',
    'under 150',
    'under 100',
    'under 50',
    'under 20',
  ],
  // Laboratories report in either unit: a healthy 78 µmol/L read as mg/dL would count as a failed kidney.
  liver: [
    'Liver (bilirubin)',
    'under 20 µmol/L (1.2 mg/dL)',
    '20 to 32 µmol/L (1.2 to 1.9 mg/dL)',
    '33 to 101 µmol/L (2.0 to 5.9 mg/dL)',
    '102 to 204 µmol/L (6.0 to 11.9 mg/dL)',
    'over 204 µmol/L (12.0 mg/dL)',
  ],
  cardiovascular: [
    'Cardiovascular (micrograms per kg a minute)',
    'MAP 70 or more',
    'MAP under 70',
    'Dopamine up to 5, or any dobutamine',
    'Dopamine over 5, or adrenaline up to 0.1',
    'Dopamine over 15, or adrenaline over 0.1',
  ],
  cns: ['CNS (coma scale)', '15', '13 to 14', '10 to 12', '6 to 9', 'under 6'],
  renal: [
    'Renal (creatinine, or urine)',
    'under 110 µmol/L (1.2 mg/dL)',
    '110 to 170 µmol/L (1.2 to 1.9 mg/dL)',
    '171 to 299 µmol/L (2.0 to 3.4 mg/dL)',
    '300 to 440 µmol/L (3.5 to 4.9 mg/dL), or under 500 mL a day',
    'over 440 µmol/L (5.0 mg/dL), or under 200 mL a day',
  ],
};

export const SOFA_QUESTIONS = SOFA_COMPONENTS.map(key => {
  const [label, ...steps] = SYSTEMS[key];
  return {
    key,
    label,
    options: steps.map((step, points) => ({ value: String(points), label: step, points })),
  };
});

/** The heads of the trend's columns. */
export const shortLabel = (key: Component): string => SYSTEMS[key][0].split(' ')[0]!;

export const SOFA_BANDS: ScoreBand[] = [
  { label: 'Mild', from: 0, to: 6, color: 'good' },
  { label: 'Moderate', from: 7, to: 12, color: 'warning' },
  { label: 'Severe', from: 13, to: 24, color: 'critical' },
];
