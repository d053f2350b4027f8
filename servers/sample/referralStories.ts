/** What a referral of the sample hospital is about. */
export type Story = [
  status: string,
  priority: string,
  reason: string,
  hours: number,
  tag?: string,
  department?: string,
];

/**
 * Stands above INCOMING because that list reads it while the module loads; a const declared
 * further down would throw there. The text serves as a lookup key: told hands it to
 * departmentNamed, and also uses it for a story that gives no department.
 */
export const MEDICINE = 'Internal Medicine';
/**
 * Shared with INTERNAL in the referrals module, so both lists spell the department alike. told
 * compares the name of the department it finds with the departments of the receiving doctors to
 * choose who takes over.
 */
export const OBSTETRICS = 'Obstetrics & Gynaecology';

/** From the small hospital to the large one, at every step of the way. */
export const INCOMING: Story[] = [
  [
    'pending',
    'emergency',
    'Ruptured spleen after a fall, needs theatre',
    0.4,
    'emergency_transfer',
    'Surgery',
  ],
  ['pending', 'urgent', 'Pre-eclampsia at 34 weeks', 2, 'maternity', OBSTETRICS],
  ['sent', 'urgent', 'Open fracture of the forearm', 5, 'trauma', 'Surgery'],
  ['sent', 'urgent', 'Tuberculosis that resists rifampicin', 31, 'infectious_disease', MEDICINE],
  ['accepted', 'routine', 'Cataract of both eyes', 52, 'routine', 'Eye Clinic'],
  ['scheduled', 'routine', 'Hernia repair', 120, 'routine', 'Surgery'],
  ['received', 'routine', 'Goitre that presses on the windpipe', 30, undefined, 'Surgery'],
  ['delegated', 'urgent', 'Fits that began last week', 9, undefined, MEDICINE],
  ['info_requested', 'routine', 'Swollen joints for three months', 76, undefined, MEDICINE],
  ['arrived', 'urgent', 'Gallstones with fever', 26, undefined, 'Surgery'],
  ['in_care', 'emergency', 'Severe malaria, drowsy', 40, undefined, MEDICINE],
  ['no_show', 'routine', 'Hearing loss after an infection', 260, undefined, 'Outpatients'],
  ['completed', 'urgent', 'Ectopic pregnancy', 300, undefined, OBSTETRICS],
  ['declined', 'routine', 'Wants a second opinion on glasses', 210, undefined, 'Eye Clinic'],
  ['closed', 'urgent', 'Burns of both hands', 700, undefined, 'Surgery'],
];
