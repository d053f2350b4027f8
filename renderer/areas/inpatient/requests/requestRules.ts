/** What a doctor may ask of a bed. The words are those that beds are matched by. */
export const BED_REQUIREMENTS = [
  'Oxygen',
  'Suction',
  'Cardiac monitor',
  'Ventilator',
  'Isolation room',
  'Private room',
  'ICU bed',
  'Infusion pump',
  'Near the nurses’ station',
];

export const REQUEST_PRIORITIES = [
  { value: 'routine', label: 'Routine' },
  { value: 'urgent', label: 'Urgent' },
  { value: 'emergency', label: 'Emergency' },
];

interface Preset {
  condition?: string;
  priority?: string;
}

/** What triage has said already; nothing where nobody has judged yet. */
const BY_LEVEL: Readonly<Record<string, Preset>> = {
  level_1: { condition: 'critical', priority: 'emergency' },
  level_2: { condition: 'critical', priority: 'urgent' },
  level_3: { condition: 'warning', priority: 'urgent' },
  level_4: { condition: 'stable', priority: 'routine' },
  level_5: { condition: 'stable', priority: 'routine' },
};
export const presetOf = (triageLevel = ''): Preset => BY_LEVEL[triageLevel] ?? {};
