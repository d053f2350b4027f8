/*
 * Holds the words, and for some the colour, under which coded values of an operation are shown, so
 * that cells and forms share one wording.
 */
import { vocabulary } from '#ui/badges/vocabulary';

/** On which side an operation is; "na" where there is only one place for it. */
export const SURGERY_SIDES = vocabulary({
  left: ['Left'],
  right: ['Right'],
  both: ['Both sides'],
  na: ['No side'],
});

/**
 * These keys are also what the targets in days are looked up by, and URGENCY_HINTS repeats them; a
 * new urgency needs its line there too.
 */
export const SURGERY_URGENCIES = vocabulary({
  emergency: ['Emergency', 'critical'],
  urgent: ['Urgent', 'urgent'],
  soon: ['Soon', 'warning'],
  routine: ['Routine', 'neutral'],
});

/** What each urgency means to whoever chooses it. */
export const URGENCY_HINTS: Readonly<Record<string, string>> = {
  emergency: 'life or limb is in danger',
  urgent: 'gets worse within days, or a suspected cancer',
  soon: 'pain or disability that grows',
  routine: 'can wait without harm',
};

export const ASA_GRADES = vocabulary({
  I: ['ASA I, healthy'],
  II: ['ASA II, mild disease'],
  III: ['ASA III, severe disease'],
  IV: ['ASA IV, constant threat to life'],
  V: ['ASA V, moribund'],
});

export const FOLLOW_UP_OUTCOMES = vocabulary({
  recovered: ['Recovered', 'good'],
  improving: ['Improving', 'good'],
  complication: ['Complication', 'urgent'],
  readmitted: ['Readmitted', 'urgent'],
  died: ['Died', 'neutral'],
});

/**
 * Grades III and IV exist only with their letter, so a bare "III" has no entry here.
 */
export const CLAVIEN_GRADES = vocabulary({
  I: ['Clavien–Dindo I'],
  II: ['Clavien–Dindo II'],
  IIIa: ['Clavien–Dindo IIIa'],
  IIIb: ['Clavien–Dindo IIIb'],
  IVa: ['Clavien–Dindo IVa'],
  IVb: ['Clavien–Dindo IVb'],
  V: ['Clavien–Dindo V'],
});
