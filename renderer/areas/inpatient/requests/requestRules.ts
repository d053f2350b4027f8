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
