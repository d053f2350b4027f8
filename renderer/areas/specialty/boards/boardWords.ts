/*
 * Pairs the codes found in records with the words that people read and, for many of them, a tone
 * such as warning or critical. Forms build their choices from the same tables through options, so
 * an entry added here also becomes something that can be picked and saved. The keys are the stored
 * codes: a label can be reworded freely, a key cannot.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export const GESTATION_BANDS = vocabulary({
  first: ['First trimester'],
  second: ['Second trimester'],
  third: ['Third trimester'],
});

export const DELIVERY_MODES = vocabulary({
  vaginal: ['vaginal'],
  caesarean: ['caesarean'],
  vacuum: ['vacuum'],
  forceps: ['forceps'],
  breech: ['vaginal breech'],
});

/**
 * The screening form compares the method with the key pap to decide whether it asks for a
 * cytology.
 */
export const SCREENING_METHODS = vocabulary({ hpv: ['HPV test'], via: ['VIA'], pap: ['Pap smear'] });
export const CYTOLOGY_RESULTS = vocabulary({
  lsil: ['LSIL'],
  hsil: ['HSIL'],
  ascus: ['ASC-US'],
  cancer: ['Suspected cancer'],
});
/**
 * The form asks for a date of treatment after positive and suspected_cancer, so a new result that
 * needs treatment must be added to its condition too.
 */
export const SCREEN_RESULTS = vocabulary({
  positive: ['Positive', 'urgent'],
  negative: ['Negative'],
  suspected_cancer: ['Suspected cancer', 'critical'],
});
/**
 * The tone rises with the delay, from neutral through warning to urgent.
 */
export const DUE_LEVELS = vocabulary({
  soon: ['Due soon', 'neutral'],
  today: ['Due today', 'warning'],
  lapsed: ['Lapsed', 'urgent'],
});

export const DOSE_STATUSES = vocabulary({
  due: ['Due', 'info'],
  overdue: ['Overdue'],
  scheduled: ['Scheduled', 'neutral'],
  deferred: ['Deferred', 'warning'],
});

/**
 * The keys scheduled and done also open the fields for the dates in the form for eye operations.
 */
export const WAITLIST_STATUSES = vocabulary({
  waiting: ['Waiting'],
  scheduled: ['Scheduled'],
  done: ['Operated', 'neutral'],
  removed: ['Taken off the list', 'neutral'],
});
/**
 * No impairment and a mild one share the neutral tone; only from moderate on does the tag stand
 * out.
 */
export const IMPAIRMENTS = vocabulary({
  none: ['No impairment', 'neutral'],
  mild: ['Mild impairment', 'neutral'],
  moderate: ['Moderate impairment', 'warning'],
  severe: ['Severe impairment', 'urgent'],
  blindness: ['Blindness', 'critical'],
});

/** How the server classifies the total of a PHQ-9 or a GAD-7. */
export const SYMPTOM_SEVERITIES = vocabulary({
  minimal: ['Minimal', 'neutral'],
  mild: ['Mild', 'neutral'],
  moderate: ['Moderate', 'warning'],
  moderately_severe: ['Moderately severe', 'urgent'],
  severe: ['Severe', 'critical'],
});

/** Of the structured risk assessment, as a whole and in its parts. */
export const RISK_ASSESSMENT_LEVELS = vocabulary({
  none: ['None', 'neutral'],
  low: ['Low', 'neutral'],
  medium: ['Medium', 'warning'],
  high: ['High', 'critical'],
});
