const same = (values: readonly string[]) => values.map(value => ({ value, label: value }));

/** What people come with; anything else stands in the words of whoever brought them. */
export const CONDITIONS: readonly string[] = [
  'Injury',
  'Burn',
  'Breathing difficulty',
  'Chest pain',
  'Bleeding',
  'Seizure',
  'Stroke signs',
  'Unconscious',
  'Fever',
  'Poisoning',
  'Snake bite',
  'Labour',
  'Other',
];

export const ARRIVAL_MODES = same([
  'Walked in',
  'Ambulance',
  'Private vehicle',
  'Public transport',
  'Police',
  'Boat',
  'Aircraft',
  'Carried in',
]);

export const VISITATION_TYPES = [
  { value: 'self', label: 'Came by themselves' },
  { value: 'referral', label: 'Referral' },
  { value: 'review', label: 'Review' },
];

export const REFERRING_PEOPLE = same([
  'Doctor',
  'Health extension officer',
  'Nurse',
  'Community health worker',
]);

export const REFERRAL_REASONS = same([
  'Specialist care',
  'Surgery',
  'Intensive care',
  'Imaging',
  'Laboratory tests',
  'Blood transfusion',
  'No bed available',
]);
