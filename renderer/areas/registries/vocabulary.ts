import { vocabulary } from '#ui/badges/vocabulary';

/** How a baby was born. */
export const DELIVERY_MODES = vocabulary({
  normal: ['Normal', 'neutral'],
  caesarean: ['C-Section', 'neutral'],
  caesarean_elective: ['C-Section (Elective)', 'neutral'],
  caesarean_emergency: ['C-Section (Emergency)', 'neutral'],
  assisted: ['Assisted', 'neutral'],
  assisted_vacuum: ['Vacuum Extraction', 'neutral'],
  assisted_forceps: ['Forceps Delivery', 'neutral'],
  other: ['Other', 'neutral'],
});

/** For filters: whole groups, and each of their ways. */
export const DELIVERY_MODE_FILTER_OPTIONS = [
  { group: 'Normal', items: [{ value: 'normal', label: 'Normal' }] },
  {
    group: 'Caesarean',
    items: [
      { value: 'caesarean_any', label: 'Any caesarean' },
      ...DELIVERY_MODES.options.filter(({ value }) => value.startsWith('caesarean')),
    ],
  },
  {
    group: 'Assisted',
    items: [
      { value: 'assisted_any', label: 'Any assisted' },
      ...DELIVERY_MODES.options.filter(({ value }) => value.startsWith('assisted')),
    ],
  },
  { group: 'Other', items: [{ value: 'other', label: 'Other' }] },
];

export const BIRTH_OUTCOMES = vocabulary({
  live_birth: ['Live Birth', 'good'],
  stillbirth: ['Still Birth', 'neutral'],
});

export const SEXES = vocabulary({
  male: ['Male', 'neutral'],
  female: ['Female', 'neutral'],
  /** So the records call what could not be told at birth. */
  unknown: ['Indeterminate', 'neutral'],
});

export const STILLBIRTH_TYPES = vocabulary({
  antepartum: ['Antepartum', 'neutral'],
  intrapartum: ['Intrapartum', 'neutral'],
});

/** Why a baby comes into the newborn unit. */
export const NEWBORN_COMPLICATIONS = vocabulary({
  prematurity: ['Prematurity'],
  low_birth_weight: ['Low Birth Weight'],
  respiratory_distress: ['Respiratory Distress'],
  infection: ['Infection'],
  hypoxia: ['Hypoxia'],
  congenital_anomaly: ['Congenital Anomaly'],
  jaundice: ['Jaundice'],
  hypoglycaemia: ['Hypoglycaemia'],
  birth_asphyxia: ['Birth Asphyxia'],
  other: ['Other'],
});

/** Why a birth of more than a day ago was not registered before. */
export const BACK_DATE_REASONS = vocabulary({
  documentation_delay: ['Documentation delay'],
  other: ['Other'],
});

export const BIRTH_LIST_PERIODS = vocabulary({
  ALL: ['All time'],
  DAILY: ['Today'],
  WEEKLY: ['This week'],
  MONTHLY: ['This month'],
  YEARLY: ['This year'],
});

/** The same codes, counted back from now. */
export const DEATH_LIST_PERIODS = vocabulary({
  ALL: ['All time'],
  DAILY: ['Today'],
  WEEKLY: ['Last 7 days'],
  MONTHLY: ['Last 30 days'],
  YEARLY: ['Last 365 days'],
});

/** How much of a vaccine's reaction there was. */
export const REACTION_SEVERITIES = vocabulary({
  none: ['None', 'neutral'],
  mild: ['Mild', 'neutral'],
  moderate: ['Moderate', 'warning'],
  severe: ['Severe', 'critical'],
});

/** What the upper arm of a child says. */
export const MUAC_STATUSES = vocabulary({
  sam: ['Severe acute malnutrition', 'critical'],
  mam: ['Moderate acute malnutrition', 'urgent'],
  normal: ['Normal', 'neutral'],
});

/** A case that its doctor has submitted is complete, and waits for whoever ordered it. */
export const POSTMORTEM_STATUSES = vocabulary({
  pending: ['Pending', 'warning'],
  assigned: ['Assigned', 'info'],
  in_progress: ['In progress'],
  completed: ['Awaiting review', 'warning'],
  reviewed: ['Reviewed', 'good'],
  finalized: ['Finalized', 'neutral'],
  cancelled: ['Cancelled', 'neutral'],
});

/** The least urgent first. */
export const POSTMORTEM_PRIORITIES = vocabulary({
  routine: ['Routine', 'neutral'],
  urgent: ['Urgent', 'urgent'],
  stat: ['STAT', 'critical'],
});

export const MORGUE_BAY_STATUSES = vocabulary({
  available: ['Available', 'good'],
  occupied: ['Occupied', 'info'],
  maintenance: ['Maintenance'],
});

export const KIN_RELATIONS = vocabulary({
  spouse: ['Spouse'],
  parent: ['Parent'],
  child: ['Child'],
  sibling: ['Sibling'],
  guardian: ['Guardian'],
  other: ['Other'],
});
