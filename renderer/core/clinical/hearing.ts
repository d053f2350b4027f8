/** Hertz at which hearing is measured. */
export const AUDIOGRAM_FREQUENCIES: readonly number[] = [250, 500, 1000, 2000, 4000, 8000];

/** Those whose mean is the pure-tone average. */
export const PTA_FREQUENCIES_HZ: readonly number[] = [500, 1000, 2000, 4000];

/** What audiometers can offer, in dB HL. */
export const LEAST_THRESHOLD = -10;
export const MOST_THRESHOLD = 120;

/** From so many decibels on, by the mean of an ear. */
export const HEARING_GRADES = [
  { code: 'normal', from: LEAST_THRESHOLD },
  { code: 'mild', from: 20 },
  { code: 'moderate', from: 35 },
  { code: 'moderately_severe', from: 50 },
  { code: 'severe', from: 65 },
  { code: 'profound', from: 80 },
] as const;

export const hearingGradeOf = (decibels: number): string =>
  HEARING_GRADES.findLast(({ from }) => decibels >= from)?.code ?? 'normal';

/** Ears that differ by so much call for a referral. */
export const ASYMMETRY = 15;
